/*
 * Pins the arithmetic that divides a chart's box, for a box of 600 by 400 at the origin and a
 * scale of 1. The title band is handed in ready, so no text is measured. The last table calls
 * resolveManualLayout alone, with a chart that starts at 10, 10, so that a forgotten origin would
 * show.
 */
import { describe, expect, test } from "vitest";
import type { ManualLayout } from "../look-model.ts";
import { computeChartFrame } from "./chart-frame.ts";
import { resolveManualLayout } from "./manual-layout.ts";
import { testChart } from "./test-chart.fixture.ts";

const pad = { t: 10, r: 20, b: 30, l: 40 };
const titleBand = { bandH: 50, topPad: 5, fontPx: 18, longest: 400 };

describe("the plot", () => {
  test("of a round chart begins a gap below title and legend", () => {
    const legendReserve = { side: "t", reserveW: 300, reserveH: 25 } as const;
    const params = { titleBand, legendReserve, radialGapFrac: 0.05 };
    // The plot begins at 50 + 25 + 0.05 * 400 = 95, which leaves 305 of the height. The centre is
    // that of the plot, not of the chart: 95 + 305 / 2 = 247.5.
    const { plotRect, center } = computeChartFrame(testChart(), 0, 0, 600, 400, 1, params);
    expect(plotRect).toEqual({ px0: 0, py0: 95, pw: 600, ph: 305 });
    expect(center).toEqual({ cx: 300, cy: 247.5 });
  });

  test("keeps its room when the legend lies over it", () => {
    const legendReserve = { side: "r", reserveW: 100, reserveH: 400 } as const;
    const params = { titleBand, legendReserve, radialGapFrac: 0 };
    const frame = (legendOverlay: boolean) =>
      computeChartFrame(testChart({ legendOverlay }), 0, 0, 600, 400, 1, params).plotRect.pw;
    expect([frame(false), frame(true)]).toEqual([500, 600]);
  });

  test.each<[string, ManualLayout & { layoutTarget?: "inner" | "outer" }, object]>([
    [
      "an inner layout is the plot itself",
      { layoutTarget: "inner", xMode: "edge", yMode: "edge", x: 0.1, y: 0.2, w: 0.5, h: 0.5 },
      { applied: true, plot: { px0: 60, py0: 80, pw: 300, ph: 200 } },
    ],
    [
      "an outer layout holds the labels as well",
      { xMode: "edge", yMode: "edge", x: 0.1, y: 0.2, w: 0.5, h: 0.5 },
      { applied: true, plot: { px0: 90, py0: 80, pw: 250, ph: 185 } },
    ],
    [
      "an outer layout without room for the labels does not count",
      { x: 0, y: 0, w: 0.08, h: 0.5 },
      { applied: false, plot: { px0: 40, py0: 10, pw: 540, ph: 360 } },
    ],
  ])("%s", (_name, plotAreaManualLayout, expected) => {
    // The layout's box is 300 by 200 at 60, 80. As an outer one it gives up 30 on the left, 20 on
    // the right and 15 below. The last case is 48 wide, less than the 50 its labels take, so the
    // plot falls back to the one that `pad` gives.
    const frame = computeChartFrame(testChart({ plotAreaManualLayout }), 0, 0, 600, 400, 1, {
      titleBand,
      pad,
      honorPlotAreaManualLayout: true,
      manualOuterInsets: { t: 0, r: 20, b: 15, l: 30 },
    });
    expect({ applied: frame.plotAreaManualLayoutApplied, plot: frame.plotRect }).toEqual(expected);
  });

  test("needs to know how far it stands from the sides", () => {
    // Neither a radial gap nor a pad is given, so the frame counts as cartesian and lacks its
    // distances.
    expect(() => computeChartFrame(testChart(), 0, 0, 600, 400, 1, {})).toThrow(
      "computeChartFrame: cartesian frame requires params.pad",
    );
  });
});

test.each<[string, ManualLayout, object | undefined]>([
  ["moves by a fraction of the chart", { x: 0.1, y: -0.1 }, { x: 110, y: 0, w: 50, h: 20 }],
  ["stands at an edge", { xMode: "edge", x: 0.5 }, { x: 310, y: 40, w: 50, h: 20 }],
  [
    "ends at an edge",
    { xMode: "edge", x: 0.25, w: 0.75, wMode: "edge" },
    { x: 160, y: 40, w: 300, h: 20 },
  ],
  ["says nothing", { xMode: "edge" }, undefined],
  ["leaves nothing", { w: 0 }, undefined],
])("a layout that %s", (_name, layout, expected) => {
  const chart = { x: 10, y: 10, w: 600, h: 400 };
  // Without a mode, x and y are shifts from the automatic place: 50 + 0.1 * 600 = 110. With "edge"
  // they count from the chart's side: 10 + 0.5 * 600 = 310. A width in "edge" mode names the right
  // end, 460, so 300 remain from 160.
  expect(resolveManualLayout(layout, chart, { x: 50, y: 40, w: 50, h: 20 })).toEqual(expected);
});
