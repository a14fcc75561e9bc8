import { paragraph, part, run } from "@orvane/parsers/docx/document.fixture";
import { expect, test } from "vitest";
import { blockText, inMode, pagesOf } from "../document/laid-out-pages.fixture.ts";
import { anchoredPicture, pictureFiles, pictureInText } from "../document/pictures.fixture.ts";
import { collectPageRuns } from "../paint/page-runs.ts";
import type { ParagraphNode } from "../paragraph/paragraph-node.ts";

const section = `<w:sectPr><w:pgSz w:w="6000" w:h="4000"/>
  <w:pgMar w:top="400" w:right="400" w:bottom="400" w:left="400" w:header="0" w:footer="0"/></w:sectPr>`;
const picture = anchoredPicture('<wp:wrapSquare wrapText="bothSides"/>');
const words = (count: number) => run("word ".repeat(count));
/** Words end with one that nobody sees. */
const spacePt = 6;
const isNarrowed = ({ lines }: ParagraphNode) => lines.some(({ wrapBounds }) => wrapBounds);

test.each([
  ["first", 1, 140],
  ["second", 150, 30],
])("an object is shown once, on the %s page with its line", (page, before, after) => {
  const pages = pagesOf(paragraph(words(before) + picture + words(after)) + section, pictureFiles);
  const parts = pages.flatMap(({ roots }) =>
    roots.flatMap(({ node }) => (node.kind === "paragraph" ? node : [])),
  );
  expect(parts).toHaveLength(2);
  const isHere = [page === "first", page === "second"];
  expect(parts.map(({ drawings }) => drawings.length > 0)).toEqual(isHere);
  expect(parts.map(isNarrowed)).toEqual(isHere);
});

test.each([3, 12])("text keeps clear of an object that hangs on its word %i", (count) => {
  const onWord = picture.replace('relativeFrom="column"', 'relativeFrom="character"');
  const [page] = pagesOf(paragraph(words(count) + onWord + words(60)) + section, pictureFiles);
  const [root] = page!.roots;
  const [drawing] = root?.node.kind === "paragraph" ? root.node.drawings : [];
  const { xPt, yPt } = drawing!.flowBounds;
  const covered = collectPageRuns(page!).filter(({ bounds: word }) => {
    const isBeside = word.xPt + word.widthPt <= xPt + spacePt || word.xPt >= xPt + 72;
    return !isBeside && word.yPt < yPt + 72 && word.yPt + word.heightPt > yPt;
  });
  expect(covered).toEqual([]);
});

test("an object in a table cell stands beside all of the cell's text, and the row holds it", () => {
  const cell = (content: string) =>
    `<w:tc><w:tcPr><w:tcW w:w="2400" w:type="dxa"/></w:tcPr>${content}</w:tc>`;
  const table = `<w:tbl><w:tblGrid><w:gridCol w:w="2400"/><w:gridCol w:w="2400"/></w:tblGrid>
    <w:tr>${cell(paragraph(run("a")))}${cell(paragraph(picture + run("b")) + paragraph(run("c")))}</w:tr></w:tbl>`;
  const [page] = pagesOf(table + paragraph(run("end")) + section, pictureFiles);
  const node = page?.roots[0]?.node;
  const row = node?.kind === "table" ? node.rows[0] : undefined;
  const inCell = row?.cells[1]?.blocks.flatMap(({ layout }) =>
    layout.kind === "paragraph" ? layout : [],
  );
  const [host] = inCell ?? [];
  expect(host?.drawings[0]?.flowBounds.xPt).toBe(host?.flowBounds.xPt);
  expect(inCell?.map(isNarrowed)).toEqual([true, true]);
  expect(row?.heightPt).toBeGreaterThanOrEqual(72);
});

test.each([
  [14, 92],
  [15, 20],
])(
  "in mode %i an object in a column stands %i points from the left beside another",
  (mode, xPt) => {
    const other = anchoredPicture("<wp:wrapNone/>");
    const body = paragraph(picture + words(1)) + paragraph(words(1) + other) + section;
    const nodes = pagesOf(body, { ...pictureFiles, settings: inMode(mode) })[0]?.roots.map(
      ({ node }) => node,
    );
    const second = nodes?.[1];
    expect(second?.kind === "paragraph" && second.drawings[0]?.flowBounds.xPt).toBe(xPt);
  },
);

const outline = `<wp:wrapTight wrapText="bothSides"><wp:wrapPolygon edited="0"><wp:start x="0" y="0"/>
  <wp:lineTo x="21600" y="0"/><wp:lineTo x="21600" y="21600"/><wp:lineTo x="0" y="21600"/></wp:wrapPolygon></wp:wrapTight>`;

