/*
 * Checks that line heights asked for ahead cover what layout looks up later, and that answers last
 * only until another font has loaded. Heights come from a stub that answers 1.2 to whatever it is
 * asked. The order matters in both tests: a height must be asked for before learn can fetch it,
 * and only then does ratio return it.
 */
import { paragraph, readDocument, run } from "@orvane/parsers/docx/document.fixture";
import { expect, test } from "vitest";
import { finish } from "../flow/steps.ts";
import { documentFontDemand } from "../prepare/document-font-demand.ts";
import { createLayoutServices } from "../text/shaping/create-layout-services.ts";
import { askForLines } from "./ask-for-lines.ts";
import { AskedLineHeights } from "./asked-line-heights.ts";
import { layoutPages, openDocument } from "./laid-out-pages.fixture.ts";
import { anchoredPicture, pictureFiles } from "./pictures.fixture.ts";

const fonts = '<w:rFonts w:ascii="Latin" w:hAnsi="Latin" w:eastAsia="MS Mincho"/>';
/**
 * The fonts go into the first run alone, as replace with a string changes one match.
 */
const object = anchoredPicture("<wp:wrapNone/>").replace("<w:r>", `<w:r><w:rPr>${fonts}</w:rPr>`);

test.each([
  ["plain text", run("word", fonts)],
  ["an object beside letters of two fonts", object],
  ["signs of a symbol font", run("·", '<w:rFonts w:ascii="Symbol" w:hAnsi="Symbol"/>')],
  ["signs in the private area", run("\uf0b7", '<w:rFonts w:ascii="Symbol" w:hAnsi="Symbol"/>')],
])("a document with %s is laid out once", async (_name, content) => {
  const lines = new AskedLineHeights(async (asked) => asked.map(() => 1.2));
  const plain = createLayoutServices({});
  // Asking and layout share this one ratio, so a lookup that was not asked for ahead shows up in
  // hasMissed.
  const services = { ...plain, text: { ...plain.text, lineHeightRatio: lines.ratio } };
  const document = readDocument(paragraph(content), pictureFiles);
  askForLines(finish(documentFontDemand(document)), services.text);
  expect(await lines.learn()).toBe(true);
  layoutPages(openDocument(document, {}, services));
  expect(lines.hasMissed).toBe(false);
});

test("what is known of lines holds until another font has come", async () => {
  const lines = new AskedLineHeights(async (asked) => asked.map(() => 1.2));
  const font = {
    fontRoute: { familyList: "Latin", scope: "native", fingerprint: "" },
    weight: 400,
    style: "normal",
  } as const;
  // The unloaded face is there from the start; what changes below is the number of loaded ones.
  const faces: { status: string }[] = [{ status: "loaded" }, { status: "unloaded" }];
  const ratio = () => {
    lines.forgetAtNewFaces(faces as unknown as FontFaceSet);
    return lines.ratio({ ...font, text: "word" });
  };
  // This first call has no answer yet, but it leaves the request that learn then fetches.
  ratio();
  await lines.learn();
  expect(ratio()).toBe(1.2);
  // The same array grows from one loaded face to two, and the learned 1.2 is gone at the next
  // call.
  faces.push({ status: "loaded" });
  expect(ratio()).toBeUndefined();
});
