/*
 * Checks how `pageText` turns pieces of text, known only by their place and width, into lines that
 * people can read. The first group sets one line each time and looks at columns, doubled words and
 * writing from the right. The last test sends form fields and comments through `addedPieces` first
 * and expects them among the page's own words.
 */
import { expect, test } from "vitest";
import { addedPieces, type PageAddition } from "./pdf-additions.ts";
import { type PagePiece, pageText } from "./pdf-lines.ts";

type Piece = readonly [text: string, x: number, width: number];

/** Letters ten points high, on one line. */
const lineOf = (pieces: readonly Piece[], y = 700): PagePiece[] =>
  pieces.map(([str, x, width], index) => ({
    str,
    width,
    height: 10,
    transform: [10, 0, 0, 10, x, y],
    hasEOL: index === pieces.length - 1,
  }));

// Pieces are listed by place, not in reading order. In the table, "Lee" ends at 43 and "30" begins
// at 90, which makes a new column, while the 3 points between "Ann" and "Lee" are a mere space. Of
// the shadowed words, the one at 9.5 nearly covers the one at 10 and is dropped; the one at 53
// stands apart and stays.
test.each<[name: string, pieces: readonly Piece[], expected: string]>([
  [
    "the columns of a table",
    [
      ["Ann", 0, 20],
      [" ", 20, 3],
      ["Lee", 23, 20],
      ["30", 90, 10],
      [" ", 100, 9],
      ["12.50 €", 109, 30],
    ],
    "Ann Lee | 30 | 12.50 €",
  ],
  [
    "words once that were drawn twice for their shadow",
    [
      ["LEAGUE", 10, 40],
      ["LEAGUE", 9.5, 40],
      [" ", 50, 3],
      ["LEAGUE", 53, 40],
    ],
    "LEAGUE LEAGUE",
  ],
  [
    "Hebrew from the right, with the names and numbers in it",
    [
      [".", 0, 2],
      ["סוף", 2, 20],
      ["50%", 25, 20],
      ["(", 48, 3],
      ["Acme", 51, 20],
      ["Ltd", 74, 15],
      [")", 89, 3],
      ["שלום רב", 95, 20],
    ],
    "שלום רב (Acme Ltd) 50% סוף.",
  ],
  [
    "Hebrew within English",
    [
      ["Please see", 0, 15],
      ["כאן", 18, 15],
      ["עברית", 36, 20],
      ["now", 59, 15],
    ],
    "Please see עברית כאן now",
  ],
  [
    "the letters of an Arabic word, in a table that begins on the right",
    [
      ["30", 0, 10],
      ["ﻲ", 100, 5],
      ["ﻓ", 105, 5],
    ],
    "في | 30",
  ],
])("a page of a PDF has %s", (_name, pieces, expected) => {
  expect(pageText(lineOf(pieces))).toBe(expected);
});

test("what people added to a PDF stands where they see it", () => {
  // `rest` is spread last, so a case can replace the subtype too, as the highlight does.
  const field = (rest: Partial<PageAddition>, x: number, y: number): PageAddition => ({
    subtype: "Widget",
    rect: [x, y, x + 50, y + 15],
    ...rest,
  });
  // A box is ticked only when its value equals `exportValue`: "On" gives ☒ and "Off" gives ☐.
  const box = { checkBox: true, exportValue: "On" };
  const options = [{ exportValue: "r", displayValue: "Red" }];
  // The fields are out of order on purpose: the box at 90 comes before the one at 30, and "Leeds"
  // before "Red". The hidden field and the popup must leave no trace; the popup only repeats the
  // highlight's words.
  const added = addedPieces([
    field({ fieldValue: "Off", ...box }, 90, 696),
    field({ fieldValue: "On", ...box }, 30, 696),
    field({ fieldValue: "Leeds" }, 200, 635),
    field({ fieldValue: ["r"], options }, 0, 635),
    field({ fieldValue: "secret", hidden: true }, 0, 600),
    field({ subtype: "Highlight", contentsObj: { str: "Why?" }, titleObj: { str: "Bob" } }, 0, 596),
    { subtype: "Popup", rect: null, contentsObj: { str: "Why?" } },
  ]);
  // "Member" doesn't end its line, so "Guest" follows on it. The boxes at 30 and 90 then fall just
  // behind the word they belong to, which ends at 28 and 90.
  const lines = [
    lineOf([["Member", 0, 28]]).map((piece) => ({ ...piece, hasEOL: false })),
    lineOf([["Guest", 82, 8]]),
    lineOf([["Colour and city", 0, 60]], 655),
    lineOf([["End", 0, 20]], 600),
  ];
  // Added pieces carry a space on each side, so runs of spaces are reduced to one; the one before
  // "Red" remains. The comment's lower edge is at 596 and "End" stands at 600, yet they count as
  // one line.
  expect(pageText(lines.flat(), added).replace(/ +/g, " ").split("\n")).toEqual([
    "Member ☒ Guest ☐",
    "Colour and city",
    " Red | Leeds",
    "End [comment by Bob: Why?]",
  ]);
});
