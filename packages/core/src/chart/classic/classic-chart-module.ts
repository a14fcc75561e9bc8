// The chart renderer as the engine loads it, on the first chart of a document.

export {
  chartFillRenderedSize,
  chartFillRenderedSizeKey,
  chartImageFillHostKey,
  chartImageFillKey,
  chartImageFillNeedsRenderedSize,
} from "./pictures/picture-keys.ts";
export {
  assertChartFillRenderedSizeCount,
  chartImageFillPixelTransform,
  chartImageFillUsageSize,
  collectChartImageFillUsages,
  collectChartImageFillUsagesForCharts,
  collectChartMarkerImageFills,
  collectChartMarkerImageFillsForCharts,
} from "./pictures/picture-usages.ts";
export { chartImageFillStoreLookup } from "./pictures/prepared-lookup.ts";
export { collectChartFillRenderedSizes } from "./pictures/rendered-sizes.ts";
export { renderChart } from "./render-chart.ts";
