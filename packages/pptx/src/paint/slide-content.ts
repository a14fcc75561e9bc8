// What a slide shows, from its background to the veil over hidden ones. It is made ready
// as a whole and then painted in one go.

import { scaling } from "@orvane/core/canvas/affine";
import type { Context2d } from "@orvane/core/canvas/context-2d";
import { withPatternTransform } from "@orvane/core/canvas/pattern-frame";
import type { ChartPictureStore } from "@orvane/core/chart/chart-pictures";
import { ensureClassicChartRenderer } from "@orvane/core/chart/classic-chart-loader";
import { createGlyphOracleCache } from "@orvane/core/fonts/glyph-oracle-cache";
import type { ChartElement, Slide } from "@orvane/core/models/slide";
import type { SlidePaintContext } from "../slide-paint-context.ts";
import { prepareSlideEquations } from "../text/slide-equations.ts";
import { paintBackground } from "./background.ts";
import { chartPicturePlaces, decodeSizedChartPictures } from "./chart-pictures.ts";
import type { SlideTextRunReport } from "./element-text-run.ts";
import { ownElements, type ShownElement, withMathFallbacks } from "./math-fallback.ts";
import { paintChart } from "./paint-chart.ts";
import { paintMedia } from "./paint-media.ts";
import { paintPicture } from "./paint-picture.ts";
import { paintShape } from "./paint-shape.ts";
import { paintTable } from "./paint-table.ts";
import { picturePlaces } from "./picture-places.ts";
import type { RenderSlideOptions } from "./render-options.ts";
import type { Sheet } from "./sheet.ts";
import type { SlidePainting } from "./slide-painting.ts";
import { decodePictures, planSlideImageTargets, type SlidePictures } from "./slide-pictures.ts";

/**
 * Splits the work on a slide into a part that waits and a painter that does not. prepareSlide goes
 * through equations, the chart renderer and the pictures in turn, then returns a closure over the
 * results. When called, the closure paints the background, the elements in their order and the
 * veil. Preparing and painting share one list of shown elements, because decoded pictures are
 * looked up by the objects in it. Pictures that were refused are collected while decoding and
 * reported only after the painting.
 */
export type SlidePainter = (context: Context2d) => void;

type OnTextRun = (run: SlideTextRunReport) => void;

/** `owner` is what decoded pictures are kept for. Nothing when the painting was overtaken. */
export async function prepareSlide(
  slide: Slide,
  sheet: Sheet,
  options: RenderSlideOptions,
  owner: object,
  isCurrent: () => boolean,
  onTextRun?: OnTextRun,
): Promise<SlidePainter | undefined> {
  const { math, onPictureFailure } = options;
  if (math) await prepareSlideEquations(slide, math);
  const shown = math ? withMathFallbacks(slide.elements) : ownElements(slide.elements);
  const charts = shown.flatMap(({ element }) => (element.type === "chart" ? [element] : []));
  // Loaded only for slides with charts, and awaited here because the painter cannot wait for it.
  if (charts.length > 0) await ensureClassicChartRenderer();
  // Saves decoding pictures for a painting that was overtaken meanwhile. The caller has to ask
  // again afterwards, since decoding takes time too.
  if (!isCurrent()) return undefined;
  const pictures = await preparePictures(slide, shown, charts, sheet, options, owner);
  return (context) => {
    paintSlide(context, slide, shown, sheet, options, pictures, onTextRun);
    // Comes after the painting, so a refused picture does not keep the rest of the slide from
    // showing. Without a handler the first failure is thrown and the others are not told.
    for (const failure of pictures.failures) {
      if (!onPictureFailure) throw failure;
      onPictureFailure(failure);
    }
  };
}

interface PreparedPictures {
  readonly pictures: SlidePictures;
  readonly chartPictures: ChartPictureStore;
  /** Pictures that the engine refuses. */
  readonly failures: readonly unknown[];
}

