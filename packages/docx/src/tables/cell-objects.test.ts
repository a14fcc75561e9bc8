/*
 * Checks where pictures end up when they hang in table cells, text boxes, headers, footers and
 * notes, and that text keeps clear of them. Helpers assemble the markup, pagesOf lays it out, and
 * pictureOn and coveredIn read the finished page back in page coordinates. Many cases edit the
 * markup of a fixture by replacing text, so they depend on its exact wording: a pattern that no
 * longer matches changes nothing and raises no error.
 */
import { part } from "@orvane/parsers/docx/document.fixture";
import { relationships } from "@orvane/parsers/package/zip-parts.fixture";
import { expect, test } from "vitest";
import { inMode, pagesOf } from "../document/laid-out-pages.fixture.ts";
import { anchoredPicture, pictureFiles } from "../document/pictures.fixture.ts";
import type { LaidOutPage } from "../layout/laid-out-page.ts";
import { collectPageRuns } from "../paint/page-runs.ts";
import { walkPage } from "../paint/walk-page.ts";
import { type RectPt, transformedBounds } from "../text/rects.ts";

/** 200 points high, with margins of 20; a line has 10 points, a letter 5. */
const section = `<w:sectPr><w:pgSz w:w="6000" w:h="4000"/><w:pgMar w:top="400" w:right="400" w:bottom="400" w:left="400"/></w:sectPr>`;
const paragraph = (text: string, more = "") =>
  `<w:p>${more}<w:r><w:t xml:space="preserve">${text}</w:t></w:r></w:p>`;
/**
 * One cell, 120 points wide and at least 100 high, without side margins. At the top of the page it
 * covers 20 to 140 across and 20 to 120 down.
 */
const table = (content: string, cell = "") =>
  `<w:tbl><w:tblPr><w:tblLayout w:type="fixed"/><w:tblCellMar><w:left w:w="0"/><w:right w:w="0"/></w:tblCellMar></w:tblPr><w:tblGrid><w:gridCol w:w="2400"/></w:tblGrid><w:tr><w:trPr><w:trHeight w:val="2000"/></w:trPr><w:tc><w:tcPr>${cell}</w:tcPr>${content}</w:tc></w:tr></w:tbl>`;

/** Where the page shows its picture. */
function pictureOn(page: LaidOutPage): RectPt | undefined {
  // Bounds pass through the transform, so pictures in turned or moved content can be compared with
  // the page. With several pictures, the first one drawn is returned.
  const found: RectPt[] = [];
  walkPage(page, {
    drawing: ({ commands: [command] }, { pointToPage }) => {
      if (command?.kind === "resource") found.push(transformedBounds(command.rect, pointToPage));
    },
  });
  return found[0];
}

/** The text that its picture hides. */
function coveredIn(page: LaidOutPage): readonly string[] {
  // A page without a picture fails here, so an empty result cannot come from a picture that was
  // lost.
  const { xPt, yPt, widthPt, heightPt } = pictureOn(page)!;
  const runs = collectPageRuns(page).map(({ text, bounds, pointToPage }) => ({
    text,
    ...transformedBounds(bounds, pointToPage),
  }));
  // Touching edges do not count: 1 point is allowed above and below. On the left it is 5, the
  // width of a letter, so a space at the end of a run may reach into the picture.
  const hidden = runs.filter(
    (run) =>
      run.yPt < yPt + heightPt - 1 &&
      run.yPt + run.heightPt > yPt + 1 &&
      run.xPt < xPt + widthPt &&
      run.xPt + run.widthPt > xPt + 5,
  );
  return hidden.map(({ text }) => text);
}

/**
 * Returns the arguments of pagesOf. The story needs relationships of its own, since ids are
 * resolved within the part that uses them.
 */
const inStory = (kind: "header" | "footer", content: string): Parameters<typeof pagesOf> => [
  paragraph("body") +
    section.replace("<w:pgSz", `<w:${kind}Reference w:type="default" r:id="s"/><w:pgSz`),
  {
    links: [`s ${kind} story.xml`],
    files: {
      ...pictureFiles.files,
      "word/story.xml": part(kind === "header" ? "w:hdr" : "w:ftr", content),
      "word/_rels/story.xml.rels": relationships("image image image.png"),
    },
  },
];

/**
 * Swaps the offset from the paragraph for an alignment to the margin, which the cases below expect
 * to act within the cell.
 */
