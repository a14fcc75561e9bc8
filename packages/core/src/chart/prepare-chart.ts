// A chart, ready to be painted with the pictures that fill its parts. Pictures with effects
// look different at each size, and only painting the chart tells the sizes: it is painted
// out of sight until it asks for no picture that is not there.

import type { Context2d } from "../canvas/context-2d.ts";
import type { ImageFill, Rect } from "../drawingml/drawing-records.ts";
import type { AcquireOptions } from "../image/acquire-image.ts";
import type { TiffCodec } from "../image/decode-image.ts";
import { acquirePictureImage } from "../image/effect-image.ts";
import type { ImageLoader } from "../image/fetch-picture.ts";
import type { ChartModel } from "./chart-model.ts";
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
} from "./classic-chart-loader.ts";

export interface ChartSources {
  readonly fetchImage: ImageLoader;
  readonly tiff?: TiffCodec | undefined;
  readonly regionalFormat?: string | undefined;
  readonly onFailure?: ((error: unknown) => void) | undefined;
}

export interface ChartSize {
  readonly widthPt: number;
  readonly heightPt: number;
  readonly pixelsPerPt: number;
}

/** `unitsPerPoint` are those of `rect`. */
export type ChartPainter = (context: Context2d, rect: Rect, unitsPerPoint: number) => void;

export async function prepareChart(
  chart: ChartModel,
  { widthPt, heightPt, pixelsPerPt }: ChartSize,
  { fetchImage, tiff, regionalFormat, onFailure }: ChartSources,
): Promise<ChartPainter> {
  await ensureClassicChartRenderer();
  const none = undefined;
  const pictures = new Map<string, ImageBitmap | null>();
  /** A picture that cannot be had is left out of its chart. */
  const decode = async (
    key: string,
    { imagePath, mimeType }: ImageFill,
    change: ReturnType<typeof chartImageFillPixelTransform>,
    options: AcquireOptions,
  ) => {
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
  const wholePictures = new Map<string, { fill: ImageFill; options: AcquireOptions }>();
  for (const usage of usages) {
    const { fill, preserveNaturalSize } = usage;
    const size = chartImageFillUsageSize(usage, frame);
    if (!size || chartImageFillNeedsRenderedSize(fill)) continue;
    const key = chartImageFillHostKey(fill);
    // Tiles need the picture as large as it is, and serve those that stretch it too.
    if (preserveNaturalSize || !wholePictures.has(key))
      wholePictures.set(key, { fill, options: preserveNaturalSize ? {} : size });
  }
  await Promise.all(
    Array.from(wholePictures, ([key, { fill, options }]) =>
      decode(key, fill, chartImageFillPixelTransform(fill), options),
    ),
  );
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
    const wanted = new Map(
      found.map((one) => [chartFillRenderedSizeKey(one.fill, none, one.occurrence), one]),
    );
    for (const key of pictures.keys()) wanted.delete(key);
    if (wanted.size === 0) break;
    sized += wanted.size;
    assertChartFillRenderedSizeCount(sized);
    await Promise.all(
      Array.from(wanted, ([key, { fill, occurrence }]) =>
        decode(key, fill, chartImageFillPixelTransform(fill, none, occurrence), occurrence),
      ),
    );
  }
  const lookup = usages.length > 0 ? chartImageFillStoreLookup(pictures) : none;
  return (context, rect, unitsPerPoint) =>
    renderChart(context, chart, rect, unitsPerPoint, 0, none, none, lookup, none, regionalFormat);
}
