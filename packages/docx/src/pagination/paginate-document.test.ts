/*
 * Lays out small documents made of counted lines and compares the pages with what is expected, one
 * string for each page. Every case goes through the same test, so a new rule of pagination needs
 * only another entry in the table. The cases cover breaks, lines that stay together, spaces
 * between paragraphs, columns, sections, footnotes and endnotes. Heights are chosen so that
 * results can be checked by counting: a page takes ten lines, and a space of 12 points costs as
 * much as one line.
 */
import { expect, test } from "vitest";
import type { SequenceEntry } from "../prepare/body-layout-input.ts";
import { deriveCompatSwitches } from "../text/runs/compat-switches.ts";
import {
  begin,
  endnote,
  type LineDocument,
  lines,
  pagesOf,
  section,
} from "./line-session.fixture.ts";

/**
 * A break stands in the sequence as an entry of its own, between paragraphs. With nothing before
 * it, it still ends a page, so a leading break gives an empty first page. Two in a row between "a"
 * and "b" give "a1", "" and "b1". Several cases share this object, so a change here reaches all of
 * them.
 */
const pageBreak: SequenceEntry = {
  kind: "authored-break",
  break: "page",
  source: { story: "body", storyInstance: "", path: [] },
};

/**
 * Ends the column, not the page. In its case "a" fills one line of the first column, and "b"
 * starts at the top of the second with nine. The columns can't be levened out across the break, so
 * the next section has only one line left below them: 9 + 1 = 10.
 */
const columnBreak: SequenceEntry = { ...pageBreak, break: "column" };
/**
 * Marks a break that comes from the same paragraph as the entry before it, which changes what
 * happens to the space above the next paragraph. After a single break the 12 points are dropped
 * and "a10" fills the page. After this one they stay and cost a line, so ten lines of "b" become
 * "b9" and "b1".
 */
const furtherBreak: SequenceEntry = { ...pageBreak, sameSourceParagraphAsPrevious: true };

/**
 * Each case holds a name, a document and its pages. "a8 b2" means eight lines of "a", then two of
 * "b"; a name that comes twice on a page is split over columns, and "" is an empty page. Notes
 * stand in parentheses, with the lines that have room there. The keys of "notes" count lines from
 * 0, and a note without an entry in "noteLines" has one line. Notes also cost one line beyond
 * their own: twelve lines of "a" with a note of three give "a6 (n3)", as 6 + 3 + 1 = 10.
 */