test.each([
  [14, 150 - 10],
  [15, 150 + 36 - 10],
])("in mode %i a line is centred at %i points beside an outline it misses", (mode, xPt) => {
  const centred = paragraph(anchoredPicture(outline) + run("word"), '<w:jc w:val="center"/>');
  const [page] = pagesOf(centred + section, { ...pictureFiles, settings: inMode(mode) });
  const node = page?.roots[0]?.node;
  const line = node?.kind === "paragraph" ? node.lines[0] : undefined;
  expect(line?.placements.at(-1)?.bounds.xPt).toBe(xPt);
});

test.each([
  ["a picture stays beside", pictureInText(0.5), 20],
  ["text goes below", run("word"), 20 + 5 + 72],
])(
  "%s a lower object that hangs on its line and leaves no text at its sides",
  (_name, content, yPt) => {
    const beside = anchoredPicture("<wp:wrapTopAndBottom/>")
      .replace(/(relativeFrom="column"><wp:posOffset>)0/, `$1${60 * 12700}`)
      .replace(/(relativeFrom="paragraph"><wp:posOffset>)0/, `$1${5 * 12700}`);
    const body = paragraph(beside + content) + paragraph(words(1)) + section;
    const [page] = pagesOf(body, { ...pictureFiles, settings: inMode(14) });
    const [first, next] = page!.roots.map(({ node }) =>
      node.kind === "paragraph" ? node : undefined,
    );
    expect(first?.lines[0]?.bounds.yPt).toBeCloseTo(yPt);
    expect(next?.lines[0]?.bounds.yPt).toBeGreaterThanOrEqual(20 + 5 + 72);
  },
);

test.each([
  ["hangs over the bottom margin in documents of 2010", 14, 10, 0, [0, 192]],
  ["takes its line along to the next page", 15, 10, 0, [1, 92]],
  ["rises when its line stays above it", 15, 3, 60, [0, 180]],
  ["has no better place on an empty page", 15, 0, 100, [0, 180]],
])("a low object %s", (_name, mode, linesAbove, offsetPt, [pageIndex, endPt]) => {
  const low = picture.replace(
    /(relativeFrom="paragraph"><wp:posOffset>)0/,
    `$1${offsetPt * 12700}`,
  );
  const body = paragraph(run("a")).repeat(linesAbove) + paragraph(low + words(9)) + section;
  const pages = pagesOf(body, { ...pictureFiles, settings: inMode(mode) });
  const places = pages.flatMap(({ roots }, at) =>
    roots.flatMap(({ node }) =>
      node.kind === "paragraph" ? node.drawings.map((one) => [at, one.flowBounds.yPt + 72]) : [],
    ),
  );
  expect(places).toEqual([[pageIndex, endPt]]);
});

const stands = (xPt: number, yPt: number) =>
  picture
    .replace("<wp:posOffset>0", `<wp:posOffset>${xPt * 12700}`)
    .replace(/(relativeFrom="paragraph"><wp:posOffset>)0/, `$1${yPt * 12700}`);
const upper = paragraph(stands(0, 40) + run("a"));
test.each([
  ["its line leaves the page", 4, upper + paragraph(stands(0, 110) + run("a")), [0, 1]],
  [
    "its line leaves that of the other",
    0,
    paragraph(stands(0, 40) + words(50) + stands(0, 115) + words(60)),
    [0, 1],
  ],
  ["it rises beside it", 4, upper + paragraph(stands(80, 110) + run("a")), [0, 0]],
  ["both leave the page", 4, paragraph(stands(0, 0) + stands(0, 72)), [1, 1]],
  ["it rises by a hair", 2, paragraph(stands(0, 0) + stands(0, 72)), [0, 0]],
  ["it rises if no page holds both", 4, paragraph(stands(0, 0) + stands(0, 100)), [0, 0]],
])("where a low object would cover another one, %s", (_name, linesAbove, pictures, pages) => {
  const body = paragraph(run("a")).repeat(linesAbove) + pictures + section;
  const laidOut = pagesOf(body, { ...pictureFiles, settings: inMode(15) });
  const places = laidOut.flatMap(({ roots }, at) =>
    roots.flatMap(({ node }) => (node.kind === "paragraph" ? node.drawings.map(() => at) : [])),
  );
  expect(places).toEqual(pages);
});

test("a low object rises above a footer that reaches into the text", () => {
  const low = picture.replace(/(relativeFrom="paragraph"><wp:posOffset>)0/, `$1${60 * 12700}`);
  const footer = section.replace(
    "<w:pgSz",
    '<w:footerReference w:type="default" r:id="f"/><w:pgSz',
  );
  const [page] = pagesOf(paragraph(run("a")).repeat(3) + paragraph(low + words(9)) + footer, {
    links: ["f footer footer.xml"],
    files: { ...pictureFiles.files, "word/footer.xml": part("w:ftr", paragraph("").repeat(4)) },
    settings: inMode(15),
  });
  const places = page!.roots.flatMap(({ node }) =>
    node.kind === "paragraph" ? node.drawings.map((one) => one.flowBounds.yPt + 72) : [],
  );
  expect(places).toEqual([160]);
});

