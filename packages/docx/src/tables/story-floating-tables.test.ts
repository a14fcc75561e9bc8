/*
 * Lays out small Word documents and checks where floating tables and pictures land in headers,
 * footers, cells, text boxes and notes, and how nearby text makes way. Helpers build the markup as
 * strings, pagesOf turns it into pages, and the tests read places back from block bounds or from
 * the runs of collectPageRuns. Table markup counts in twips, 20 to a point, expectations in
 * points. The text area runs from 20 to 180 points both ways and a plain line is 10 high, so the
 * expected numbers can be worked out by hand.
 */
import { part } from "@orvane/parsers/docx/document.fixture";
import { relationships } from "@orvane/parsers/package/zip-parts.fixture";
import { expect, test } from "vitest";
import { blockText, isSeparator, pagesOf } from "../document/laid-out-pages.fixture.ts";
import { anchoredPicture, pictureFiles } from "../document/pictures.fixture.ts";
import { collectPageRuns } from "../paint/page-runs.ts";
import { type RectPt, transformedBounds } from "../text/rects.ts";

/** The text begins at 20 points, headers at 10; a letter is 5 points wide. */
const page = `<w:sectPr><w:headerReference w:type="default" r:id="h"/><w:pgSz w:w="4000" w:h="4000"/><w:pgMar w:top="400" w:right="400" w:bottom="400" w:left="400" w:header="200"/></w:sectPr>`;
const paragraph = (text: string) => `<w:p><w:r><w:t>${text}</w:t></w:r></w:p>`;
/**
 * Takes its width in points and writes twips. Without cell margins at the sides, content begins at
 * the cell's edge, which the sums below rest on.
 */
const table = (width: number, properties = "", content = paragraph("a")) =>
  `<w:tbl><w:tblPr>${properties}<w:tblCellMar><w:left w:w="0"/><w:right w:w="0"/></w:tblCellMar></w:tblPr><w:tblGrid><w:gridCol w:w="${20 * width}"/></w:tblGrid><w:tr><w:tc><w:tcPr><w:tcW w:w="${20 * width}" w:type="dxa"/></w:tcPr>${content}</w:tc></w:tr></w:tbl>`;
const placeOf = (node: { flowBounds: { xPt: number; yPt: number } } | undefined) =>
  node && [node.flowBounds.xPt, node.flowBounds.yPt];

/**
 * The link's id has to match the r:id in page, or the section doesn't find the part.
 */
const inHeader = (content: string) => ({
  links: ["h header header.xml"],
  files: { "word/header.xml": part("w:hdr", content) },
});

// The logo covers 10 to 20 points down, the header's own table 20 to 30 and its text 30 to 40,
// which pushes the body from 20 down to 40.
test("a letterhead stands on the page, and the header's own table begins below it", () => {
  const logo = '<w:tblpPr w:horzAnchor="page" w:vertAnchor="page" w:tblpX="400" w:tblpY="200"/>';
  const header = table(60, logo) + table(60) + paragraph("text");
  const [first] = pagesOf(`${paragraph("body")}${page}`, inHeader(header));
  const roots = first?.roots.map(({ node, pointToPage: { e, f } }) => {
    const [xPt = 0, yPt = 0] = placeOf(node) ?? [];
    return [xPt + e, yPt + f];
  });
  expect(roots).toEqual([
    [20, 10],
    [20, 20],
    [20, 30],
    [20, 40],
  ]);
});

