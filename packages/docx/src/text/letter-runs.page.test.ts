/*
 * Paints each sample text once whole and once cut into its runs, through the same line layout and
 * the same pen, and holds the difference in ink between the two under 0.02.
 */
import { inkApart, letterRuns } from "@orvane/core/text/letter-runs.fixture";
import { expect, test } from "vitest";
import { paintText, TextPen } from "../paint/paint-text.ts";
import { retainedLinesOf } from "../paragraph/retained/retained-lines.fixture.ts";
import { textRun } from "./segments/segments-of.fixture.ts";
import { createLayoutServices } from "./shaping/create-layout-services.ts";

test.each(letterRuns)("a paragraph reads the same letter by letter: $script", (sample) => {
  const context = new OffscreenCanvas(1, 1).getContext("2d")!;
  const environment = { layoutServices: createLayoutServices({}, { context }) };
  const { isRtl: rtl, text, runs } = sample;
  for (const charSpacing of [0, 2]) {
    const look = { fontSize: 32, rtl, langBidi: "ar-SA", charSpacing };
    const apart = inkApart((page, isCut) => {
      // A run's own fields come last, so they win over the shared look.
      const own = (isCut ? runs : [{ text, color: "000000" }]).map((run) =>
        textRun(run.text, { ...look, ...run }),
      );
      const lines = retainedLinesOf(own, { widthPt: 700, environment, context: { baseRtl: rtl } });
      // Only the first line is painted below. Without this check, a text that wrapped at 700
      // points would lose its rest unnoticed.
      expect(lines).toHaveLength(1);
      for (const item of lines[0]!.placements) {
        if (item.kind === "text") paintText(new TextPen(page), item, { ground: "#ffffff" });
      }
    });
    expect(apart, `letters ${charSpacing} points apart`).toBeLessThan(0.02);
  }
});
