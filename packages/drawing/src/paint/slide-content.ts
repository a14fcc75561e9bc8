// What a slide shows, from its background to the veil over hidden ones. It is made ready
// as a whole and then painted in one go.

import type { CanvasFrame } from "@orvane/core/canvas/canvas-size";
import type { Context2d } from "@orvane/core/canvas/context-2d";
import { paintApart } from "@orvane/core/canvas/paint-apart";
import { withPatternTransform } from "@orvane/core/canvas/pattern-frame";
import { prepareChart } from "@orvane/core/chart/late-chart";
import type { ChartPainter } from "@orvane/core/chart/prepare-chart";
import type { Fill, Rect } from "@orvane/core/drawingml/drawing-records";
import { EMU_PER_POINT } from "@orvane/core/drawingml/emu";
import { isImageLimitOrEffectError } from "@orvane/core/errors/coded-errors";
import type { FindFaceNames } from "@orvane/core/fonts/face-names";
import { normalizeFamilyKey } from "@orvane/core/fonts/family-key";
import { defaultFontSet } from "@orvane/core/fonts/font-set";
import { createGlyphOracleCache } from "@orvane/core/fonts/glyph-oracle-cache";
import { probeNativeRouteSentinels } from "@orvane/core/fonts/route-sentinels";
import { type FontNeed, loadStandInFonts } from "@orvane/core/fonts/stand-in-fonts";
import { isSymbolFont } from "@orvane/core/fonts/symbol-font";
import { decodePictures, type ShownPictures } from "@orvane/core/image/shown-pictures";
import { paintUnavailableImage } from "@orvane/core/image/unavailable-picture";
import type { ChartElement, Slide } from "@orvane/core/models/slide";
import { once } from "@orvane/core/once";
import { resolveFontFamily } from "../fonts/font-family.ts";
import type { OfficeFontRoutes } from "../fonts/office-fonts.ts";
import { slideDemandedFaces } from "../fonts/slide-font-demand.ts";
import type { SlidePaintContext } from "../slide-paint-context.ts";
import { elementTextBodies } from "../text/element-text-bodies.ts";
import { prepareSlideEquations } from "../text/slide-equations.ts";
import { fillBox } from "./box-fill.ts";
import { PixelAllowance } from "./depth/pixel-allowance.ts";
import type { SlideTextRunReport } from "./element-text-run.ts";
import { ownElements, type ShownElement, withMathFallbacks } from "./math-fallback.ts";
import { paintedTogether, paintGroup } from "./paint-group.ts";
import { paintMedia } from "./paint-media.ts";
import { paintPicture } from "./paint-picture.ts";
import { paintShape } from "./paint-shape.ts";
import { paintTable } from "./paint-table.ts";
import type { PaintedSize } from "./painted-size.ts";
import { picturePlaces } from "./picture-places.ts";
import type { RenderSlideOptions } from "./render-options.ts";
import { diagramTextColor, enterElement, frameOf, type SlidePainting } from "./slide-painting.ts";

/** The frame is that of the canvas, where it isn't the one that the slide was prepared for. */
export type SlidePainter = (context: Context2d, frame?: CanvasFrame) => void;

/**
 * The two belong together: `paint` draws from these very pictures, so they have to stay usable for
 * as long as it may still be called.
 */
export interface PreparedSlide {
  readonly paint: SlidePainter;
  /** Whoever paints it after the lease has ended holds them. */
  readonly pictures: ShownPictures;
}

type OnTextRun = (run: SlideTextRunReport) => void;

