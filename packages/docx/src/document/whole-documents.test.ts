// Long runs by hand: DOCUMENTS=10000 npx vitest run --project node whole-documents

import { type DocumentParts, part, readDocument } from "@orvane/parsers/docx/document.fixture";
import { expect, test } from "vitest";
import { faultsOf } from "./check-pages.fixture.ts";
import { blockText, inMode, layoutPages, openDocument, pagesOf } from "./laid-out-pages.fixture.ts";
import { anchoredPicture, pictureFiles } from "./pictures.fixture.ts";
import { randomDocument } from "./random-document.fixture.ts";

/**
 * `a` and 3 give `a0;`, `a1;` and `a2;`. The semicolon keeps `a1` from being found in `a10;`.
 */
const named = (name: string, count: number) =>
  Array.from({ length: count }, (_, at) => `${name}${at};`);
const mention = (id: number) => `<w:r><w:footnoteReference w:id="${id}"/></w:r>`;
/**
 * One run holds all the words; `more` comes behind it in the same paragraph, which is where notes
 * are mentioned and pictures hang.
 */
const text = (name: string, count: number, more = "", properties = "") =>
  `<w:p><w:pPr>${properties}</w:pPr><w:r><w:t>${named(name, count).join(" ")}</w:t></w:r>${more}</w:p>`;
const cell = (content: string, properties = "") =>
  `<w:tc><w:tcPr>${properties}</w:tcPr>${content}</w:tc>`;
const row = (cells: string, properties = "") =>
  `<w:tr><w:trPr>${properties}</w:trPr>${cells}</w:tr>`;
/**
 * Each column is 2000 wide; a case replaces that number to get a wider table.
 */
const table = (rows: string, columns = 1) =>
  `<w:tbl><w:tblGrid>${'<w:gridCol w:w="2000"/>'.repeat(columns)}</w:tblGrid>${rows}</w:tbl>`;
/**
 * Only the first grid is replaced, that of the table itself: tables within its rows come later in
 * the text and do not float by this.
 */
const floating = (rows: string, place = 'w:vertAnchor="text"') =>
  table(rows).replace("<w:tblGrid>", `<w:tblPr><w:tblpPr ${place}/></w:tblPr><w:tblGrid>`);
/**
 * With offsets of 0 from the page both ways, it stands in the upper left corner whatever paragraph
 * it hangs in.
 */
const cornerPicture = anchoredPicture('<wp:wrapSquare wrapText="bothSides"/>', "page");
/**
 * Ten inches each way, while the page of `section` is about 4.2 by 3.1.
 */
const wholePage = cornerPicture.replaceAll("914400", "9144000");
/**
 * Just as large, but placed from the line it hangs in, which lets words of its own paragraph come
 * above it.
 */
const tallPicture = anchoredPicture("<wp:wrapTopAndBottom/>")
  .replaceAll("914400", "9144000")
  .replace('"paragraph"', '"line"');
const lastWord = "<w:r><w:t>last;</w:t></w:r>";
/**
 * In twentieths of a point: 1500 points, on pages 220 points high.
 */
const far = '<w:spacing w:before="30000"/>';
const frame = '<w:framePr w:w="900" w:wrap="around" w:vAnchor="text" w:hAnchor="text" w:y="1"/>';
const spaced = '<w:spacing w:before="200" w:after="120"/>';
const note = (id: number, content: string) => `<w:footnote w:id="${id}">${content}</w:footnote>`;
/** A page has room for 18 lines. */
const section = (columns: string, type = "nextPage") =>
  `<w:sectPr><w:type w:val="${type}"/><w:pgSz w:w="6000" w:h="4400"/><w:pgMar w:top="400" w:right="400" w:bottom="400" w:left="400"/><w:cols ${columns}</w:sectPr>`;
/**
 * Ends the tag that `section` leaves open, as every value for its columns has to.
 */
const one = 'w:num="1"/>';
/**
 * 1500, 200 and 3500 fill the 5200 between the margins.
 */
const uneven =
  'w:num="2" w:equalWidth="0"><w:col w:w="1500" w:space="200"/><w:col w:w="3500"/></w:cols>';
/**
 * Ends a section: what comes before has these columns, what follows has those of the next one.
 */
const ending = (columns: string) => `<w:p><w:pPr>${section(columns)}</w:pPr></w:p>`;

