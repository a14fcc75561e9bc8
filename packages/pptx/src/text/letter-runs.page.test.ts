/*
 * Paints each sample as a single run and again cut into its runs, and demands that the ink of both
 * all but agrees, so that cutting a text does not change its letters.
 */
import { inkApart, letterRuns } from "@orvane/core/text/letter-runs.fixture";
import { expect, test } from "vitest";
import { paintTextBody } from "./text-body.ts";
import { paragraph, pointScale, textBody, textRun } from "./text-canvas.fixture.ts";

test.each(letterRuns)("a slide reads the same letter by letter: $script", (sample) => {
  const { isRtl: rtl, text, runs } = sample;
  const apart = inkApart((context, isCut) => {
    const own = (isCut ? runs : [{ text }]).map((run) =>
      textRun(run.text, { fontSize: 32, ...run }),
    );
    const body = textBody([paragraph("", { runs: own, rtl })]);
    paintTextBody(context, body, { x: 0, y: 0, w: 700, h: 60 }, pointScale);
  });
  expect(apart).toBeLessThan(0.02);
});