const cases: [string, LineDocument, string[]][] = [
  [
    "text goes on where the page ends",
    { sequence: [lines("a", 8), lines("b", 14)] },
    ["a8 b2", "b10", "b2"],
  ],
  [
    "no line of a paragraph stands alone",
    {
      sequence: [
        lines("a", 9),
        lines("b", 4, { widowControl: true }),
        lines("c", 6),
        lines("d", 3, { widowControl: true }),
      ],
    },
    ["a9", "b4 c6", "d3"],
  ],
  [
    "a last line takes another one along",
    { sequence: [lines("a", 7), lines("b", 4, { widowControl: true })] },
    ["a7 b2", "b2"],
  ],
  [
    "lines that are kept together move, unless no page could hold them",
    {
      sequence: [
        lines("a", 6),
        lines("b", 5, { keepLines: true }),
        lines("c", 12, { keepLines: true }),
      ],
    },
    ["a6", "b5 c5", "c7"],
  ],
  [
    "a heading follows the text behind it",
    {
      sequence: [
        lines("a", 8),
        lines("h", 1, { keepNext: true }),
        lines("b", 3, { widowControl: true }),
      ],
    },
    ["a8", "h1 b3"],
  ],
  [
    "spaces between paragraphs overlap, and none opens a page that goes on",
    {
      sequence: [
        lines("a", 3, { spaceAfterPt: 12 }),
        lines("b", 3, { spaceBeforePt: 12, spaceAfterPt: 12 }),
        lines("c", 12, { spaceBeforePt: 6 }),
      ],
    },
    ["a3 b3 c2", "c10"],
  ],
  [
    "a page break takes the space above the next paragraph away, a second one in its paragraph doesn't",
    {
      sequence: [
        pageBreak,
        lines("a", 10, { spaceBeforePt: 12 }),
        pageBreak,
        furtherBreak,
        lines("b", 10, { spaceBeforePt: 12 }),
      ],
    },
    ["", "a10", "", "b9", "b1"],
  ],
  [
    "the first paragraph of a section keeps the space above it, whether it begins a page or not",
    {
      compat: deriveCompatSwitches({ compatibilityMode: 15 }),
      sequence: [
        lines("a", 1),
        begin(section("two")),
        lines("b", 10, { spaceBeforePt: 12, pageBreakBefore: true }),
      ],
    },
    ["a1", "b9", "b1"],
  ],
  [
    "the space between the lines hangs over the foot of a page",
    { sequence: [lines("a", 5), lines("b", 6, { spaceBeforePt: 6, overhangPt: 6 })] },
    ["a5 b5", "b1"],
  ],
  [
    "nothing hangs over footnotes",
    {
      sequence: [
        lines("a", 5, { notes: { 0: "n" } }),
        lines("b", 3, { spaceBeforePt: 8, overhangPt: 6 }),
      ],
    },
    ["a5 b2 (n1)", "b1"],
  ],
  [
    "breaks leave pages empty, if need be",
    { sequence: [lines("a", 1), pageBreak, pageBreak, lines("b", 1)] },
    ["a1", "", "b1"],
  ],
  [
    "columns before a new section end at one height",
    {
      initialSection: section("two", { columns: 2 }),
      sequence: [
        lines("a", 5),
        lines("b", 3),
        begin(section("one", { startType: "continuous" })),
        lines("c", 8),
      ],
    },
    ["a4 a1 b3 c6", "c2"],
  ],
  [
    "columns keep the space below their last paragraph from the next section",
    {
      initialSection: section("two", { columns: 2 }),
      sequence: [
        lines("a", 4, { spaceAfterPt: 12 }),
        lines("b", 4, { spaceAfterPt: 12 }),
        begin(section("one", { startType: "continuous" })),
        lines("c", 8),
      ],
    },
    ["a4 b4 c5", "c3"],
  ],
  [
    "columns that can't end at one height lose nothing behind them",
    {
      initialSection: section("two", { columns: 2 }),
      sequence: [
        lines("a", 1),
        columnBreak,
        lines("b", 9),
        begin(section("one", { startType: "continuous" })),
        lines("c", 3),
      ],
    },
    ["a1 b9 c1", "c2"],
  ],
  [
    "a section on an odd page leaves an empty one before it",
    { sequence: [lines("a", 1), begin(section("odd", { startType: "oddPage" })), lines("b", 1)] },
    ["a1", "", "b1"],
  ],
  [
    "a footnote stands below its line, and takes room from the text",
    { sequence: [lines("a", 12, { notes: { 1: "n" } })], noteLines: { n: 3 } },
    ["a6 (n3)", "a6"],
  ],
  [
    "a line whose note has no room moves with it",
    { sequence: [lines("a", 9), lines("b", 2, { notes: { 0: "n" } })], noteLines: { n: 2 } },
    ["a9", "b2 (n2)"],
  ],
  [
    "a long footnote goes on first on the next page",
    { sequence: [lines("a", 4, { notes: { 3: "n" } }), lines("b", 9)], noteLines: { n: 7 } },
    ["a4 (n5)", "b7 (n2)", "b2"],
  ],
  [
    "notes of one paragraph don't hide those of the next",
    {
      sequence: [
        lines("a", 2, { notes: { 0: "n", 1: "o" } }),
        lines("b", 2, { notes: { 1: "p" } }),
      ],
    },
    ["a2 b2 (n1) (o1) (p1)"],
  ],
  [
    "a note longer than a page keeps the text off it",
    { sequence: [lines("a", 3, { notes: { 0: "n" } })], noteLines: { n: 20 } },
    ["a1 (n8)", "(n9)", "a2 (n3)"],
  ],
  [
    "notes below all columns take room from each of them",
    {
      compat: deriveCompatSwitches({ compatibilityMode: 15 }),
      initialSection: section("two", { columns: 2 }),
      sequence: [lines("a", 18, { notes: { 12: "n" } })],
      noteLines: { n: 4 },
    },
    ["a7 a7 (n2) (n2)", "a4"],
  ],
  [
    "columns become shorter until the notes of the last one have room, too",
    {
      compat: deriveCompatSwitches({ compatibilityMode: 15 }),
      initialSection: section("three", { columns: 3 }),
      sequence: ["a", "b", "c"].map((name) => lines(name, 6, { notes: { 0: `note ${name}` } })),
      noteLines: { "note a": 4, "note b": 4, "note c": 4 },
    },
    ["a5 a1 b4 b2 c3 (note a4) (note b4) (note c4)", "c3"],
  ],
  [
    "notes as long as their text leave no gap in the columns above them",
    {
      compat: deriveCompatSwitches({ compatibilityMode: 15 }),
      initialSection: section("two", { columns: 2 }),
      sequence: ["a", "b", "c", "d", "e", "f"].map((name) =>
        lines(name, 3, { notes: { 0: `note ${name}` } }),
      ),
      noteLines: { "note a": 4, "note b": 4, "note c": 4, "note d": 4, "note e": 4, "note f": 4 },
    },
    [
      "a3 b1 b2 c2 (note a4) (note b1) (note b3) (note c2)",
      "c1 d3 e3 (note c2) (note d3) (note d1) (note e4)",
      "f3 (note f2) (note f2)",
    ],
  ],
  [
    "a note begins below all lines that stand together with its own",
    {
      sequence: [
        lines("a", 4),
        lines("b", 5, { widowControl: true, notes: { 0: "long" } }),
        lines("c", 1),
      ],
      noteLines: { long: 12 },
    },
    ["a4 b2 (long3)", "(long9)", "b3 c1"],
  ],
  [
    "the last two lines of a paragraph are not parted at the head of a column",
    {
      compat: deriveCompatSwitches({ compatibilityMode: 14 }),
      sequence: [
        lines("a", 1, { notes: { 0: "x" } }),
        begin(section("two", { columns: 2, startType: "continuous" })),
        lines("b", 9, { widowControl: true, notes: { 8: "y" } }),
      ],
    },
    ["a1 b7 (x1)", "b2 (y1)"],
  ],
  ...[14, 15].map((compatibilityMode): (typeof cases)[number] => [
    `notes of columns below text with notes, in mode ${compatibilityMode}`,
    {
      compat: deriveCompatSwitches({ compatibilityMode }),
      sequence: [
        lines("a", 1, { notes: { 0: "n" } }),
        begin(section("two", { columns: 2, startType: "continuous" })),
        lines("b", 6, { notes: { 3: "o" } }),
      ],
    },
    compatibilityMode === 15 ? ["a1 b6 (n1) (o1)"] : ["a1 b3 (n1)", "b3 (o1)"],
  ]),
  [
    "a heading stays with a paragraph that is kept together",
    {
      sequence: [
        lines("a", 6),
        lines("h", 1, { keepNext: true }),
        lines("b", 4, { keepLines: true }),
      ],
    },
    ["a6", "h1 b4"],
  ],
  [
    "endnotes follow the text",
    { sequence: [lines("a", 8), endnote("e", true), endnote("f")], noteLines: { e: 3, f: 1 } },
    ["a8 (e1)", "(e2) (f1)"],
  ],
];

// Runs one test for each row, and "%s" puts the row's first item into the title, so a failure
// names the rule that broke. The name is needed for nothing else, but must stay the first
// parameter, because a row is spread over the parameters in order.
test.each(cases)("%s", (_name, document, pages) => {
  // Compares the whole list, so a page too many or too few fails as well as a wrong count of
  // lines. Empty pages have to be listed as "" for the same reason. Within a page the order
  // counts, too: text comes column by column, and the notes follow it.
  expect(pagesOf(document)).toEqual(pages);
});
