import { paragraph, part, run } from "@orvane/parsers/docx/document.fixture";
import { relationships } from "@orvane/parsers/package/zip-parts.fixture";
import { expect, test } from "vitest";
import { pagesOf } from "../document/laid-out-pages.fixture.ts";
import { anchoredPicture, pictureFiles } from "../document/pictures.fixture.ts";
import { collectPageRuns } from "./page-runs.ts";
import { walkPage } from "./walk-page.ts";

test("a picture of the footer lies below the text, and the footer is still read last", () => {
  const picture = anchoredPicture("<wp:wrapNone/>", "page");
  const section = `<w:sectPr><w:footerReference w:type="default" r:id="f"/></w:sectPr>`;
  const [page] = pagesOf(paragraph(run("body")) + section, {
    links: ["f footer footer.xml"],
    files: {
      ...pictureFiles.files,
      "word/footer.xml": part("w:ftr", paragraph(run("footer") + picture)),
      "word/_rels/footer.xml.rels": relationships("image image image.png"),
    },
  });
  const painted: string[] = [];
  walkPage(page!, {
    drawing: () => painted.push("picture"),
    placements: (_placements, { paragraph: { source } }) => painted.push(source.story),
  });
  expect(painted).toEqual(["footer", "picture", "body"]);
  expect(collectPageRuns(page!).map(({ text }) => text)).toEqual(["body", "footer"]);
});