const byMargin = (align: string) =>
  anchoredPicture('<wp:wrapSquare wrapText="bothSides"/>').replace(
    /"paragraph"><wp:posOffset>0<.wp:posOffset>/,
    `"margin"><wp:align>${align}</wp:align>`,
  );
const atFoot = '<w:vAlign w:val="bottom"/>';

// The picture is 72 points high. In a cell from 20 to 120 it stands at 20 + 28 / 2 = 34 in the
// middle and at 120 - 72 = 48 at the foot. With 200 words the cell outgrows the page, so the
// middle is that of the 160 points between the margins: 20 + 88 / 2 = 64.
test.each([
  ["in the middle of its cell", "center", 10, "", 34],
  ["at the foot of its cell", "bottom", 10, "", 48],
  ["at the foot of a cell that its text makes high", "bottom", 40, "", 78],
  ["at the foot of its cell, where the text belongs too", "bottom", 10, atFoot, 48],
  ["in the middle of what a page holds of its cell", "center", 200, "", 64],
])("text flows around a picture %s", (_name, align, count, cell, yPt) => {
  const text = paragraph("word ".repeat(count), byMargin(align));
  const [page] = pagesOf(table(text, cell) + section, pictureFiles);
  expect(pictureOn(page!)?.yPt).toBeCloseTo(yPt, 1);
  expect(coveredIn(page!)).toEqual([]);
});

test.each(["page", "column"])("text of a cell flows around a picture by its %s", (frame) => {
  const beside = anchoredPicture('<wp:wrapSquare wrapText="bothSides"/>', frame, false);
  const text = paragraph("word ".repeat(40), beside);
  const [page] = pagesOf(table(text) + section, pictureFiles);
  expect(coveredIn(page!)).toEqual([]);
});

const onPageAt = (xPt: number, yPt: number) => {
  // The replacement runs once for each offset and takes the next value, so the horizontal offset
  // must come first in the markup. A point is 12700 units: 20 becomes 254000.
  const offsets = [xPt, yPt].values();
  return anchoredPicture('<wp:wrapSquare wrapText="bothSides"/>', "page", false).replace(
    /(?<=<wp:posOffset>)0/g,
    () => `${12700 * (offsets.next().value ?? 0)}`,
  );
};

test("a picture that its cell makes room for ends where the cell does", () => {
  const files = { ...pictureFiles, settings: inMode(15) };
  const placed = (xPt: number) => {
    const [page] = pagesOf(table(paragraph("a", onPageAt(xPt, 0))) + section, files);
    return pictureOn(page!)?.xPt;
  };
  // The offset counts from the cell, so 10 gives 20 + 10 = 30. An offset of 200 would leave the
  // cell; the picture, 72 points wide, is held at its right edge: 140 - 72 = 68.
  expect([placed(10), placed(200)]).toEqual([30, 68]);
});

const logo = (yPt: number) => table(paragraph("a", onPageAt(20, yPt)));

test.each<[string, (text: string) => Parameters<typeof pagesOf>]>([
  ["a table above it", (text) => [logo(110) + text + section, pictureFiles]],
  ["a table below it", (text) => [text + logo(30) + section, pictureFiles]],
  [
    "a table of the header",
    (text) => {
      // The text goes before the body of the story's document, because the section must stay last.
      const [body, parts] = inStory("header", logo(130) + paragraph("b"));
      return [text + body, parts];
    },
  ],
])("text of the page flows around a picture that hangs in %s", (_name, documentOf) => {
  const [page] = pagesOf(...documentOf(paragraph("word ".repeat(30))));
  expect(coveredIn(page!)).toEqual([]);
});

test("a table stays on its page, though a picture in it reaches above it", () => {
  // An offset of -381000 is 30 points upwards.
  const above = anchoredPicture("<wp:wrapTopAndBottom/>").replace(
    /("paragraph"><wp:posOffset>)0/,
    "$1-381000",
  );
  // The row shrinks to 10 points, so the picture is much higher than the row that holds it.
  const low = table(paragraph("a", above)).replace('w:val="2000"', 'w:val="200"');
  const lines = paragraph("word").repeat(4);
  expect(pagesOf(lines + low + section, pictureFiles)).toHaveLength(1);
});

