/*
 * Checks which runs of a page are reported for comments and tracked changes, and which colour text
 * gets on the canvas. The first two tests load small documents built from markup, ask for the runs
 * of a page and compare their joined texts. The third paints through a viewer and reads the pixels
 * back. Each test destroys at its end what it opened.
 */
import { copyCanvas } from "@orvane/core/canvas/canvas-copy.fixture";
import { documentFile, run } from "@orvane/parsers/docx/document.fixture";
import { expect, test } from "vitest";
import { DocxDocument } from "../document/docx-document.ts";
import { onPage } from "../document/on-page.fixture.ts";
import {
  resolveCommentAnchorRuns,
  resolveDocxCommentThreads,
  resolveRevisionAnchorRuns,
} from "./anchor-runs.ts";
import { DocxViewer } from "./docx-viewer.ts";

/**
 * The default turns a lookup that found nothing into an empty string, so that a missing comment
 * fails the comparison and does not throw.
 */
const texts = (runs: readonly { readonly text: string }[] = []) =>
  runs.map(({ text }) => text).join("");

test("whoever lists comments and changes learns what of a page they are about", async () => {
  const body = `<w:p>${run("Before ")}<w:commentRangeStart w:id="3"/>${run("the comment")}<w:commentRangeEnd w:id="3"/>
    <w:r><w:commentReference w:id="3"/></w:r><w:ins w:id="9" w:author="Ann">${run("added")}</w:ins></w:p>`;
  const comments = `<w:comment w:id="3" w:author="Ann"><w:p>${run("Why?")}</w:p></w:comment>`;
  const file = documentFile(body, { comments }).slice().buffer;
  const opened = await DocxDocument.load(file, { ...onPage, showTrackedChanges: true });
  expect(resolveDocxCommentThreads(opened)).toMatchObject([{ root: { id: "3" }, replies: [] }]);
  expect(texts((await resolveCommentAnchorRuns(opened, 0)).get("3"))).toBe("the comment");
  // The map has revision objects as keys, so its first entry is taken out by position. The empty
  // default covers a map without entries.
  const [[revision, runs] = []] = await resolveRevisionAnchorRuns(opened, 0);
  expect([revision, texts(runs)]).toEqual([{ kind: "insertion", author: "Ann" }, "added"]);
  // An index beyond the last page gives an empty map and no error.
  expect((await resolveCommentAnchorRuns(opened, 7)).size).toBe(0);
  opened.destroy();
});

test("pages, comments and changes stay together when changes are hidden and shown", async () => {
  // This marks the end of the paragraph as deleted too, and not only the text in it.
  const end = `<w:rPr><w:del w:author="Ann"/></w:rPr>`;
  const body = `<w:p><w:pPr>${end}</w:pPr><w:del w:author="Ann"><w:r><w:delText>old</w:delText></w:r></w:del></w:p>
    <w:p><w:commentRangeStart w:id="3"/><w:ins w:author="Bob">${run("new")}</w:ins><w:commentRangeEnd w:id="3"/><w:r><w:commentReference w:id="3"/></w:r></w:p>`;
  const comments = `<w:comment w:id="3"><w:p>${run("Why?")}</w:p></w:comment>`;
  const opened = await DocxDocument.load(documentFile(body, { comments }).slice().buffer, onPage);
  // Asks for everything anew at each call, because a change of view alters which runs the page
  // has.
  const seen = async () => [
    texts(await opened.collectPageRuns(0)),
    texts((await resolveCommentAnchorRuns(opened, 0)).get("3")),
    [...(await resolveRevisionAnchorRuns(opened, 0)).values()].map(texts),
  ];
  await opened.waitUntilLayoutComplete();
  expect(await seen()).toEqual(["new", "new", ["new"]]);
  await opened.changeView({ showTrackedChanges: true });
  expect(await seen()).toEqual(["oldnew", "new", ["old", "new"]]);
  await opened.changeView({ showTrackedChanges: false });
  expect(await seen()).toEqual(["new", "new", ["new"]]);
  opened.destroy();
});

test("text without a colour has the viewer's, and other text its own", async () => {
  const canvas = document.createElement("canvas");
  document.body.append(canvas);
  const viewer = new DocxViewer(canvas, {
    ...onPage,
    width: 200,
    dpr: 1,
    defaultTextColor: "lime",
  });
  // 3000 twentieths of a point are 150 pt, or 200 CSS pixels, which is the width given to the
  // viewer.
  const size = `<w:sectPr><w:pgSz w:w="3000" w:h="3000"/><w:pgMar w:top="0" w:left="0" w:right="0"/></w:sectPr>`;
  const body = `<w:p>${run("██")}</w:p><w:p>${run("██", '<w:color w:val="FF0000"/>')}</w:p>${size}`;
  await viewer.load(documentFile(body).slice().buffer);
  const { data } = copyCanvas(canvas).getImageData(0, 0, canvas.width, canvas.height);
  const colours = new Set<string>();
  // The key leaves out alpha, so a pixel that nobody painted would count as "0 0 0" as well.
  // Blended pixels at the edges of the blocks add further keys, which do no harm because only
  // exact colours are looked up.
  for (let at = 0; at < data.length; at += 4) colours.add(data.slice(at, at + 3).join(" "));
  expect([colours.has("0 255 0"), colours.has("255 0 0"), colours.has("0 0 0")]).toEqual([
    true,
    true,
    false,
  ]);
  viewer.destroy();
  canvas.remove();
});
