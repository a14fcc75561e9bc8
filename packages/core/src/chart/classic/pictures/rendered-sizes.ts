// Learns at which sizes a chart paints its pictures by painting it once where nobody
// sees it. The one pixel that it is painted on also stands in for the pictures.

import { createSurface, releaseSurface } from "../../../canvas/surfaces.ts";
import type { ImageFill, Rect } from "../../../drawingml/drawing-records.ts";
import { OoxmlDecodedImageLimitError, OoxmlError } from "../../../errors/coded-errors.ts";
import type { ChartModel } from "../../chart-model.ts";
import { type CustomChartRenderer, renderChart } from "../render-chart.ts";
import type { ChartFillOccurrence, ChartImageFillLookup } from "./fill-lookup.ts";
import { chartFillRenderedSizeKey, chartImageFillNeedsRenderedSize } from "./picture-keys.ts";
import { collectChartImageFillUsages } from "./picture-usages.ts";

export interface RenderedFill {
  readonly fill: ImageFill;
  readonly occurrence: ChartFillOccurrence;
}

/**
 * Counts different sizes within one painting; the same size met again adds nothing.
 */
const MOST_OCCURRENCES = 256;

/** The lookup comes last but one, unlike with `renderChart`. */
export function collectChartFillRenderedSizes(
  chart: ChartModel,
  rect: Rect,
  scale: number,
  rotation = 0,
  threeD?: CustomChartRenderer,
  regionMap?: CustomChartRenderer,
  chartEx?: CustomChartRenderer,
  outerLookup?: ChartImageFillLookup,
  regionalFormat?: string,
): RenderedFill[] {
  const usages = collectChartImageFillUsages(chart);
  // Returns before a surface is made, so charts without effects are not painted an extra time.
  if (!usages.some(({ fill }) => chartImageFillNeedsRenderedSize(fill))) return [];
  const probe = createSurface(1, 1);
  if (!probe) {
    throw new OoxmlError("unsupported-image-effect", "Chart occurrence surface unavailable");
  }
  const found = new Map<string, RenderedFill>();
  const lookup: ChartImageFillLookup = (fill, occurrence) => {
    // Null sends the painter to the ordinary fill, and nothing is recorded.
    if (!chartImageFillNeedsRenderedSize(fill)) return null;
    // What the outer lookup answers needs no preparing, and that includes null for a picture that
    // is unavailable. Only undefined goes on to be recorded.
    const known = outerLookup?.(fill, occurrence);
    if (known !== undefined) return known;
    const key = occurrence && chartFillRenderedSizeKey(fill, undefined, occurrence);
    if (key && !found.has(key)) {
      // Stops at the 257th size, in the middle of painting; the error passes through
      // `renderChart`, and the surface is still released.
      if (found.size === MOST_OCCURRENCES) {
        throw new OoxmlDecodedImageLimitError(
          "image-effect-count",
          MOST_OCCURRENCES,
          MOST_OCCURRENCES + 1,
        );
      }
      found.set(key, { fill, occurrence });
    }
    // The painter must receive some picture, or it would take the path for a missing one instead
    // of painting on as it will later.
    return probe.canvas;
  };
  try {
    renderChart(
      probe.context,
      chart,
      rect,
      scale,
      rotation,
      threeD,
      regionMap,
      lookup,
      chartEx,
      regionalFormat,
    );
  } finally {
    releaseSurface(probe);
  }
  // In the order in which the painter first asked for them.
  return [...found.values()];
}