test.each([
  [14, 5],
  [15, 7],
])(
  "in mode %i %i lines of a grid stand on a page whose last one is beside an object",
  (mode, count) => {
    const heading = `<w:p><w:pPr><w:keepNext/></w:pPr>${run("a")}</w:p>`;
    const line = paragraph(run("a"));
    const body = line.repeat(3) + paragraph(picture + run("a")) + line + heading + line.repeat(2);
    const onGrid = section.replace(
      "</w:sectPr>",
      '<w:docGrid w:type="lines" w:linePitch="460"/></w:sectPr>',
    );
    const [page] = pagesOf(body + onGrid, { ...pictureFiles, settings: inMode(mode) });
    expect(page?.roots).toHaveLength(count);
  },
);

test.each([
  ["text", run("a")],
  ["an empty paragraph", ""],
])("the grid's share below %s may hang over the foot of its page", (_name, content) => {
  const onGrid = section.replace(
    "</w:sectPr>",
    '<w:docGrid w:type="lines" w:linePitch="460"/></w:sectPr>',
  );
  const pages = pagesOf(
    paragraph(run("a")).repeat(6) + paragraph(content) + paragraph(run("a")) + onGrid,
  );
  expect(pages.map(({ roots }) => roots.length)).toEqual([7, 1]);
});

test("a heading follows text that leaves the page with its object", () => {
  const heading = `<w:p><w:pPr><w:keepNext/></w:pPr>${run("heading")}</w:p>`;
  const body = paragraph(run("a")).repeat(10) + heading + paragraph(picture + words(9)) + section;
  const pages = pagesOf(body, { ...pictureFiles, settings: inMode(15) });
  expect(pages.map(({ roots }) => roots.length)).toEqual([10, 2]);
});

test.each([
  ["above", "paragraph"],
  ["on an earlier line", "line"],
])("an object stands beside its line that another one %s has pushed down", (_name, frame) => {
  const onFrame = (own: string, object: string) =>
    object.replace('relativeFrom="paragraph"', `relativeFrom="${own}"`);
  const first = onFrame(frame, anchoredPicture("<wp:wrapTopAndBottom/>"));
  const body = paragraph(words(3) + first + words(20) + onFrame("line", picture) + words(3));
  const [page] = pagesOf(body + section, pictureFiles);
  const node = page?.roots[0]?.node;
  const [host, , lower] = node?.kind === "paragraph" ? [node, ...node.drawings] : [];
  const line = host?.lines.find(({ placements }) =>
    placements.some(
      (item) =>
        item.kind === "anchor-host" && item.anchorOccurrenceId === lower?.anchorLayer?.occurrenceId,
    ),
  );
  expect(line?.bounds.yPt).toBeGreaterThan(72);
  expect(lower?.flowBounds.yPt).toBeCloseTo(line?.bounds.yPt ?? 0);
});

test.each([
  ["goes along with text that a floating table pushes down", 40, 30 + 40],
  ["stays where a table ends above the text", 10, 30],
])("an object %s", (_name, heightPt, yPt) => {
  const table = `<w:tbl><w:tblPr><w:tblpPr w:vertAnchor="text"/></w:tblPr>
    <w:tr><w:trPr><w:trHeight w:val="${20 * heightPt}" w:hRule="exact"/></w:trPr>
    <w:tc><w:tcPr><w:tcW w:w="5200" w:type="dxa"/></w:tcPr><w:p/></w:tc></w:tr></w:tbl>`;
  const spaced = '<w:spacing w:before="300"/>';
  const host = paragraph(anchoredPicture("<wp:wrapNone/>") + run("word"), spaced);
  const [page] = pagesOf(paragraph(run("a")) + table + host + section, pictureFiles);
  const places = page!.roots.flatMap(({ node }) =>
    node.kind === "paragraph" ? node.drawings.map((one) => one.flowBounds.yPt) : [],
  );
  expect(places).toEqual([yPt]);
});

test("text that an outline sends down to its own line keeps clear of it there", () => {
  const atRight = anchoredPicture(outline).replace(
    /(relativeFrom="column"><wp:posOffset>)0/,
    `$1${188 * 12700}`,
  );
  const body = paragraph(words(15) + atRight + words(1)) + section;
  const [page] = pagesOf(body, { ...pictureFiles, settings: inMode(14) });
  const ends = collectPageRuns(page!).map(({ bounds }) => bounds.xPt + bounds.widthPt);
  expect(Math.max(...ends)).toBeLessThanOrEqual(20 + 188 + spacePt);
});

test("a word stays whole around the picture that hangs on it", () => {
  const hanging = anchoredPicture("<wp:wrapNone/>");
  const body = paragraph(run(`${"x".repeat(45)} ab`) + hanging + run("cdefgh end")) + section;
  const [page] = pagesOf(body, pictureFiles);
  expect(page?.roots.map(({ node }) => blockText(node))).toEqual([
    `${"x".repeat(45)} _abcdefgh end`,
  ]);
});
