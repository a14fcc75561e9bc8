import { expect, test } from "vitest";
import { pagesOf } from "../document/laid-out-pages.fixture.ts";

/** The text stands between 20 and 180 points, and a letter is 5 points wide. */
const page = `<w:sectPr><w:pgSz w:w="4000" w:h="4000"/><w:pgMar w:top="400" w:right="400" w:bottom="400" w:left="400"/></w:sectPr>`;
const paragraph = (text: string) => `<w:p><w:r><w:t xml:space="preserve">${text}</w:t></w:r></w:p>`;
const table = (width: number, properties = "") =>
  `<w:tbl><w:tblPr>${properties}<w:tblLayout w:type="fixed"/><w:tblCellMar><w:left w:w="0"/><w:right w:w="0"/></w:tblCellMar></w:tblPr><w:tblGrid><w:gridCol w:w="${20 * width}"/></w:tblGrid><w:tr><w:tc><w:tcPr><w:tcW w:w="${20 * width}" w:type="dxa"/></w:tcPr>${paragraph("a")}${paragraph("b")}</w:tc></w:tr></w:tbl>`;
const floating = (content: string) => `<w:tblpPr ${content}/>`;

test("text flows around a floating table, and a wide table begins below it", () => {
  const place = 'w:horzAnchor="margin" w:vertAnchor="text" w:tblpXSpec="right" w:tblpY="1"';
  const body = `${table(60, floating(place))}${paragraph("word ".repeat(4))}${table(160)}`;
  const [float, text, below] =
    pagesOf(`${body}<w:p/>${page}`)[0]?.roots.map(({ node }) => node) ?? [];
  expect(float?.flowBounds).toMatchObject({ xPt: 120, widthPt: 60 });
  const ends =
    text?.kind === "paragraph" && text.lines.map(({ bounds }) => bounds.xPt + bounds.widthPt);
  expect(ends).toEqual([120]);
  const endPt = (float?.flowBounds.yPt ?? 0) + (float?.flowBounds.heightPt ?? 0);
  expect(below?.flowBounds.yPt).toBeGreaterThanOrEqual(endPt);
});
