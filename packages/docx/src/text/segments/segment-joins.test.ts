/*
 * Checks where lines may end once runs have become segments, above all at the seams between runs
 * that look different. Each row of the table goes through textSegmentsOf, and withBreaks turns the
 * segments into one string with bars, so a row reads like the line it describes. The last test
 * looks at the segments themselves, because optional hyphens leave no trace in that string.
 */
import { expect, test } from "vitest";
import type { ParagraphRun } from "../runs/paragraph-run.ts";
import { textRun, textSegmentsOf } from "./segments-of.fixture.ts";

/** The paragraph's text with a bar wherever a line may end. */
function withBreaks(runs: readonly (string | ParagraphRun)[]): string {
  let text = "";
  for (const segment of textSegmentsOf(runs)) {
    // A segment may start a line unless it is joined to the one before; the first has nothing
    // before it and gets no bar.
    if (text !== "" && !segment.joinPrev) text += "|";
    let start = 0;
    // Breaks inside a segment are offsets into its own text and must ascend, since each slice
    // starts where the last one ended. A bar looks the same whether it comes from here or from a
    // seam, so rows do not depend on how text is cut into segments.
    for (const end of segment.explicitBreaks ?? []) {
      text += `${segment.text.slice(start, end)}|`;
      start = end;
    }
    text += segment.text.slice(start);
  }
  return text;
}

const bold = (text: string) => textRun(text, { bold: true });
const link = (text: string) => textRun(text, { hyperlink: "https://a.example/" });
const hyphen = textRun("", { optionalHyphen: true });

// In the row with noBreakRanges, the range from 1 to 2 covers only the first hyphen of A-B-C, so
// the second still lets the line end.
test.each<[string, readonly (string | ParagraphRun)[], string]>([
  ["a word may be partly bold", ["un", bold("break"), "able word"], "unbreakable |word"],
  ["punctuation stays with another run's word", [bold("done"), "; next"], "done; |next"],
  ["a no-break space holds runs together", ["10\u00a0", bold("km")], "10\u00a0km"],
  ["a space of another run stays at its word", ["one ", bold(" two")], "one  |two"],
  [
    "compounds break behind the hyphen",
    ["a well-known -5 x- end-"],
    "a |well-|known |-5 |x- |end-",
  ],
  ["so do those that change their looks there", ["well-", bold("known")], "well-|known"],
  [
    "hyphens that do not break",
    [textRun("A-B-C", { noBreakRanges: [{ start: 1, end: 2 }] })],
    "A-B-|C",
  ],
  [
    "Hebrew prefixes stay with Latin words",
    ["\u05d1-Word \u05d1-\u05d0"],
    "\u05d1-Word |\u05d1-|\u05d0",
  ],
  [
    "addresses break in their paths",
    [link("see http://my-site.example/a-b/c?d=e&f")],
    "see |http://my-site.example/a-|b/|c?|d=e&|f",
  ],
  ["East Asian text may break between runs", ["東京", bold("都")], "東京|都"],
  ["Latin and East Asian words part", ["東京abc"], "東京|abc"],
  [
    "an anchor does not part its word",
    ["an", { type: "anchorHost", anchorOccurrenceId: "1" }, "chor"],
    "anchor",
  ],
  ["optional hyphens are no places of their own", ["exam", hyphen, bold("ple")], "example"],
])("%s", (_name, runs, expected) => {
  expect(withBreaks(runs)).toBe(expected);
});

test("optional hyphens are kept with the text they stand in", () => {
  const segments = textSegmentsOf(["hy", hyphen, "phen", hyphen, "ate it"]);
  expect(segments.map(({ text, optionalHyphenWord }) => [text, optionalHyphenWord])).toEqual([
    ["hyphenate ", true],
    ["it", undefined],
  ]);
  // Offsets count in the joined text: "hy" ends at 2 and "phen" at 6. Both hyphens thus belong to
  // the first segment, though three runs supplied its letters.
  const breaks = segments[0]!.optionalHyphenBreaks!;
  expect(breaks.map(({ offset, glyph }) => [offset, glyph.text])).toEqual([
    [2, "-"],
    [6, "-"],
  ]);
});
