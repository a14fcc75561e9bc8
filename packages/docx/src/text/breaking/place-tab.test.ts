import type { TabStop } from "@orvane/core/models/word-text";
import { expect, test } from "vitest";
import { retainedLinesOf } from "../../paragraph/retained/retained-lines.fixture.ts";
import { textRun } from "../segments/segments-of.fixture.ts";

/** The widths of the tabs on each line; a line is 200 wide, and a character five. */
function tabs(text: string, stop: TabStop): number[][] {
  const lines = retainedLinesOf([textRun(text)], { context: { tabStops: [stop] } });
  return lines.map(({ placements }) =>
    placements.flatMap(({ kind, bounds }) => (kind === "tab" ? [bounds.widthPt] : [])),
  );
}

test.each<[string, string, Partial<TabStop>, number[][]]>([
  ["dots behind the last word end with its line", "entry\t", { leader: "dot" }, [[175]]],
  ["a word behind them takes them along", "entry\tend", { leader: "dot" }, [[], [0]]],
  ["a tab without dots leads to the next line", "entry\t", {}, [[], [0]]],
])("%s, where their stop lies behind it", (_name, text, stop, expected) => {
  expect(tabs(text, { pos: 204, alignment: "left", ...stop })).toEqual(expected);
});