const corner = 'w:horzAnchor="page" w:vertAnchor="page" w:tblpX="1" w:tblpY="100"';
// With nothing in the way the text would start at 20. Both objects come after it in the header,
// yet reach into its line at 10 to 20: the table covers 5 to 15 points down.
test.each([
  ["a logo", `<w:p>${anchoredPicture('<wp:wrapSquare wrapText="bothSides"/>', "page")}</w:p>`, 72],
  ["a table", table(60, `<w:tblpPr ${corner}/>`) + paragraph("below"), 60],
])("text of a header flows around %s that hangs on a later line", (_name, logo, startPt) => {
  // The empty body makes the header's text the first run. The picture needs relationships of the
  // header's own, since ids are looked up per part.
  const [first] = pagesOf(`<w:p/>${page}`, {
    links: ["h header header.xml"],
    files: {
      ...pictureFiles.files,
      "word/header.xml": part("w:hdr", paragraph("text") + logo),
      "word/_rels/header.xml.rels": relationships("image image image.png"),
    },
  });
  const [text] = collectPageRuns(first!);
  expect(text!.bounds.xPt + text!.pointToPage.e).toBeCloseTo(startPt, 0);
});

// The table covers 20 to 100 across and 30 to 40 down, the body's second line. Six words take 145
// of 160 points on the first line, three take 70 of the 80 beside the table, and the last three
// start at the margin again.
test("the body flows around what its header places there", () => {
  const aside = '<w:tblpPr w:horzAnchor="page" w:vertAnchor="page" w:tblpX="400" w:tblpY="600"/>';
  const body = paragraph("word ".repeat(12).trim());
  const header = inHeader(table(80, aside) + paragraph("text"));
  const node = pagesOf(`${body}${page}`, header)[0]?.roots.at(-1)?.node;
  const starts =
    node?.kind === "paragraph" && node.lines.map(({ placements }) => placements[0]?.bounds.xPt);
  expect(starts).toEqual([20, 100, 20]);
});

// From 5, 21 the table is 180 wide and 170 high, so no line has room beside it. Further pages
// would carry the same header, so moving the text on would find no room either. The single entry
// shows that no second page is made.
test("a header that fills the page leaves the text where it is", () => {
  const behind = '<w:tblpPr w:horzAnchor="page" w:vertAnchor="page" w:tblpX="100" w:tblpY="420"/>';
  const lines = paragraph("line").repeat(17);
  const header = inHeader(table(180, behind, lines) + paragraph("text"));
  const pages = pagesOf(`${paragraph("body")}${page}`, header);
  const tops = pages.map(({ roots }) => {
    const node = roots.at(-1)?.node;
    return node?.kind === "paragraph" && node.lines[0]?.bounds.yPt;
  });
  expect(tops).toEqual([20]);
});

/**
 * Leaves its paragraph open, because it replaces the opening tag of one that is already built.
 */
const framed =
  '<w:p><w:pPr><w:framePr w:hAnchor="text" w:vAnchor="text" w:xAlign="right" w:y="0" w:wrap="around"/></w:pPr>';

// The cell spans 20 to 120, so the float begins at 80. Two words take 45 of the 60 points beside
// it, the other four 95 of the 100 below: two lines, both filled.
test("the text of a cell flows around a table that floats in it", () => {
  const aside = table(40, '<w:tblpPr w:vertAnchor="text" w:tblpXSpec="right"/>');
  const cell = table(100, "", aside + paragraph("word ".repeat(6).trim()));
  // The lazy pattern ends at the first closing bracket, so just the header reference goes; page
  // size and margins stay.
  const [root] = pagesOf(`${cell}<w:p/>${page.replace(/<w:h.*?>/, "")}`)[0]?.roots ?? [];
  const [float, below] =
    root?.node.kind === "table" ? (root.node.rows[0]?.cells[0]?.blocks ?? []) : [];
  expect(placeOf(float?.layout)).toEqual([80, 20]);
  const lines = below?.layout.kind === "paragraph" ? below.layout.lines : [];
  expect(lines.map(({ placements }) => placements.length > 0)).toEqual([true, true]);
  expect(lines[0]?.bounds.widthPt).toBeLessThanOrEqual(60);
});