/** `owner` is what decoded pictures are kept for. Nothing when the painting was overtaken. */
export async function prepareSlide(
  slide: Slide,
  sheet: PaintedSize,
  options: RenderSlideOptions,
  owner: object,
  isCurrent: () => boolean,
  onTextRun?: OnTextRun,
): Promise<PreparedSlide | undefined> {
  const { math, onPictureFailure } = options;
  // Awaited before the elements are chosen below, where the fallbacks for equations come in.
  if (math) await prepareSlideEquations(slide, math);
  // From here on fonts, pictures, charts and the painting itself all work from this one list, so
  // that what is made ready is what gets painted.
  const shown = math ? withMathFallbacks(slide.elements) : ownElements(slide.elements);
  const charts = shown.flatMap(({ element }) => (element.type === "chart" ? [element] : []));
  // Filled both while things are made ready and while they are painted, and emptied at the end of
  // each painting.
  const failures: unknown[] = [];
  /** Where nobody listens, only pictures that the engine refuses end the painting. */
  const onMissing = (error: unknown) => {
    // With a listener every error is kept for it. Without one, other errors are dropped here and
    // the element is painted without what it lacks, while a kept error is thrown once the slide is
    // painted.
    if (onPictureFailure || isImageLimitOrEffectError(error)) failures.push(error);
  };
  // Only the font routes give a value that is used; the other three are awaited for their effect.
  // `fontNeeds` is called anew for each because a generator can be run through only once.
  const [installedFonts] = await Promise.all([
    findOfficeFonts(slide, shown, options),
    loadStandInFonts(fontNeeds(slide, shown, options)),
    options.fontSources?.ensure?.(fontNeeds(slide, shown, options)),
    prepareSymbolFaces(fontNeeds(slide, shown, options)),
  ]);
  const [pictures, chartPainters] = await Promise.all([
    preparePictures(slide, shown, sheet, options, owner, onMissing),
    prepareCharts(charts, sheet, options, onMissing),
  ]);
  // Asked after the last wait of this function, so that an overtaken painting hands out no
  // painter.
  if (!isCurrent()) return undefined;
  const paint: SlidePainter = (context, frame = sheet.frame) => {
    // Routes that were found replace options of the same name. Without `officeFonts` there is
    // nothing to spread, and the options stay as they are.
    const painting = { ...options, ...installedFonts };
    const content = {
      pictures,
      chartPainters,
      // Unlike `onMissing`, this keeps every error, so without a listener whatever fails during
      // painting is thrown as well.
      onFailure: (error: unknown) => failures.push(error),
    };
    paintSlide(context, slide, shown, { ...sheet, frame }, painting, content, onTextRun);
    // Reported only after the whole slide is painted. `splice(0)` empties the list before the
    // first report, so painting again doesn't repeat old failures. Without a listener the first
    // failure is thrown and the loop ends there.
    for (const failure of failures.splice(0)) {
      if (!onPictureFailure) throw failure;
      onPictureFailure(failure);
    }
  };
  return { paint, pictures };
}

function findOfficeFonts(
  { theme }: Slide,
  shown: readonly ShownElement[],
  { officeFonts, ...options }: RenderSlideOptions,
): Promise<OfficeFontRoutes> | undefined {
  // The theme replaces the options as a whole: where a theme exists but lacks a font, the font of
  // the options isn't used.
  const { majorFont, minorFont } = theme ?? options;
  const bodies = shown.flatMap(({ element }) => elementTextBodies(element));
  return officeFonts?.routesFor(bodies, { themeMajorFont: majorFont, themeMinorFont: minorFont });
}

/** What the deck brings along need not be looked for. */
function* fontNeeds(
  { theme, slideNumber }: Slide,
  shown: readonly ShownElement[],
  options: RenderSlideOptions,
): Generator<FontNeed> {
  const { majorFont: themeMajorFont, minorFont: themeMinorFont } = theme ?? options;
  const { embeddedFontAliases } = options;
  const bodies = shown.flatMap(({ element }) => elementTextBodies(element));
  // Theme fonts are resolved to real names first, because the embedded fonts are looked up by
  // normalised name. The rest of the face is passed on unchanged, with one family to a need.
  for (const { family, ...face } of slideDemandedFaces(bodies, slideNumber)) {
    const name = resolveFontFamily(family, { themeMajorFont, themeMinorFont });
    if (!embeddedFontAliases?.has(normalizeFamilyKey(name))) yield { families: [name], ...face };
  }
}

/** Finds the fonts for the text of charts and metafiles. */
function faceNamesOf({ embeddedFontAliases, fontSources }: RenderSlideOptions): FindFaceNames {
  // The names are read only after `ensure` has finished, so that those it adds are included. The
  // embedded aliases come last in the map and therefore win where both know the same name.
  return async (needs) => {
    await fontSources?.ensure?.(needs);
    return new Map([...(fontSources?.names ?? []), ...(embeddedFontAliases ?? [])]);
  };
}

/**
 * What `paintSlide` draws from. A chart without an entry among the painters could not be made
 * ready and is shown as an unavailable picture.
 */
interface PreparedContent {
  readonly pictures: ShownPictures;
  readonly chartPainters: ReadonlyMap<ChartElement, ChartPainter>;
  readonly onFailure: (error: unknown) => void;
}

