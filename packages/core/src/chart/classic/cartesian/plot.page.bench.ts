/*
 * Times how long renderChart takes to paint columns, a line, an area, a line of dates and
 * scattered points, with 9999 points each. The charts share their names and values, testChart
 * makes a chart of each set of fields, and one canvas serves for all of them. Reading a pixel
 * after each painting brings the drawing itself into the measured time.
 */
import { bench, describe } from "vitest";
import type { ChartModel } from "../../chart-model.ts";
import { renderChart } from "../render-chart.ts";
import { testChart, testSeries } from "../test-chart.fixture.ts";

/** No chart may have more points than this. */
const count = 9999;
const places = Array.from({ length: count }, (_, at) => String(at + 1));
/**
 * A slow wave with small jumps on it, which stays from 10 to 100: 50 give or take 40, plus 0 to
 * 10.
 */
const values = places.map((_, at) => 50 + 40 * Math.sin(at / 300) + ((at * 7919) % 11));
const rect = { x: 0, y: 0, w: 960, h: 540 };

const line = testSeries(values, { seriesType: "line", showMarker: false });
const points = testSeries(values, {
  seriesType: "scatter",
  lineHidden: true,
  categories: places,
  categoriesNumeric: true,
});
const charts: Readonly<Record<string, Partial<ChartModel>>> = {
  columns: { series: [testSeries(values)], varyColors: false },
  "a line": { chartType: "line", series: [line] },
  "an area": { chartType: "area", series: [{ ...line, seriesType: "area" }] },
  "a line of dates": {
    chartType: "line",
    categoriesNumeric: true,
    catAxis: { dateAxis: {} },
    series: [line],
  },
  "scattered points": { chartType: "scatter", categories: [], series: [points] },
};

describe(`a chart of ${count} points`, () => {
  const context = new OffscreenCanvas(rect.w, rect.h).getContext("2d", {
    willReadFrequently: true,
  })!;
  for (const [name, fields] of Object.entries(charts)) {
    // The fields come last, so that the empty categories of the scatter chart win over the shared
    // names.
    const chart = testChart({ categories: places, valAxis: { majorGridlines: true }, ...fields });
    const paint = () => {
      renderChart(context, chart, rect, 4 / 3);
      // Canvases put work off until somebody looks.
      context.getImageData(0, 0, 1, 1);
    };
    bench(name, paint, { time: 1000, warmupTime: 200 });
  }
});
