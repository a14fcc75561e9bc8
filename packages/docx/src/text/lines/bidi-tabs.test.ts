/*
 * Checks where tabs put text in right-to-left paragraphs. Runs are laid out through the
 * retained-lines fixture, and `pens` turns the placements into distances from the right edge at
 * 200. The last test reads the width of the tab itself.
 */
import type { TabStop } from "@orvane/core/models/word-text";
import { expect, test } from "vitest";
import { retainedLinesOf } from "../../paragraph/retained/retained-lines.fixture.ts";
import { textRun } from "../segments/segments-of.fixture.ts";

/** Distances between the right edge and the right end of each text; a character is five wide. */
function pens(text: string, stops: readonly TabStop[], rtl = true): number[][] {
  const lines = retainedLinesOf([textRun(text, { rtl })], {
    context: { baseRtl: true, tabStops: stops },
  });
  return lines.map(({ placements }) =>
    placements
      .flatMap(({ kind, bounds }) => (kind === "text" ? 200 - bounds.xPt - bounds.widthPt : []))
      .sort((one, other) => one - other),
  );
}

// Two letters are 10 wide, so ending at 80 puts their right end at 70, and centring puts it at 75.
test.each<[string, string, TabStop[], number[]]>([
  ["a stop counts from the right", "אב\tגד", [{ pos: 80, alignment: "left" }], [0, 80]],
  ["text ends at a right stop", "אב\tגד", [{ pos: 80, alignment: "right" }], [0, 70]],
  ["text has its middle on a centred stop", "אב\tגד", [{ pos: 80, alignment: "center" }], [0, 75]],
  [
    "a number has its point on a decimal stop",
    "אב\t12.5",
    [{ pos: 80, alignment: "decimal" }],
    [0, 70],
  ],
  ["without stops the intervals count", "א\tב\tג", [], [0, 36, 72]],
])("%s", (_name, text, stops, expected) => {
  expect(pens(text, stops)).toEqual([expected]);
});

test("tabs go on in the next line where one is full", () => {
  // Five stops of 36 fit into 200; the other three tabs lead to 108.
  expect(pens(`א${"\t".repeat(8)}ב`, [])).toEqual([[0], [108]]);
});

test("left-to-right text takes the room of the tab before it", () => {
  const name = textRun("a name that fills its whole line", { rtl: false });
  const [line, ...others] = retainedLinesOf([textRun("אב\t", { rtl: true }), name], {
    context: { baseRtl: true, tabStops: [{ pos: 80, alignment: "left" }] },
  });
  expect(others).toEqual([]);
  // The name takes 32 * 5 = 160 and the letters 10, which leaves 30 of the 70 up to the stop.
  expect(line!.placements.find(({ kind }) => kind === "tab")?.bounds.widthPt).toBe(30);
});