async function preparePictures(
  { background }: Slide,
  shown: readonly ShownElement[],
  { width, height, scale, frame }: PaintedSize,
  options: RenderSlideOptions,
  owner: object,
  onFailure: (error: unknown) => void,
): Promise<ShownPictures> {
  const { fetchImage } = options;
  const decoding = { ...options, fetchImage, owner, faceNames: faceNamesOf(options) };
  // Dividing by the scale leads from pixels back to EMU, the unit of the elements' own sizes.
  const slideSize = { width: width / scale, height: height / scale };
  // Device pixels to a point. At a scale of one pixel to a point and a density of 2 this gives 2,
  // so pictures are sized for the sharper screen.
  const pixelsPerPt = scale * EMU_PER_POINT * frame.density;
  const elements = shown.map(({ element }) => element);
  const places = picturePlaces(background, slideSize, elements, pixelsPerPt, options);
  return decodePictures(places, decoding, onFailure);
}

async function prepareCharts(
  charts: readonly ChartElement[],
  { scale, frame }: PaintedSize,
  options: RenderSlideOptions,
  onFailure: (error: unknown) => void,
): Promise<ReadonlyMap<ChartElement, ChartPainter>> {
  // Charts get both measures: units of the scaled context, in which they draw, and device pixels,
  // which are the same times the density.
  const unitsPerPt = scale * EMU_PER_POINT;
  const painters = new Map<ChartElement, ChartPainter>();
  const prepared = charts.map((element) => {
    const size = {
      widthPt: element.width / EMU_PER_POINT,
      heightPt: element.height / EMU_PER_POINT,
      unitsPerPt,
      pixelsPerPt: unitsPerPt * frame.density,
      host: element,
    };
    const { fetchImage } = options;
    const sources = { ...options, fetchImage, faceNames: faceNamesOf(options), onFailure };
    const painter = prepareChart(element.chart, size, sources);
    // Each chart catches its own failure, so one that can't be made ready neither stops the others
    // nor rejects the whole. It just gets no entry in the map.
    return painter.then((paint) => painters.set(element, paint)).catch(onFailure);
  });
  await Promise.all(prepared);
  return painters;
}

/**
 * Kept for the whole module, so that slides painted one after another share it.
 */
const symbolFaces = createGlyphOracleCache();

/** Two fonts of ours, by which `symbolFaces` tells whether the machine has a symbol font. */
const loadSentinels = once(() => probeNativeRouteSentinels(defaultFontSet()));

async function prepareSymbolFaces(needs: Iterable<FontNeed>): Promise<void> {
  // Slides without symbol fonts wait for nothing here. Needs with an empty family name are passed
  // over.
  for (const { families } of needs)
    if (families.some((family) => family && isSymbolFont(family))) await loadSentinels();
}

/**
 * Runs without a wait from the background through the elements in their order to the veil, so
 * later elements cover earlier ones.
 */