// The frame belongs to the paragraph inside. The table has no tblpPr, so it takes 10 points of the
// flow and the word stands below it.
test("a table in a cell stays in its text, though a style of its words has a frame", () => {
  const aside = table(40).replace("<w:p>", framed);
  const cell = table(100, "", aside + paragraph("word"));
  const [root] = pagesOf(`${cell}<w:p/>${page.replace(/<w:h.*?>/, "")}`)[0]?.roots ?? [];
  const [inner, below] =
    root?.node.kind === "table" ? (root.node.rows[0]?.cells[0]?.blocks ?? []) : [];
  expect([placeOf(inner?.layout), placeOf(below?.layout)]).toEqual([
    [20, 20],
    [20, 30],
  ]);
});

// The rows name one spot, 60, 30, from different origins: 1200 twips from the page's edge or 800
// from the cell at 20, and 600 from the page's top or 200 from the text at 20.
test.each([
  ["page", "page", 1200, 600],
  ["text", "page", 1200, 200],
  ["page", "text", 800, 600],
])(
  "the text of a cell flows around a table by the %s down and the %s across",
  (down, across, x, y) => {
    const place = `<w:tblpPr w:horzAnchor="${across}" w:vertAnchor="${down}" w:tblpX="${x}" w:tblpY="${y}"/>`;
    const cell = table(100, "", table(40, place) + paragraph("word ".repeat(16).trim()));
    const [root] = pagesOf(`${cell}<w:p/>${page.replace(/<w:h.*?>/, "")}`)[0]?.roots ?? [];
    const [row] = root?.node.kind === "table" ? root.node.rows : [];
    const [float, text] = row?.cells[0]?.blocks ?? [];
    expect(placeOf(float?.layout)).toEqual([60, 30]);
    const lines = text?.layout.kind === "paragraph" ? text.layout.lines : [];
    // One point less on each side of the float's 60 to 100, so that text which merely touches it
    // doesn't count.
    const isBetween = ({ bounds: { xPt, widthPt } }: { bounds: RectPt }) =>
      xPt < 99 && xPt + widthPt > 61;
    expect(lines.map(({ placements }) => placements.some(isBetween)).slice(0, 3)).toEqual([
      true,
      false,
      true,
    ]);
  },
);

// The indent moves the outer table 20 points off the page's margin. From that margin the float
// would stand at 30, from the cell at 50, so equal places show that the cell's edge serves as the
// margin.
test("a table that floats by the margin stays in its cell", () => {
  const [byMargin, byText] = ["margin", "text"].map((across) => {
    const place = `<w:tblpPr w:horzAnchor="${across}" w:vertAnchor="text" w:tblpX="200"/>`;
    const content = table(40, place) + paragraph("word");
    const cell = table(100, '<w:tblInd w:w="400" w:type="dxa"/>', content);
    const [root] = pagesOf(`${cell}<w:p/>${page.replace(/<w:h.*?>/, "")}`)[0]?.roots ?? [];
    return root?.node.kind === "table" && placeOf(root.node.rows[0]?.cells[0]?.blocks[0]?.layout);
  });
  expect(byMargin).toEqual(byText);
});

test.each(["", '<w:tblLayout w:type="fixed"/>'])(
  "a table stays in its cell, whatever its indent is",
  (layout) => {
    const xOf = (indent: number) => {
      const inner = table(
        40,
        `<w:tblInd w:w="${indent}" w:type="dxa"/>${layout}`,
        paragraph("word"),
      );
      const [root] = pagesOf(`${table(100, "", `${inner}<w:p/>`)}<w:p/>${page}`)[0]?.roots ?? [];
      const cell = root?.node.kind === "table" ? root.node.rows[0]?.cells[0] : undefined;
      return cell?.blocks[0]?.layout.flowBounds.xPt;
    };
    // Also proves that a place was found, since two undefined values would pass the next
    // comparison.
    expect(xOf(0)).toBeGreaterThan(0);
    expect(xOf(-400)).toBe(xOf(0));
  },
);

