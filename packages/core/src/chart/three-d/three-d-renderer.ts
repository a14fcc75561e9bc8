// The renderer of three-dimensional charts. It is fetched with the first chart that needs it.

import type { CustomChartRenderer } from "../classic/render-chart.ts";
import { paintSolidPie } from "./solid-pie.ts";
import { paintSolidPlot } from "./solid-plot.ts";
import { paintSurface } from "./surface.ts";

export const threeDRenderer: CustomChartRenderer = {
  render(context, chart, rect, scale, rotation) {
    const { chartType, view3D, series } = chart;
    const painting = { context, chart, rect, scale, rotation };
    if (chartType === "surface") return paintSurface(painting);
    if (!view3D || series.length === 0) return false;
    if (chartType === "pie") {
      paintSolidPie(painting);
      return true;
    }
    return paintSolidPlot(painting);
  },
};
