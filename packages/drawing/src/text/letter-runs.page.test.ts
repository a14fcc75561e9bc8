/*
 * Paints slide text to check that cutting it into runs leaves its ink nearly unchanged, and that
 * heaped accents don't make for overlong shaping. `partApart` paints the same text cut and whole
 * through `paintTextBody`, and the fixture compares the two.
 */
import type { SlideTextRun } from "@orvane/core/models/slide";
import {
  heapOfMarks,
  inkApart,
  letterRuns,
  longestShaped,
} from "@orvane/core/text/letter-runs.fixture";
import { expect, test } from "vitest";
import { paintTextBody } from "./text-body.ts";
import { paragraph, pointScale, textBody, textRun } from "./text-canvas.fixture.ts";

function partApart(
  runs: readonly Pick<SlideTextRun, "text" | "color">[],
  rtl: boolean,
  look: Partial<SlideTextRun> = {},
): number {
  const text = runs.map((run) => run.text).join("");
  return inkApart((context, isCut) => {
    // The uncut text is one run without a colour of its own. A run's own values are spread last
    // and so override `look`.
    const own = (isCut ? runs : [{ text }]).map((run) =>
      textRun(run.text, { fontSize: 32, ...look, ...run }),
    );
    const body = textBody([paragraph("", { runs: own, rtl })]);
    paintTextBody(context, body, { x: 0, y: 0, w: 700, h: 60 }, pointScale);
  });
}

test.each(letterRuns)("a slide reads the same letter by letter: $script", ({ runs, isRtl }) => {
  expect(partApart(runs, isRtl)).toBeLessThan(0.02);
});

test("an Arabic word stays together when its letters are to be spaced", () => {
  // The colours 000000, 000001 and 000002 differ, yet look alike, so the ink can still be
  // compared.
  const runs = ["م", "در", "سة"].map((text, at) => ({ text, color: `00000${at}` }));
  expect(partApart(runs, true, { letterSpacing: 3 })).toBeLessThan(0.02);
});

test("a slide isn't held up by a letter with thousands of accents", () => {
  const longest = longestShaped((context) => {
    const body = textBody([paragraph("", { runs: [textRun(`${heapOfMarks} and more`)] })]);
    paintTextBody(context, body, { x: 0, y: 0, w: 700, h: 60 }, pointScale);
  });
  // The lower bound keeps the test from passing when nothing long was recorded.
  expect(longest).toBeGreaterThan(9);
  expect(longest).toBeLessThan(200);
});