async function preparePictures(
  { background }: Slide,
  shown: readonly ShownElement[],
  charts: readonly ChartElement[],
  { width, height, scale, pixelRatio }: Sheet,
  options: RenderSlideOptions,
  owner: object,
): Promise<PreparedPictures> {
  const { tiff, svgDecoder, imageResources } = options;
  const decoding = { tiff, svgDecoder, imageResources, owner };
  // Scale counts CSS pixels, so the ratio turns it into device pixels: a slide shown 960 wide at a
  // ratio of 2 is decoded for 1920.
  const pixelsPerEmu = scale * pixelRatio;
  // Back to EMU, the unit of the elements. This follows the sheet, so a height that was asked for
  // counts here rather than the slide's own.
  const slideSize = { width: width / scale, height: height / scale };
  const elements = shown.map(({ element }) => element);
  // Pictures inside charts join the same list, so that one plan covers everything that is decoded
  // for the slide.
  const places = [
    ...picturePlaces(background, slideSize, elements, pixelsPerEmu, options),
    ...charts.flatMap((chart) => chartPicturePlaces(chart, pixelsPerEmu, options)),
  ];
  const failures: unknown[] = [];
  const plan = await planSlideImageTargets(places, decoding);
  // Needs the finished plan, which in turn needs every place. The chart pictures follow because
  // they take the decoded pictures, and both steps add to the same failures.
  const pictures = await decodePictures(places, plan, decoding, failures);
  const chartPictures = await decodeSizedChartPictures(
    charts,
    pictures,
    scale,
    options,
    decoding,
    failures,
  );
  return { pictures, chartPictures, failures };
}

/**
 * Kept for the whole module, so it outlives a single painting; each painting asks it for the
 * oracle of its own context.
 */
const symbolFaces = createGlyphOracleCache();

function paintSlide(
  context: Context2d,
  slide: Slide,
  shown: readonly ShownElement[],
  { width, height, scale, pixelRatio }: Sheet,
  options: RenderSlideOptions,
  { pictures, chartPictures }: PreparedPictures,
  onTextRun: OnTextRun | undefined,
): void {
  // A theme replaces the options as a whole: a font that the theme lacks is not looked up in the
  // options.
  const { defaultTextColor, majorFont, minorFont, hlinkColor } = slide.theme ?? options;
  const { tableRowHeightRule, tableCellTextColumns, dim, onTableExtent } = options;
  // The options are spread first so that the fields below win. The ratio is the one the canvas
  // really has, which may differ from the dpr that was asked for.
  const paint: SlidePaintContext = {
    ...options,
    dpr: pixelRatio,
    themeMajorFont: majorFont,
    themeMinorFont: minorFont,
    themeHlinkColor: hlinkColor,
    symbolFaces: symbolFaces.oracleFor(context),
  };
  const painting: SlidePainting = {
    scale,
    paint,
    textColor: options.parsedTextChain ? "#000000" : `#${defaultTextColor ?? "000000"}`,
    slideNumber: slide.slideNumber,
    pictures,
    tableRowHeightRule,
    tableCellTextColumns,
  };
  const sheet = { x: 0, y: 0, w: width, h: height };
  // The same scaling that openCanvas gave the context, set for patterns while the callback runs.
  withPatternTransform(context, scaling(pixelRatio, pixelRatio), () => {
    paintBackground(context, slide.background, sheet, painting);
    for (const [renderElementIndex, { element, index }] of shown.entries()) {
      // Each element gets its own copy, so that its text runs are reported with its place.
      // renderElementIndex counts the shown elements, while index is the place in the slide's own
      // list and may be missing.
      const own: SlidePainting = {
        ...painting,
        onTextRun:
          onTextRun &&
          ((run) => onTextRun({ ...run, renderElementIndex, ...placeOf(slide, index) })),
      };
      switch (element.type) {
        case "shape":
          paintShape(context, element, own);
          break;
        case "picture":
          paintPicture(context, element, own);
          break;
        case "media":
          paintMedia(context, element, own, !options.skipMediaControls);
          break;
        case "table": {
          const extent = paintTable(context, element, own);
          // Told only for tables that grew taller than their element and have a place in the
          // slide's own list.
          if (index !== undefined && extent.height > element.height) onTableExtent?.(index, extent);
          break;
        }
        case "chart":
          paintChart(context, element, scale, options, chartPictures);
          break;
      }
    }
  });
  // Painted last and over the whole sheet, so it dims the background and all elements alike.
  if (!dim) return;
  context.save();
  context.globalAlpha = dim.opacity;
  context.fillStyle = dim.color;
  context.fillRect(0, 0, width, height);
  context.restore();
}

function placeOf({ elementSources }: Slide, elementIndex: number | undefined) {
  if (elementIndex === undefined) return {};
  // An element without a recorded source counts as the slide's own.
  return { elementIndex, origin: elementSources[elementIndex]?.origin ?? "slide" };
}
