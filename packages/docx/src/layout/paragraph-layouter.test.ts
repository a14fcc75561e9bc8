import { paragraph, run } from "@orvane/parsers/docx/document.fixture";
import { expect, test } from "vitest";
import { pagesOf } from "../document/laid-out-pages.fixture.ts";
import { anchoredPicture, pictureFiles } from "../document/pictures.fixture.ts";

test("an object of the page stays there when its paragraph moves to another column", () => {
  const sectionOf = (content: string) => `<w:sectPr>${content}
    <w:pgSz w:w="8000" w:h="4000"/><w:pgMar w:top="400" w:right="400" w:bottom="400" w:left="400"/>
    </w:sectPr>`;
  const lines = Array.from({ length: 5 }, () => paragraph(run("line"))).join("");
  const host = paragraph(anchoredPicture("<wp:wrapNone/>", "page") + run("host"));
  const balanced = paragraph(run("end"), sectionOf('<w:cols w:num="2" w:space="200"/>'));
  const after = `${paragraph(run("after"))}${sectionOf('<w:type w:val="continuous"/>')}`;
  const [page] = pagesOf(lines + host + balanced + after, pictureFiles);
  const nodes = page?.roots.map(({ node }) => node) ?? [];
  const node = nodes.find((one) => one.kind === "paragraph" && one.drawings.length > 0);
  expect(node?.flowBounds.xPt).toBeGreaterThan(200);
  const drawing = node?.kind === "paragraph" ? node.drawings[0] : undefined;
  expect(drawing?.flowBounds).toMatchObject({ xPt: 0, yPt: 0 });
});