/** A box at 20, 40 points, without a margin of its own. */
const textBox = (content: string) =>
  `<w:p><w:r><w:pict><v:rect style="position:absolute;margin-left:0;margin-top:20pt;width:160pt;height:120pt" stroked="f"><v:textbox inset="0,0,0,0"><w:txbxContent>${content}<w:p/></w:txbxContent></v:textbox></v:rect></w:pict></w:r></w:p>`;

// For the footer, replace changes the first "header" alone, the reference; its id stays, so the
// part from inHeader serves as the footer.
test.each<[string, (cell: string) => Parameters<typeof pagesOf>]>([
  ["another cell", (cell) => [`${table(120, "", paragraph("above") + cell)}<w:p/>${page}`]],
  ["a header", (cell) => [`<w:p/>${page}`, inHeader(`${paragraph("above") + cell}<w:p/>`)]],
  ["a footer", (cell) => [`<w:p/>${page.replace("header", "footer")}`, inHeader(`${cell}<w:p/>`)]],
  ["a text box", (cell) => [`${textBox(cell)}${page}`]],
])("the text of a cell in %s flows around a table on the page", (_name, documentOf) => {
  const aside = '<w:tblpPr w:horzAnchor="page" w:vertAnchor="page" w:tblpX="1200" w:tblpY="1000"/>';
  const cell = table(100, "", table(40, aside, paragraph("f")) + paragraph("w ".repeat(120)));
  const runs = collectPageRuns(pagesOf(...documentOf(cell))[0]!);
  const boxes = runs.map(({ text, bounds, pointToPage }) => ({
    text,
    ...transformedBounds(bounds, pointToPage),
  }));
  const float = boxes.find(({ text }) => text === "f");
  expect(float).toMatchObject({ xPt: 60, yPt: 50 });
  // The float covers 60 to 100 across and 50 to 60 down. Lines that begin at 40 or 60 only touch
  // it and pass.
  const covered = boxes.filter(
    ({ text, xPt, yPt, widthPt }) =>
      text !== "f" && xPt < 99 && xPt + widthPt > 66 && yPt < 59 && yPt > 41,
  );
  expect(covered).toEqual([]);
  // The float's own letter is one box in this band, so a second one proves that text stands beside
  // it.
  expect(boxes.filter(({ yPt }) => yPt > 41 && yPt < 59).length).toBeGreaterThan(1);
});

// The paragraph above ends at 30, so 20 points from the text give 50. In the other case a second
// margin-top comes later in the style and wins with 90.
test.each([
  ["the text", "", 50],
  ["the page", ";mso-position-vertical-relative:page;margin-top:90pt", 90],
])("a picture on the page keeps its place in a box of a cell that stands by %s", (_name, by, y) => {
  const picture = `<w:p>${anchoredPicture("<wp:wrapNone/>", "page")}</w:p>`;
  const box = textBox(picture)
    .replace("height:120pt", `height:120pt${by}`)
    .replace("<v:rect ", '<v:rect o:allowincell="f" ');
  const body = paragraph("above") + table(100, "", box) + page.replace(/<w:h.*?>/, "");
  const root = pagesOf(body, pictureFiles)[0]?.roots[1]?.node;
  const [host] = root?.kind === "table" ? (root.rows[0]?.cells[0]?.blocks ?? []) : [];
  const [shape] = host?.layout.kind === "paragraph" ? host.layout.textBoxes : [];
  const [held] = shape?.story.blocks ?? [];
  const [drawing] = held?.kind === "paragraph" ? held.drawings : [];
  // The shape's transform leads from the box to the page. The box moves between the cases, while
  // the picture has to come out at the page's corner in both.
  expect(transformedBounds(shape!.story.flowBounds, shape!.transform).yPt).toBe(y);
  expect(transformedBounds(drawing!.flowBounds, shape!.transform)).toMatchObject({
    xPt: 0,
    yPt: 0,
  });
});

