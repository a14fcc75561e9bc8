/*
 * Lays out small documents and measures how far their pictures, a letter and a formula are turned
 * once painted. Markup helpers put the same content into a page, a cell or a box with a given text
 * direction, and turnsOf walks the first page and reads degrees from the matrices it is handed.
 * Angles are clockwise: 0 is upright, 90 runs down, 270 runs up. The formula test compares sizes
 * instead, with fixed measures in place of real typesetting.
 */
import { paragraph, readDocument, run } from "@orvane/parsers/docx/document.fixture";
import { describe, expect, test } from "vitest";
import { layoutPages, openDocument, pagesOf } from "../document/laid-out-pages.fixture.ts";
import { anchoredPicture, pictureFiles, pictureInText } from "../document/pictures.fixture.ts";
import { walkPage } from "../paint/walk-page.ts";
import { createLayoutServices, withFormulas } from "../text/shaping/create-layout-services.ts";

const outline = '<a:ln><a:solidFill><a:srgbClr val="000000"/></a:solidFill></a:ln></pic:spPr>';
const floating = anchoredPicture("<wp:wrapNone/>");
/**
 * Each picture comes twice, plain and outlined, so the content holds four: two in the line and two
 * floating. The outline string ends with the closing tag that it replaces, which keeps the markup
 * whole.
 */
const pictures = [pictureInText(0.5), floating].flatMap((one) => [
  one,
  one.replace("</pic:spPr>", outline),
]);
const content = `${paragraph(run("国") + pictures.join(""))}`;

const page = (direction: string) => `<w:sectPr><w:pgSz w:w="9000" w:h="9000"/>
  <w:textDirection w:val="${direction}"/></w:sectPr>`;
/**
 * The row is at least 6000 twentieths of a point high, or 300 points, which gives turned lines
 * their length.
 */
const table = (cell: string, direction: string) => `<w:tbl><w:tblGrid><w:gridCol w:w="6000"/>
  </w:tblGrid><w:tr><w:trPr><w:trHeight w:val="6000"/></w:trPr><w:tc><w:tcPr>
  <w:textDirection w:val="${direction}"/></w:tcPr>${cell}</w:tc></w:tr></w:tbl>`;
const box = (text: string, direction: string) =>
  paragraph(`<w:r><w:drawing><wp:anchor simplePos="0" relativeHeight="1" layoutInCell="1">
  <wp:positionH relativeFrom="page"><wp:posOffset>0</wp:posOffset></wp:positionH>
  <wp:positionV relativeFrom="page"><wp:posOffset>0</wp:posOffset></wp:positionV>
  <wp:extent cx="3600000" cy="3600000"/><wp:wrapNone/><wp:docPr id="9" name="b"/><a:graphic>
  <a:graphicData uri="http://schemas.microsoft.com/office/word/2010/wordprocessingShape"><wps:wsp>
  <wps:cNvSpPr txBox="1"/><wps:spPr><a:xfrm><a:off x="0" y="0"/><a:ext cx="3600000" cy="3600000"/>
  </a:xfrm><a:prstGeom prst="rect"/></wps:spPr><wps:txbx><w:txbxContent>${text}</w:txbxContent>
  </wps:txbx><wps:bodyPr vert="${direction}"/></wps:wsp></a:graphicData></a:graphic></wp:anchor>
  </w:drawing></w:r>`);

/** How far each picture, and the letter beside them, are turned on their page. */
function turnsOf(body: string): { readonly pictures: number[]; readonly letter: number[] } {
  const found = { pictures: [] as number[], letter: [] as number[] };
  // A quarter turn down has a = 0 and b = 1, so atan2 gives 90; an upright picture adds -90 and
  // comes to 0. Adding 360 before the remainder keeps results from 0 to 359: -90 becomes 270.
  const turn = ({ a, b }: { a: number; b: number }, own = 0) =>
    (Math.round((Math.atan2(b, a) * 180) / Math.PI) + own + 360) % 360;
  // Pictures in the line carry a turn of their own against the lines, which has to be added to
  // that of the matrix.
  const sides = { "upright-physical": -90, "upright-physical-counter-clockwise": 90 };
  walkPage(pagesOf(body, pictureFiles)[0]!, {
    placements(placements, _line, { pointToPage }) {
      for (const item of placements) {
        if (item.kind === "resource")
          found.pictures.push(turn(pointToPage, item.orientation && sides[item.orientation]));
        if (item.kind === "text" && item.text === "国")
          for (const { glyphOrientation } of item.paintOps)
            found.letter.push(turn(pointToPage, glyphOrientation === "upright" ? -90 : 0));
      }
    },
    // For drawings the matrix alone must bring the picture upright. One may come as a resource or
    // as a shape filled with an image, so both count.
    drawing({ commands }, { pointToPage }) {
      for (const command of commands) {
        const isFilled =
          command.kind === "drawingml-shape" && command.plan.fill?.fillType === "image";
        if (command.kind === "resource" || isFilled) found.pictures.push(turn(pointToPage));
      }
    },
  });
  return found;
}

describe("pictures stand upright, plain or with an outline, in their line or beside it,", () => {
  test.each<[string, string, letter: number]>([
    ["in a cell whose lines run down", table(content, "tbRl"), 90],
    ["in a cell whose lines run up", table(content, "btLr"), 270],
    ["in a cell of upright letters", table(content, "tbRlV"), 0],
    ["in a box whose lines run down", box(content, "vert"), 90],
    ["in a box whose lines run up", box(content, "vert270"), 270],
    ["in a box of upright letters", box(content, "eaVert"), 0],
    ["in a table of such a box", box(table(content, "lrTb"), "eaVert"), 0],
    ["on a page whose lines run down", content + page("tbRl"), 0],
    ["in a box on such a page", box(content, "horz") + page("tbRl"), 0],
  ])("%s", (_name, body, letter) => {
    // The lists are compared whole, so a picture that is lost or painted twice fails as well as a
    // turned one.
    expect(turnsOf(body)).toEqual({ pictures: [0, 0, 0, 0], letter: [letter] });
  });
});

test.each([
  ["lies in turned lines", "eaVert", [40, 10]],
  ["stands upright among stacked letters", "wordArtVert", [10, 40]],
])("a formula %s", (_name, direction, size) => {
  const formula = paragraph(`${run("国")}<m:oMath><m:r><m:t>a</m:t></m:r></m:oMath>`);
  // 4 em by 0.5 + 0.5 em makes 40 by 10 points at a font size of 10. Where formulas stand, the two
  // sides change places.
  const measures = { widthEm: 4, ascentEm: 0.5, descentEm: 0.5 };
  const services = withFormulas(createLayoutServices({}), { get: () => measures });
  const document = openDocument(readDocument(box(formula, direction)), undefined, services);
  const found: unknown[] = [];
  walkPage(layoutPages(document)[0]!, {
    placements(placements) {
      for (const item of placements)
        if (item.kind === "resource") found.push([item.bounds.widthPt, item.bounds.heightPt]);
    },
  });
  expect(found).toEqual([size]);
});
