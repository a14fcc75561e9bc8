// A chart, ready to be painted: with the pictures that fill its parts, and with the renderers
// that only some kinds need. Pictures with effects look different at each size, and only
// painting the chart tells the sizes: it is painted out of sight until it asks for no picture
// that is not there.

import type { Context2d } from "../canvas/context-2d.ts";
import type { ImageFill, Rect } from "../drawingml/drawing-records.ts";
import { applyChartFontSubstitutions, chartFontFamilies } from "../fonts/chart-font-families.ts";
import { type FindFaceNames, prepareFaces } from "../fonts/face-names.ts";
import type { AcquireOptions } from "../image/acquire-image.ts";
import type { ImageLoader } from "../image/fetch-picture.ts";
import { decodePicture } from "../image/shown-pictures.ts";
import type { PaintedWords } from "../painted-words.ts";
import type { ChartModel } from "./chart-model.ts";
import { collectChartPaintTexts } from "./chart-paint-texts.ts";
import type { ChartHost } from "./chart-pictures.ts";
import { chartInWords } from "./chart-words.ts";
import type { CustomChartRenderer } from "./classic/render-chart.ts";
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

/**
 * Renderers that the embedding page brings. Each may leave a chart to the next, and at last
 * to those that come along.
 */
export interface ChartRenderers {
  readonly threeD?: CustomChartRenderer | undefined;
  readonly regionMap?: CustomChartRenderer | undefined;
  readonly chartEx?: CustomChartRenderer | undefined;
}

export interface ChartSources extends ChartRenderers, Pick<AcquireOptions, "tiff" | "svgDecoder"> {
  /** Loads the pictures in the chart; without it they are missing. */
  readonly fetchImage: ImageLoader | undefined;
  readonly regionalFormat?: string | undefined;
  readonly words?: PaintedWords | undefined;
  readonly faceNames?: FindFaceNames | undefined;
  readonly onFailure?: ((error: unknown) => void) | undefined;
}

export interface ChartSize {
  readonly widthPt: number;
  readonly heightPt: number;
  /** How many pixels of the device one point covers. */
  readonly pixelsPerPt: number;
  /** How many units of the canvas one point covers; 1 when absent. */
  readonly unitsPerPt?: number;
  readonly host?: ChartHost;
}

/** Paints the chart into a rectangle of the size that it was prepared for. */
export type ChartPainter = (context: Context2d, rect: Rect) => void;

export async function prepareChart(
  authored: ChartModel,
  { widthPt, heightPt, pixelsPerPt, unitsPerPt = 1, host }: ChartSize,
  sources: ChartSources,
): Promise<ChartPainter> {
  const { faceNames, regionalFormat, words, onFailure } = sources;
  const fontNeed = {
    families: chartFontFamilies(authored),
    text: collectChartPaintTexts(authored, regionalFormat).join(""),
  };
  const [{ threeD, regionMap, chartEx }, names] = await Promise.all([
    renderersFor(authored, sources),
    prepareFaces([fontNeed], faceNames),
    ensureClassicChartRenderer(),
  ]);
  const chart = applyChartFontSubstitutions(
    words ? chartInWords(authored, words) : authored,
    names,
  );
  const rotation = host?.rotation ?? 0;
  const pictures = new Map<string, ImageBitmap | null>();
  /** A picture that cannot be had is left out of its chart. */
  const decode = async (
    key: string,
    fill: ImageFill,
    change: ReturnType<typeof chartImageFillPixelTransform>,
    size: AcquireOptions,
  ) => {
    try {
      const picture = await decodePicture({ picture: fill, change, size }, sources);
      pictures.set(key, picture?.image ?? null);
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
    const key = chartImageFillHostKey(fill, host);
    // Tiles need the picture as large as it is, and serve those that stretch it too.
    if (preserveNaturalSize || !wholePictures.has(key))
      wholePictures.set(key, { fill, options: preserveNaturalSize ? {} : size });
  }
  await Promise.all(
    Array.from(wholePictures, ([key, { fill, options }]) =>
      decode(key, fill, chartImageFillPixelTransform(fill, host), options),
    ),
  );
  for (let sized = 0; usages.length > 0; ) {
    const found = collectChartFillRenderedSizes(
      chart,
      { x: 0, y: 0, w: widthPt * unitsPerPt, h: heightPt * unitsPerPt },
      unitsPerPt,
      rotation,
      threeD,
      regionMap,
      chartEx,
      chartImageFillStoreLookup(pictures, host, false),
      regionalFormat,
    );
    const wanted = new Map(
      found.map((one) => [chartFillRenderedSizeKey(one.fill, host, one.occurrence), one]),
    );
    for (const key of pictures.keys()) wanted.delete(key);
    if (wanted.size === 0) break;
    sized += wanted.size;
    assertChartFillRenderedSizeCount(sized);
    await Promise.all(
      Array.from(wanted, ([key, { fill, occurrence }]) =>
        decode(key, fill, chartImageFillPixelTransform(fill, host), occurrence),
      ),
    );
  }
  const lookup = usages.length > 0 ? chartImageFillStoreLookup(pictures, host) : undefined;
  return (context, rect) =>
    renderChart(
      context,
      chart,
      rect,
      unitsPerPt,
      rotation,
      threeD,
      regionMap,
      lookup,
      chartEx,
      regionalFormat,
    );
}

/** Those that come along are large, and fetched with the first chart that needs them. */
async function renderersFor(
  { view3D, chartType }: ChartModel,
  { threeD, regionMap, chartEx }: ChartRenderers,
): Promise<ChartRenderers> {
  const isSolid = view3D !== undefined || chartType === "surface";
  const solids = isSolid ? await import("./three-d/three-d-renderer.ts") : undefined;
  const maps =
    chartType === "regionMap" ? await import("./region-map/region-map-renderer.ts") : undefined;
  return {
    threeD: firstOf(threeD, solids?.threeDRenderer),
    regionMap: firstOf(regionMap, maps?.regionMapRenderer),
    chartEx,
  };
}

function firstOf(
  ...renderers: readonly (CustomChartRenderer | undefined)[]
): CustomChartRenderer | undefined {
  const present = renderers.filter((renderer) => renderer !== undefined);
  if (present.length < 2) return present[0];
  return { render: (...chart) => present.some((renderer) => renderer.render(...chart)) };
}