// Both tables ask for the same place, so the second moves right by 40, the width of the first;
// together they need 90 points and have 160.
test.each<[string, (tables: string) => Parameters<typeof pagesOf>]>([
  ["the body", (tables) => [`${tables}<w:p/>${page}`]],
  ["a cell", (tables) => [`${table(160, "", `${tables}<w:p/>`)}<w:p/>${page}`]],
  ["a header", (tables) => [`<w:p/>${page}`, inHeader(`${tables}<w:p/>`)]],
])(
  "floating tables of %s stand beside each other when they may not overlap",
  (_name, documentOf) => {
    const place =
      '<w:tblpPr w:vertAnchor="text" w:horzAnchor="text"/><w:tblOverlap w:val="never"/>';
    const tables = [40, 50].map((width) => table(width, place, paragraph(`${width}`))).join("");
    const runs = collectPageRuns(pagesOf(...documentOf(tables))[0]!);
    const [one, other] = runs.map(({ bounds }) => bounds);
    expect(other!.xPt - one!.xPt).toBe(40);
    expect(other!.yPt).toBe(one!.yPt);
  },
);

// Side by side they would need 170 points: from 20 that is still on the page, but wider than the
// 160 of the cell or box. So the second goes one line down.
test.each<[string, (tables: string) => string]>([
  ["cell", (tables) => table(160, "", tables + paragraph("text"))],
  ["box", textBox],
])("floating tables that may not overlap stay in their %s", (_name, around) => {
  const place = '<w:tblpPr w:vertAnchor="text" w:horzAnchor="text"/><w:tblOverlap w:val="never"/>';
  const tables = [100, 70].map((width) => table(width, place, paragraph(`${width}`))).join("");
  const runs = collectPageRuns(pagesOf(`${around(tables)}<w:p/>${page}`)[0]!);
  const [one, other] = runs.map(({ bounds }) => bounds);
  expect([other!.xPt - one!.xPt, other!.yPt - one!.yPt]).toEqual([0, 10]);
});

test.each<[string, (content: string) => Parameters<typeof pagesOf>]>([
  ["the body", (content) => [content + page.replace(/<w:h.*?>/, "")]],
  ["a cell", (content) => [`${table(160, "", content)}<w:p/>${page.replace(/<w:h.*?>/, "")}`]],
])("text of %s flows around a logo that hangs on the table above it", (_name, documentOf) => {
  // A point is 12700 EMU: the picture becomes 40 points square, 60 from the page's left edge, and
  // reaches down beside the text's first line.
  const logo = anchoredPicture('<wp:wrapSquare wrapText="bothSides"/>', "page", false)
    .replace("<wp:posOffset>0", `<wp:posOffset>${60 * 12700}`)
    .replaceAll("914400", `${40 * 12700}`);
  const [body] = documentOf(table(30, "", `<w:p>${logo}</w:p>`) + paragraph("w ".repeat(60)));
  const runs = collectPageRuns(pagesOf(body, pictureFiles)[0]!);
  const isCovered = ({ bounds: { xPt, yPt, widthPt } }: (typeof runs)[number]) =>
    yPt < 39 && xPt < 99 && xPt + widthPt > 66;
  expect(runs.filter(isCovered)).toEqual([]);
  expect(runs.filter(({ bounds }) => bounds.yPt < 39).length).toBeGreaterThan(1);
});

// The float lands at 100, 100, far below its row, which keeps the 10 points of its one line of
// text.
test("a table on the page leaves the height of its cell alone", () => {
  const place = '<w:tblpPr w:horzAnchor="page" w:vertAnchor="page" w:tblpX="2000" w:tblpY="2000"/>';
  const cell = table(100, "", table(40, place) + paragraph("text"));
  const [root] = pagesOf(`${cell}<w:p/>${page.replace(/<w:h.*?>/, "")}`)[0]?.roots ?? [];
  const [row] = root?.node.kind === "table" ? root.node.rows : [];
  expect(row?.heightPt).toBe(10);
  expect(placeOf(row?.cells[0]?.blocks[0]?.layout)).toEqual([100, 100]);
});