// Each case gives a body, its parts and the words that have to be found, those of notes included.
// In the case with a header and a footer only the words of the body are listed.
test.each<[string, string, DocumentParts, readonly string[]]>([
  [
    "a cell that goes on in a wider column",
    table(row(cell(text("a", 300)))) + text("z", 1) + section(uneven),
    {},
    [...named("a", 300), ...named("z", 1)],
  ],
  [
    "a note that goes on on a page with other columns",
    `${text("a", 9, mention(2))}${ending('w:num="3" w:space="200"/>')}${text("z", 9)}${section(one, "continuous")}`,
    { footnotes: note(2, text("n", 500)) },
    [...named("a", 9), ...named("n", 500), ...named("z", 9)],
  ],
  [
    "a row whose notes are longer than a page",
    table(row(cell(text("a", 2, mention(2) + mention(3))))) + text("z", 1) + section(one),
    { footnotes: note(2, text("m", 300)) + note(3, text("n", 300)) },
    [...named("a", 2), ...named("m", 300), ...named("n", 300), ...named("z", 1)],
  ],
  [
    "a note with a table that is longer than a page",
    text("a", 9, mention(2)) + section(one),
    { footnotes: note(2, table(row(cell(text("n", 30))) + row(cell(text("m", 400))))) },
    [...named("a", 9), ...named("n", 30), ...named("m", 400)],
  ],
  [
    "a row that no page can hold, in a cell merged over two rows",
    table(
      row(
        cell(
          `${table(row(cell(text("a", 400)), "<w:cantSplit/>"))}<w:p/>`,
          '<w:vMerge w:val="restart"/>',
        ) + cell(text("b", 1)),
      ) + row(cell("<w:p/>", "<w:vMerge/>") + cell(text("c", 1))),
      2,
    ) +
      text("z", 1) +
      section(one),
    {},
    [...named("a", 400), ...named("b", 1), ...named("c", 1), ...named("z", 1)],
  ],
  [
    "a row that no page can hold, at the head of endnotes below columns",
    `${text("a", 2, '<w:r><w:endnoteReference w:id="2"/></w:r>')}${section(uneven)}`,
    {
      settings: inMode(15),
      endnotes: `<w:endnote w:id="2">${table(row(cell(text("n", 900)), "<w:cantSplit/>"))}${text("m", 1)}</w:endnote>`,
    },
    [...named("a", 2), ...named("n", 900), ...named("m", 1)],
  ],
  [
    "a frame of two paragraphs at the head of a page",
    '<w:p><w:r><w:br w:type="page"/></w:r></w:p>' +
      text("a", 1, "", `${frame}${spaced}`) +
      text("b", 1, "", frame) +
      text("z", 90) +
      section(one),
    {},
    [...named("a", 1), ...named("b", 1), ...named("z", 90)],
  ],
  [
    "a picture at the page's corner, in a paragraph whose notes fill the first column",
    text("a", 9, cornerPicture).replace(
      "a1;",
      `a1;</w:t></w:r>${mention(2)}${mention(3)}<w:r><w:t>`,
    ) + section('w:num="3" w:space="200"/>'),
    { ...pictureFiles, footnotes: note(2, text("m", 90)) + note(3, text("n", 1)) },
    [...named("a", 9), ...named("m", 90), ...named("n", 1)],
  ],
  [
    "a picture that takes the whole page, in a paragraph with text",
    text("a", 90, wholePage) + text("z", 9) + section(one),
    pictureFiles,
    [...named("a", 90), ...named("z", 9)],
  ],
  [
    "a picture that takes the whole page, below the first lines of its paragraph",
    text("a", 90, tallPicture) + text("z", 9) + section(one),
    pictureFiles,
    [...named("a", 90), ...named("z", 9)],
  ],
  [
    "a picture in a cell that is longer than the page",
    table(row(cell(text("a", 90, tallPicture)) + cell(text("b", 90))), 2) + section(one),
    pictureFiles,
    [...named("a", 90), ...named("b", 90)],
  ],
  [
    "a picture that is higher than its page, behind other text of its cell",
    table(row(cell(text("a", 9, tallPicture + lastWord) + text("b", 9)))) + section(one),
    pictureFiles,
    [...named("a", 9), "last;", ...named("b", 9)],
  ],
  [
    "the notes of a frame, and those that its page has no room for",
    text("a", 2, mention(2) + mention(3), frame) + text("z", 9) + section(one),
    { footnotes: note(2, text("m", 200)) + note(3, text("n", 9)) },
    [...named("a", 2), ...named("m", 200), ...named("n", 9), ...named("z", 9)],
  ],
  [
    "a frame that no page can hold, also in a note",
    text("a", 200, "", frame) + text("z", 9, mention(2)) + section(one),
    { footnotes: note(2, text("n", 200, "", frame) + text("m", 1)) },
    [...named("a", 200), ...named("z", 9), ...named("n", 200), ...named("m", 1)],
  ],
  [
    "a frame where a floating table stands",
    floating(row(cell(text("a", 9)))) + text("b", 1, "", frame) + text("z", 9) + section(one),
    {},
    [...named("a", 9), ...named("b", 1), ...named("z", 9)],
  ],
  [
    "a frame with too little room beside a floating table",
    floating(row(cell(text("a", 160)))).replace('"2000"', '"5200"') +
      text("b", 12, "", frame) +
      text("z", 9) +
      section(one),
    {},
    [...named("a", 160), ...named("b", 12), ...named("z", 9)],
  ],
  [
    "text below columns of which the last one ends with a space",
    text("a", 2, '<w:r><w:br w:type="column"/></w:r>', `${spaced}<w:contextualSpacing/>`) +
      ending('w:num="4" w:space="200"/>') +
      text("z", 9) +
      section(one, "continuous"),
    {},
    [...named("a", 2), ...named("z", 9)],
  ],
  [
    "a note below one that ends with a frame",
    text("a", 9, mention(2) + mention(3)) + section(one),
    { footnotes: note(2, text("m", 9, "", frame)) + note(3, text("n", 9)) },
    [...named("a", 9), ...named("m", 9), ...named("n", 9)],
  ],
  [
    "a frame behind a floating table in a note",
    text("a", 9, mention(2)) + section(one),
    { footnotes: note(2, `${floating(row(cell(text("m", 9))))}${text("n", 1, "", frame)}<w:p/>`) },
    [...named("a", 9), ...named("m", 9), ...named("n", 1)],
  ],
  [
    "two paragraphs with the same frame, and a page break between them",
    text("a", 1, "", `${frame}${spaced}`) +
      text("b", 1, "", `<w:pageBreakBefore/>${frame}`) +
      text("z", 90) +
      section(one),
    {},
    [...named("a", 1), ...named("b", 1), ...named("z", 90)],
  ],
  [
    "a note on a page whose floating table hangs into the margin",
    floating(row(cell(text("a", 140))), 'w:vertAnchor="page" w:tblpY="1400"') +
      text("z", 2, mention(2)) +
      section(one),
    { footnotes: note(2, text("n", 9)) },
    [...named("a", 140), ...named("z", 2), ...named("n", 9)],
  ],
  [
    "a cell beside one with a floating table",
    table(row(cell(`${floating(row(cell(text("a", 30))))}<w:p/>`) + cell(text("b", 30))), 2) +
      section(one),
    {},
    [...named("a", 30), ...named("b", 30)],
  ],
  [
    "text below more space than a page has, also in a cell",
    text("a", 9, "", far) + table(row(cell(text("b", 9, "", far)))) + text("z", 1) + section(one),
    {},
    [...named("a", 9), ...named("b", 9), ...named("z", 1)],
  ],
  [
    "floating tables that are placed below the page, also in a cell",
    floating(row(cell(text("a", 9))), 'w:vertAnchor="page" w:tblpY="30000"') +
      table(
        row(
          cell(`${floating(row(cell(text("b", 9))), 'w:vertAnchor="text" w:tblpY="30000"')}<w:p/>`),
        ),
      ) +
      text("z", 1) +
      section(one),
    {},
    [...named("a", 9), ...named("b", 9), ...named("z", 1)],
  ],
  [
    "a floating table in a cell that no page can hold",
    table(row(cell(`${floating(row(cell(text("a", 400))))}<w:p/>`))) + text("z", 1) + section(one),
    {},
    [...named("a", 400), ...named("z", 1)],
  ],
  [
    "text below a header and above a footer that are higher than the page together",
    text("a", 60) +
      section(one).replace(
        ">",
        '><w:headerReference w:type="default" r:id="h"/><w:footerReference w:type="default" r:id="f"/>',
      ),
    {
      links: ["h header header1.xml", "f footer footer1.xml"],
      files: {
        "word/header1.xml": part("w:hdr", text("h", 200)),
        "word/footer1.xml": part("w:ftr", text("f", 200)),
      },
    },
    named("a", 60),
  ],
])("%s is shown whole and once", (_name, body, parts, words) => {
  const pages = layoutPages(openDocument(readDocument(body, parts)));
  expect(faultsOf(pages, words)).toEqual([]);
  // Words can be right while layout adds page after page for something that does not fit; the
  // limit catches that.
  expect(pages.length).toBeLessThan(30);
});

