// A chart of a page, ready to be painted with the pictures that fill its parts. Pictures with
// effects look different at each size, and only painting the chart tells the sizes: it is
// painted out of sight until it asks for no picture that is not there.

import type { Context2d } from "@orvane/core/canvas/context-2d";
import type { ChartModel } from "@orvane/core/chart/chart-model";
import {
  assertChartFillRenderedSizeCount,
  chartFillRenderedSizeKey,
  chartImageFillHostKey,
  chartImageFillNeedsRenderedSize,
  chartImageFillPixelTransform,
  chartImageFillStoreLookup,
  chartImageFillUsageSize,
  collectChartFillRenderedSizes,
  collectChartImageFillUsages,
  ensureClassicChartRenderer,
  renderChart,
} from "@orvane/core/chart/classic-chart-loader";
import type { ImageFill } from "@orvane/core/drawingml/drawing-records";
import type { AcquireOptions } from "@orvane/core/image/acquire-image";
import { acquirePictureImage } from "@orvane/core/image/effect-image";
import type { Rect } from "../text/float-records.ts";
import type { PictureLoader } from "./prepare-picture.ts";

export interface ChartSources extends PictureLoader {
  readonly regionalFormat?: string;
  readonly onFailure?: (error: unknown) => void;
}

/**
 * Decodes the pictures first and returns a painter that draws without waiting. Fills whose size
 * follows from the frame are fetched together; those that need their rendered size come in rounds
 * afterwards.
 */
export async function prepareChart(
  chart: ChartModel,
  { widthPt, heightPt }: Rect,
  pixelsPerPt: number,
  { fetchImage, tiff, regionalFormat, onFailure }: ChartSources,
): Promise<(rect: Rect, context: Context2d) => void> {
  await ensureClassicChartRenderer();
  const none = undefined;
  // Null marks a picture that was tried and could not be had. Its key is present all the same,
  // which keeps the rounds below from asking for it again without end.
  const pictures = new Map<string, ImageBitmap | null>();
  /** A picture that cannot be had is left out of its chart. */
  const decode = async (
    key: string,
    fill: ImageFill,
    change: ReturnType<typeof chartImageFillPixelTransform>,
    options: AcquireOptions,
  ) => {
    const { imagePath, mimeType } = fill;
    const all = { ...options, ...(tiff && { tiff }) };
    try {
      const image = await acquirePictureImage(imagePath, mimeType, change, fetchImage, all);
      pictures.set(key, image ?? null);
    } catch (error) {
      onFailure?.(error);
      pictures.set(key, null);
    }
  };

  const frame = {
    widthPt,
    heightPt,
    targetWidthPx: widthPt * pixelsPerPt,
    targetHeightPx: heightPt * pixelsPerPt,
  };
  const usages = collectChartImageFillUsages(chart);
  await Promise.all(
    usages.map(async (usage) => {
      const { fill, preserveNaturalSize } = usage;
      const size = chartImageFillUsageSize(usage, frame);
      // Fills that depend on their rendered size are left to the rounds below.
      if (!size || chartImageFillNeedsRenderedSize(fill)) return;
      const options = preserveNaturalSize ? {} : size;
      await decode(chartImageFillHostKey(fill), fill, chartImageFillPixelTransform(fill), options);
    }),
  );
  // Each round collects sizes with the pictures at hand, decodes what is new and collects again,
  // until nothing new is asked for. A chart without picture fills skips this.
  for (let sized = 0; usages.length > 0; ) {
    const found = collectChartFillRenderedSizes(
      chart,
      { x: 0, y: 0, w: widthPt, h: heightPt },
      1,
      0,
      none,
      none,
      none,
      chartImageFillStoreLookup(pictures, none, false),
      regionalFormat,
    );
    // Keyed by fill and occurrence, so that what is found twice in a round is decoded once.
    const wanted = new Map(
      found.map((one) => [chartFillRenderedSizeKey(one.fill, none, one.occurrence), one]),
    );
    // Failed pictures are struck off here too, as their keys are in the map.
    for (const key of pictures.keys()) wanted.delete(key);
    if (wanted.size === 0) break;
    sized += wanted.size;
    // The sum over the rounds is checked, before anything of this round is decoded: after rounds
    // of 3 and 2 it is checked as 3, then as 5.
    assertChartFillRenderedSizeCount(sized);
    await Promise.all(
      Array.from(wanted, ([key, { fill, occurrence }]) =>
        decode(key, fill, chartImageFillPixelTransform(fill, none, occurrence), occurrence),
      ),
    );
  }
  const lookup = usages.length > 0 ? chartImageFillStoreLookup(pictures) : none;
  // The rectangle may differ from the one prepared for, but the pictures stay as they were
  // decoded.
  return ({ xPt: x, yPt: y, widthPt: w, heightPt: h }, context) =>
    renderChart(context, chart, { x, y, w, h }, 1, 0, none, none, lookup, none, regionalFormat);
}