// Ten lines leave 60 points above the bottom margin, and the kept line is exactly 80 high. In the
// second case the 10 points of the float would fit, but it must not part from its text.
test.each<[string, string, readonly string[]]>([
  [
    "is as high as what is left of the page",
    paragraph("f").repeat(8),
    ["", "[f/f/f/f/f/f/f/f]/text"],
  ],
  ["has room, but its text has not", paragraph("f"), ["", "[f]/text"]],
])("a float goes to the next page with its text when it %s", (_name, content, expected) => {
  const place = '<w:tblpPr w:vertAnchor="text" w:tblpXSpec="right"/>';
  const kept = paragraph("text").replace(
    "<w:p>",
    '<w:p><w:pPr><w:spacing w:line="1600" w:lineRule="exact"/></w:pPr>',
  );
  const above = paragraph("line").repeat(10);
  const cell = table(100, "", table(40, place, content) + kept);
  const pages = pagesOf(`${above}${cell}<w:p/>${page.replace(/<w:h.*?>/, "")}`);
  const cells = pages.map(({ roots }) => {
    const node = roots.find((root) => root.node.kind === "table")?.node;
    return node ? blockText(node).slice(1, -1) : "";
  });
  expect(cells).toEqual(expected);
});

// The table asks for 30, 30 on the page but stays in the note's flow. Table, words and two picture
// paragraphs take four lines, 140 to 180; the pictures themselves take no room.
test("a note keeps its tables, and its objects find the page and its column", () => {
  const aside = '<w:tblpPr w:horzAnchor="page" w:vertAnchor="page" w:tblpX="600" w:tblpY="600"/>';
  const picture = (frame: string) => `<w:p>${anchoredPicture("<wp:wrapNone/>", frame)}</w:p>`;
  const note = table(60, aside) + paragraph("note") + picture("page") + picture("column");
  const reference = '<w:p><w:r><w:footnoteReference w:id="1"/></w:r></w:p>';
  const [first] = pagesOf(reference + page.replace(/<w:h.*?>/, ""), {
    ...pictureFiles,
    footnotes: `<w:footnote w:id="1">${note}</w:footnote>`,
  });
  const places = first!.roots.flatMap(({ node, pointToPage: { e, f } }) => {
    if (isSeparator(node)) return [];
    const found = node.kind === "table" ? [node] : node.drawings;
    return found.map(({ flowBounds: { xPt, yPt } }) => [xPt + e, yPt + f]);
  });
  // The note ends at the bottom margin, 180 points down.
  expect(places).toEqual([
    [20, 140],
    [0, 0],
    [20, 170],
  ]);
});

// Each level asked for the next one twice, and the whole never came to an end.
test("tables in tables are laid out beside others on the page, however deep", () => {
  const aside = '<w:tblpPr w:horzAnchor="page" w:vertAnchor="page" w:tblpX="600" w:tblpY="600"/>';
  // Two layouts of the inner table at each level would come to 2 to the 25th, over 33 million, at
  // the bottom.
  const inside = (depth: number): string => {
    if (depth === 0) return paragraph("deep");
    const beside = table(40, aside, paragraph("f"));
    return table(160, "", beside + inside(depth - 1) + paragraph("word word"));
  };
  const pages = pagesOf(`${inside(25)}<w:p/>${page.replace(/<w:h.*?>/, "")}`);
  const texts = pages.flatMap((one) => collectPageRuns(one)).map(({ text }) => text);
  // A single match shows that the innermost text is neither lost nor painted twice.
  expect(texts.filter((text) => text === "deep")).toEqual(["deep"]);
});