test("a note that goes on says so, in the words of its document", () => {
  // A paragraph whose mark is hidden ends the notice, and must not show up in its text.
  const hidden = "<w:p><w:pPr><w:rPr><w:vanish/></w:rPr></w:pPr></w:p>";
  const notice = `<w:footnote w:type="continuationNotice" w:id="1">${text("more", 1)}${hidden}</w:footnote>`;
  // The settings name the notice by the id it has among the notes, 1; the note that goes on has 2.
  const document = readDocument(text("a", 9, mention(2)) + section(one), {
    settings: '<w:footnotePr><w:footnote w:id="1"/></w:footnotePr>',
    footnotes: notice + note(2, text("n", 400)),
  });
  const pages = layoutPages(openDocument(document));
  // The text of the last root of each page, where the notice has to come.
  const ends = pages.map(({ roots }) => blockText(roots.at(-1)!.node));
  // For four pages this is true, true, true and false: the note ends on the last one, which has no
  // notice.
  expect(ends.map((end) => end === "more0;")).toEqual([...pages.slice(1).map(() => true), false]);
});

test("references tell the page on which their place came to stand", () => {
  const field = (instruction: string) =>
    `<w:fldSimple w:instr="${instruction}"><w:r><w:t>0</w:t></w:r></w:fldSimple>`;
  // Three fields with slashes between them, so one comparison checks all three; each holds 0 until
  // layout fills it in.
  const contents = `<w:p>${["PAGEREF here", "SECTIONPAGES", "NUMPAGES"].map(field).join("<w:r><w:t>/</w:t></w:r>")}</w:p>`;
  const place = '<w:p><w:bookmarkStart w:id="1" w:name="here"/><w:r><w:t>here</w:t></w:r></w:p>';
  const pages = pagesOf(
    `${contents}${text("a", 200)}${ending(one)}${text("b", 200)}${place}${section(one)}`,
  );
  // The contents do not match, as the whole text of a root has to be `here`.
  const at = pages.findIndex(({ roots }) => roots.some(({ node }) => blockText(node) === "here"));
  // Pages of one section share this id, so their number is what SECTIONPAGES has to show.
  const first = pages.filter(
    ({ sectionOccurrenceId }) => sectionOccurrenceId === pages[0]!.sectionOccurrenceId,
  );
  // More than one page, or else a count that never moved past 1 would pass.
  expect(first.length).toBeGreaterThan(1);
  // Pages count from 1: a place at index 4, a first section of two pages and five in all give
  // `5/2/5`.
  expect(blockText(pages[0]!.roots[0]!.node)).toBe(`${at + 1}/${first.length}/${pages.length}`);
});

