/*
 * Paints the same text as a single run and cut into several, and lets the ink of the two paintings
 * differ by less than 0.02. Each text of the shared fixture goes through a chart title and a text
 * box, both painted by renderChart.
 */
import { expect, test } from "vitest";
import { inkApart, letterRuns } from "../../../text/letter-runs.fixture.ts";
import type { ChartModel } from "../../chart-model.ts";
import type { RichRun } from "../../look-model.ts";
import { renderChart } from "../render-chart.ts";
import { testChart, testSeries } from "../test-chart.fixture.ts";

const series = [testSeries([0])];
const box = { x: 0, y: 0, w: 1, h: 1 };
const places: readonly (readonly [string, (runs: readonly RichRun[]) => Partial<ChartModel>])[] = [
  [
    "title",
    (runs) => ({
      categories: [""],
      series,
      catAxis: { hidden: true },
      valAxis: { hidden: true },
      title: "title",
      titleRichRuns: runs,
    }),
  ],
  [
    "text box",
    (runs) => ({
      authoredWithoutSeries: true,
      chartTextBoxes: [{ ...box, paragraphs: [{ runs }] }],
    }),
  ],
];

test.each(letterRuns)("a chart reads the same letter by letter: $script", ({ text, runs }) => {
  for (const [place, chartOf] of places) {
    const apart = inkApart(
      (context, isCut) => {
        // The size replaces whatever a run brings, so the two paintings can't differ in it.
        const own = (isCut ? runs : [{ text, color: "000000" }]).map((run) => ({
          ...run,
          fontSizeHpt: 2400,
        }));
        renderChart(context, testChart(chartOf(own)), { x: 0, y: 0, w: 700, h: 200 }, 1);
      },
      700,
      200,
    );
    expect(apart, place).toBeLessThan(0.02);
  }
});