test.each<[string, (content: string) => Parameters<typeof pagesOf>]>([
  ["a cell", (content) => [`${table(content)}${section}`, pictureFiles]],
  ["a header", (content) => inStory("header", content)],
])("earlier text of %s flows around a picture that hangs on a later line", (_name, documentOf) => {
  // Lifted by 30 points, the picture reaches beside lines of the paragraph before its own, which
  // have to make way for something that comes later in the document.
  const lifted = anchoredPicture('<wp:wrapSquare wrapText="bothSides"/>').replace(
    /("paragraph"><wp:posOffset>)0/,
    "$1-381000",
  );
  const content = paragraph("word ".repeat(30)) + paragraph("word ".repeat(10), lifted);
  const [page] = pagesOf(...documentOf(content));
  expect(coveredIn(page!)).toEqual([]);
});

test("a share of the page's height is the same in a cell", () => {
  // The share is in thousandths of a percent: 25000 is a quarter of the page's 200 points, thus
  // 50, and not a quarter of the cell.
  const share =
    '<wp14:sizeRelV relativeFrom="page"><wp14:pctHeight>25000</wp14:pctHeight></wp14:sizeRelV>';
  const picture = anchoredPicture("<wp:wrapNone/>").replace("</wp:anchor>", `${share}</wp:anchor>`);
  const heights = [paragraph("a", picture), table(paragraph("a", picture))].map(
    (content) => pictureOn(pagesOf(content + section, pictureFiles)[0]!)?.heightPt,
  );
  expect(heights).toEqual([50, 50]);
});

const turned = '<w:textDirection w:val="tbRl"/>';
/**
 * The box holds a picture that is placed by the page. Its own place comes from the style, so a
 * test can move the box and see whether the picture moves along.
 */
const box = (place: string) =>
  `<w:p><w:r><w:pict><v:rect style="position:absolute;width:80pt;height:40pt;${place}"><v:textbox><w:txbxContent>${paragraph("", anchoredPicture("<wp:wrapNone/>", "page"))}</w:txbxContent></v:textbox></v:rect></w:pict></w:r></w:p>`;
const [byPage, ofCell] = ["mso-position-vertical-relative:page", "mso-position-vertical:bottom"];
const line = paragraph("line");
/**
 * Here the picture is placed by the column in one direction. Only the first match is replaced.
 */
const upright = box("").replace('relativeFrom="page"', 'relativeFrom="column"');

test.each([
  ["cell", table(paragraph("a", anchoredPicture("<wp:wrapNone/>")), turned), 20],
  ["box", upright.replace("<v:textbox>", '<v:textbox style="layout-flow:vertical">'), 27.2],
])("a picture stays in a %s whose text runs down", (_name, content, xPt) => {
  expect(pictureOn(pagesOf(content + section, pictureFiles)[0]!)?.xPt).toBeCloseTo(xPt, 1);
});

// Each case moves the box in another way: by its cell, by alignment, by a cut row or by nesting.
// The 40 lines take 400 points, far more than the page has, which forces the cut. The picture must
// stay in the page's corner throughout.
test.each([
  ["of a cell", table(box("") + line)],
  ["at the foot of a cell", table(`${box(`${byPage};${ofCell}`)}${line}`)],
  ["at the foot of a row that is cut", table(`${box(`${byPage};${ofCell}`)}${line.repeat(40)}`)],
  ["at the top of a cell whose text stands at its foot", table(box(byPage) + line, atFoot)],
  ["of a cell inside another", table(table(box(""), atFoot) + line, atFoot)],
  ["of a box", box("").replace("<w:txbxContent>", `<w:txbxContent>${box("margin-top:9pt")}`)],
])("a picture on the page keeps its place in a box %s", (_name, content) => {
  const inNote: Parameters<typeof pagesOf> = [
    `<w:p><w:r><w:footnoteReference w:id="1"/></w:r></w:p>${section}`,
    {
      footnotes: `<w:footnote w:id="1">${content}${line}</w:footnote>`,
      files: {
        ...pictureFiles.files,
        "word/_rels/footnotes.xml.rels": relationships("image image image.png"),
      },
    },
  ];
  const body: Parameters<typeof pagesOf> = [line + content + line + section, pictureFiles];
  // The same content runs through body, header, footer and footnote, as the place must not depend
  // on the story.
  for (const document of [
    body,
    inStory("header", content + line),
    inStory("footer", content + line),
    inNote,
  ])
    expect(pictureOn(pagesOf(...document)[0]!)).toMatchObject({ xPt: 0, yPt: 0 });
});