// The same paragraphs come once as plain text and once with a table row for each.
test.each<[string, (paragraphs: readonly string[]) => string]>([
  ["text", (paragraphs) => paragraphs.join("")],
  [
    "rows of a table",
    (paragraphs) => {
      const rows = paragraphs.map((paragraph) => `<w:tr><w:tc>${paragraph}</w:tc></w:tr>`);
      return `<w:tbl><w:tblGrid><w:gridCol w:w="900"/></w:tblGrid>${rows.join("")}</w:tbl><w:p/>`;
    },
  ],
])(
  "a long page number that pushes its place in %s to a page with a shorter one settles",
  (_name, bodyOf) => {
    // `iii` is longer than `iv`. With `iii` the forty references can take a line more and push the
    // place on to page iv; `iv` then takes less and may let it back to page iii. Layout has to
    // come to rest with a number that is true.
    const reference = `<w:fldSimple w:instr="PAGEREF here"><w:r><w:t>i</w:t></w:r></w:fldSimple>`;
    const space = '<w:r><w:t xml:space="preserve"> </w:t></w:r>';
    const place = '<w:p><w:bookmarkStart w:id="1" w:name="here"/><w:r><w:t>here</w:t></w:r></w:p>';
    // The first closing bracket is that of the section's own tag, so the number format becomes its
    // first child.
    const roman = section(one).replace(">", '><w:pgNumType w:fmt="lowerRoman"/>');
    // From 36 to 53 paragraphs stand before the place. As a page holds 18 lines, these 18 lengths
    // move it past the end of a page one line at a time.
    const shown = Array.from({ length: 18 }, (_, lines) => {
      const rest = Array.from({ length: lines + 36 }, () => "<w:p><w:r><w:t>a</w:t></w:r></w:p>");
      const body = bodyOf([...rest, place]);
      const pages = pagesOf(`<w:p>${(reference + space).repeat(40)}</w:p>${body}${roman}`);
      const at = pages.findIndex(({ roots }) =>
        roots.some(({ node }) => blockText(node).includes("here")),
      );
      // The forty references name one place; the first is enough.
      const [number] = blockText(pages[0]!.roots[0]!.node).split(" ");
      // The number shown, beside that of the page on which the place stands. No place at all would
      // give `undefined` and fail.
      return `${number} ${["i", "ii", "iii", "iv", "v"][at]}`;
    });
    // A set, as the 18 results repeat. Both have to occur, which shows that the lengths did cross
    // from page iii to page iv.
    expect(new Set(shown)).toEqual(new Set(["iii iii", "iv iv"]));
  },
);