function paintSlide(
  context: Context2d,
  slide: Slide,
  shown: readonly ShownElement[],
  { width, height, scale, frame }: PaintedSize,
  options: RenderSlideOptions,
  { pictures, chartPainters, onFailure }: PreparedContent,
  onTextRun: OnTextRun | undefined,
): void {
  const { defaultTextColor, majorFont, minorFont, hlinkColor } = slide.theme ?? options;
  const { tableRowHeightRule, tableCellTextColumns, dim, onTableExtent } = options;
  const paint: SlidePaintContext = {
    ...options,
    dpr: frame.density,
    themeMajorFont: majorFont,
    themeMinorFont: minorFont,
    themeHlinkColor: hlinkColor,
    symbolFaces: symbolFaces.oracleFor(context),
  };
  // Made anew for each painting, so the depth allowance is shared by all elements of this one and
  // nothing is carried over to the next. The text colour is the theme's default, or black where
  // there is none or where `parsedTextChain` is set.
  const painting: SlidePainting = {
    scale,
    paint,
    textColor: options.parsedTextChain ? "#000000" : `#${defaultTextColor ?? "000000"}`,
    slideNumber: slide.slideNumber,
    pictures,
    depthAllowance: new PixelAllowance(),
    tableRowHeightRule,
    tableCellTextColumns,
  };
  const sheet = { x: 0, y: 0, w: width, h: height };
  const paintElement = (
    target: Context2d,
    element: ShownElement["element"],
    index: number | undefined,
    own: SlidePainting,
  ) => {
    switch (element.type) {
      case "shape": {
        // The shape's own fill comes first and the slide's background second, since the first
        // solid one decides. A shape with a gradient on a solid dark background is thus judged by
        // the background, and black text on it turns white.
        const grounds = [element.fill, slide.background];
        const { textColor: usual } = own;
        const textColor = element.inDiagram ? diagramTextColor(usual, grounds) : usual;
        paintShape(target, element, { ...own, textColor });
        break;
      }
      case "picture":
        paintPicture(target, element, own);
        break;
      case "media":
        paintMedia(target, element, own, !options.skipMediaControls);
        break;
      case "table": {
        const extent = paintTable(target, element, own);
        // Told only of tables that grew beyond their given height, and only where the element has
        // an index by which the listener can find it.
        if (index !== undefined && extent.height > element.height) onTableExtent?.(index, extent);
        break;
      }
      case "chart": {
        // Here `frame` is the chart's rectangle in pixels and hides the canvas frame of the same
        // name. Only the rotation is passed on below, so a chart is turned but not mirrored.
        const frame = frameOf(element, scale);
        target.save();
        enterElement(target, { rotation: element.rotation }, frame);
        const paintChart = chartPainters.get(element);
        if (paintChart) paintChart(target, frame);
        else paintUnavailableImage(target, "picture", frame);
        target.restore();
        break;
      }
    }
  };
  withPatternTransform(context, frame.toPixels, () => {
    // When skipped, the white ground is left out too, and whatever the canvas holds shows between
    // the elements.
    if (!options.skipBackground) paintBackground(context, slide.background, sheet, painting);
    for (const { first, members } of paintedTogether(shown)) {
      // A group can pass its own target and callbacks. Those it leaves undefined fall back to the
      // slide's, which is also how elements outside groups are painted.
      const paintMembers = (target: Context2d, tell = onTextRun, onLoss = onFailure) => {
        for (const [member, { element, index }] of members.entries()) {
          // The first number is the position among the shown elements: the second member of a run
          // that starts at 3 gets 4. `elementIndex` instead points into the slide's own list and
          // is absent for elements that have no place there.
          const place = { renderElementIndex: first + member, ...placeOf(slide, index) };
          // Without a listener this stays undefined rather than becoming a function that does
          // nothing. The place is spread last, so it wins over fields of the same name in the run.
          const own: SlidePainting = {
            ...painting,
            onTextRun: tell && ((run) => tell({ ...run, ...place })),
          };
          paintApart(target, () => paintElement(target, element, index, own), onLoss);
        }
      };
      // The first member's group stands for all, as `paintedTogether` has already put together
      // what belongs to one group.
      const group = members[0]?.element.group;
      if (group)
        paintApart(context, () => paintGroup(context, group, scale, paintMembers), onFailure);
      else paintMembers(context);
    }
  });
  if (!dim) return;
  // The veil mixes with what is already there: black at an opacity of 0.4 turns white from 255 to
  // 153. The restore keeps the alpha from reaching later drawing on this context.
  context.save();
  context.globalAlpha = dim.opacity;
  context.fillStyle = dim.color;
  context.fillRect(0, 0, width, height);
  context.restore();
}

function placeOf({ elementSources }: Slide, elementIndex: number | undefined) {
  // An empty object leaves the keys out altogether, so spreading it adds nothing to the run.
  if (elementIndex === undefined) return {};
  return { elementIndex, origin: elementSources[elementIndex]?.origin ?? "slide" };
}

/**
 * What lies behind everything on a slide. Where it is missing or lets light through, the slide is
 * white.
 */
function paintBackground(
  context: Context2d,
  background: Fill | undefined,
  sheet: Rect,
  painting: Pick<SlidePainting, "scale" | "pictures">,
): void {
  // White goes down first, whatever follows, so that a missing or translucent fill has it
  // underneath.
  context.fillStyle = "#FFFFFF";
  context.fillRect(sheet.x, sheet.y, sheet.w, sheet.h);
  // Looked up by the fill object itself, so it has to be the same object that the pictures were
  // made ready with.
  const picture = background && painting.pictures.get(background);
  // Whatever is damaged there must not stand behind the whole slide.
  if (picture && "unavailable" in picture && picture.unavailable !== "picture") {
    paintUnavailableImage(context, picture.unavailable, sheet);
  } else {
    fillBox(context, background, { rotationDeg: 0, flipH: false, flipV: false }, sheet, painting);
  }
}
