/*
 * Paints a small stock chart and reads single pixels to see which heights its high-low lines, drop
 * lines and up-down bars cover. The series' own lines and markers are hidden, so that only the
 * decorations leave color. With hidden axes and a plot that fills the picture, a value converts
 * straight to a pixel row.
 */
import { afterEach, expect, test, vi } from "vitest";
import type { PlotGroup } from "../../chart-model.ts";
import { paint } from "../paint-chart.fixture.ts";
import { testSeries } from "../test-chart.fixture.ts";

afterEach(() => {
  vi.restoreAllMocks();
});

/** What stands at these heights of the value axis, in the middle of the first category. */
function colorsAt(values: readonly number[], decorations: Partial<PlotGroup>): string[] {
  const hidden = { seriesType: "line", lineHidden: true, showMarker: false } as const;
  const { pixel } = paint({
    chartType: "stock",
    categories: ["a", "b"],
    series: [[1, 3], [4], [2, 1]].map((points) => testSeries(points, hidden)),
    plotGroups: [{ kind: "stock", seriesStart: 0, seriesCount: 3, ...decorations }],
    plotAreaManualLayout: {
      layoutTarget: "inner",
      x: 0,
      y: 0,
      w: 1,
      h: 1,
      xMode: "edge",
      yMode: "edge",
    },
    valAxis: { hidden: true, max: 5 },
    catAxis: { hidden: true },
  });
  // The axis ends at 5 over 300 rows, so 2.5 is read at row 150 and 0.5 at row 270.
  return values.map((value) => {
    const [r, g, , opacity] = pixel(100, 300 * (1 - value / 5));
    return opacity === 0 ? "." : r! > g! ? "r" : "g";
  });
}

const red = { color: "FF0000", widthEmu: 38_100 };
const bar = (color: string) => ({ fillPaint: { fillType: "solid", color } }) as const;

// The first category holds 1, 4 and 2. Its extremes enclose 1.5 to 3.5, drop lines add 0.5, and
// the bar from 1 up to 2 covers only 1.5, in the color for a rise.
test.each<[string, Partial<PlotGroup>, string]>([
  ["the lowest and the highest of them", { highLowLines: red }, ".rrr."],
  ["the axis and the highest", { dropLines: red }, "rrrr."],
  ["the first and the last", { upDownBars: { up: bar("00FF00"), down: bar("FF0000") } }, ".g..."],
])("the points of a category are joined between %s", (_name, decorations, expected) => {
  expect(colorsAt([0.5, 1.5, 2.5, 3.5, 4.5], decorations).join("")).toBe(expected);
});