test("a word that goes on over pages keeps its letters behind a page number that grows", () => {
  const field = `<w:fldSimple w:instr="PAGE \\* roman"><w:r><w:t>i</w:t></w:r></w:fldSimple>`;
  // 3900 letters without a space, so there is no gap between words at which a line could end.
  const word = "abcdefghijklmnopqrstuvwxyz".repeat(150);
  const pages = pagesOf(`<w:p>${field}<w:r><w:t>${word}</w:t></w:r></w:p>${section(one)}`);
  // Past page 2 the number grows from `i` to `iii`, and with it the room it would take.
  expect(pages.length).toBeGreaterThan(2);
  const shown = pages.flatMap(({ roots }) => roots.map(({ node }) => blockText(node)));
  // The number stands once, as on its first page, and no letter is lost or repeated where a page
  // ends. Underscores do not count.
  expect(shown.join("").replaceAll("_", "")).toBe(`i${word}`);
});

test("footnotes that begin anew on each page are numbered as they stand there", () => {
  // Ids 2 to 31, one note for each paragraph.
  const ids = Array.from({ length: 30 }, (_, at) => at + 2);
  // The mark comes right behind the sixth word, as in `p2.5;1`.
  const body = ids.map((id) => text(`p${id}.`, 6, mention(id))).join("");
  const settings = '<w:footnotePr><w:numRestart w:val="eachPage"/></w:footnotePr>';
  const footnotes = ids.map((id) => note(id, text(`n${id}.`, 1))).join("");
  const pages = layoutPages(
    openDocument(readDocument(body + section(one), { settings, footnotes })),
  );
  // The count has to start anew at least twice.
  expect(pages.length).toBeGreaterThan(2);
  for (const { roots } of pages) {
    const texts = roots.flatMap(({ layer, node }) => (layer === "body" ? blockText(node) : []));
    // Takes digits right behind a semicolon, and none that lead up to a dot. The `\d*` keeps a
    // longer number before a dot from matching by its first digits.
    const marks = texts.join("").match(/(?<=;)\d+(?!\d*\.)/g);
    // The marks of each page have to be 1, 2, 3 and so on. A page without any gives null against
    // undefined, and fails.
    expect(marks).toEqual(marks?.map((_, at) => `${at + 1}`));
  }
});

const count = Number(process.env.DOCUMENTS ?? 6);
/**
 * Endnotes under a float of later text, and under one that reaches the foot of its page; a
 * note's table that ends in some cells only; a frame above a table that no page can hold; a line
 * above a table that takes its whole page; a table that one of later text leaves no room;
 * a floating table beside a note that fills its page.
 */
const found = [4473, 4652, 5068, 4977, 42290, 53877, 60310];

// Seeds run from 0 up to the count, and the listed ones come along whatever it is. They stand for
// the same documents only while `randomDocument` makes its draws in the same order.
test.each([...Array(count).keys(), ...found])(
  "document %i, made at random, is shown whole",
  (seed) => {
    const { body, parts, words } = randomDocument(seed);
    const pages = layoutPages(openDocument(readDocument(body, parts)));
    expect(faultsOf(pages, words)).toEqual([]);
  },
);
