// Decks, as the viewers of documents see them: how slides are painted, searched, selected
// and commented.

import { EMU_PER_PIXEL } from "@orvane/core/drawingml/emu";
import { createLazyLoader } from "@orvane/core/lazy-module";
import type { Slide } from "@orvane/core/models/slide";
import type { SlotRender } from "@orvane/core/viewer/canvas-slot-renderer";
import type {
  DocumentFormat,
  LinkTarget,
  RunLooks,
  SelectionContextOptions,
  ShownUnit,
} from "@orvane/core/viewer/document-format";
import type { FindHighlight } from "@orvane/core/viewer/find-controller";
import type { MeasureFactory } from "@orvane/core/viewer/find-highlights";
import type { UnitSlot } from "@orvane/core/viewer/page-slot";
import type { ContentSize } from "@orvane/core/viewer/zoom-steps";
import type { TableExtents } from "@orvane/drawing/paint/element-hit";
import type { SlideTextRunReport } from "@orvane/drawing/paint/element-text-run";
import type { TableExtent } from "@orvane/drawing/paint/paint-table";
import { PptxPresentation, type SlideFailure } from "../deck/pptx-presentation.ts";
import { isBackwardJump } from "../deck/slide-links.ts";
import { normalizeSlideDim } from "./hidden-slide-dim.ts";
import { createSlideLoadingIndicator } from "./loading-indicator.ts";
import type { HiddenSlideMode } from "./shown-slides.ts";
import { slideCommentFormat } from "./slide-comments.ts";
import {
  elementSelectionContext,
  MAX_ELEMENT_CONTEXT_CHARACTERS,
  readPptxTextSelectionContext,
  type SlideElementContext,
} from "./slide-context.ts";
import { buildPptxHighlightLayer } from "./slide-highlight-layer.ts";
import { SlideMedia } from "./slide-media.ts";
import {
  locateSlideRuns,
  looksOnSlide,
  slideAsideOf,
  startsSlidePassage,
  textBetweenOnSlide,
} from "./slide-reading.ts";
import { buildTextLayerInSlices } from "./slide-text-layer.ts";
import type { SlideLink, SlideLocation, SlideTypes } from "./slide-types.ts";
import { checkHitTolerance, type SlideViewerOptions } from "./viewer-options.ts";

type ErrorListener = (error: unknown) => void;

/**
 * Read through `loaded?.` below: until the module is there, hit tests, links and outlines give
 * undefined, and no element counts as covered. `loadHits` hands out the loading.
 */
const hits = createLazyLoader(() => import("./slide-hits.ts"));

/**
 * Answers for decks what a viewer of documents asks. It holds no deck; the methods that need one
 * are given it. What lasts between calls are the options, `hiddenMode` and the table extents,
 * which `paint` leaves behind for `hitTest`, `linkAt` and the check for covered elements.
 */
export class SlideFormat implements DocumentFormat<SlideTypes> {
  readonly missingMessage = "Presentation not loaded";
  /**
   * Read at every `paint`, so a new value shows on a slide when that slide is next painted.
   */
  hiddenMode: HiddenSlideMode;
  readonly #options: SlideViewerOptions;
  /**
   * In CSS pixels on the screen; `#placeOn` turns it into EMU for the width at which the slide is
   * shown.
   */
  readonly #tolerancePx: number;
  /** Clicks have to find tables wherever they were painted. */
  readonly #tables = new WeakMap<Slide, TableExtents>();

  constructor(options: SlideViewerOptions) {
    this.#options = options;
    this.#tolerancePx = checkHitTolerance(options);
    this.hiddenMode = options.hiddenSlideMode ?? "show";
  }

  load(source: string | ArrayBuffer): Promise<PptxPresentation> {
    return PptxPresentation.load(source, this.#options);
  }

  unitCount({ slideCount }: PptxPresentation): number {
    return slideCount;
  }

  sizeOf({ slideWidth, slideHeight }: PptxPresentation): ContentSize {
    // The size at a zoom of 1. At 96 pixels to the inch, a width of 9,144,000 EMU comes to 960
    // pixels.
    return {
      contentWidth: slideWidth / EMU_PER_PIXEL,
      contentHeight: slideHeight / EMU_PER_PIXEL,
    };
  }

  /** A slide that will not come is painted with the reason. */
  contentOf(deck: PptxPresentation, slide: number): Slide | Error | undefined {
    // The slide goes first, so one that was read still shows after a failure. Undefined means that
    // there is neither slide nor failure so far.
    return deck.slideAt(slide) ?? deck.layoutFailure;
  }

  async paint(
    deck: PptxPresentation,
    { unit, content, canvas, width, height, dpr, area }: SlotRender,
    onRun: ((run: SlideTextRunReport) => void) | undefined,
    onPictureFailure: (error: unknown) => void,
  ): Promise<void> {
    // `missingSlide` makes a new object at each paint, so extents that are filed under it are not
    // found by way of `deck.slideAt`.
    const slide = content instanceof Error ? missingSlide(unit, content) : (content as Slide);
    const { errorPlaceholder, imageResources, hiddenSlideDim } = this.#options;
    const isDimmed = this.hiddenMode === "dim" && slide.hidden;
    // Filled under the element's index while the slide is painted. Until the paint reports that it
    // is complete, clicks go by the extents of the paint before.
    const tables = new Map<number, TableExtent>();
    const options = {
      width,
      height,
      dpr,
      area,
      errorPlaceholder,
      imageResources,
      onPictureFailure,
      dim: isDimmed ? normalizeSlideDim(hiddenSlideDim) : undefined,
      onTableExtent: (index: number, extent: TableExtent) => tables.set(index, extent),
      // The key is the slide object and not its number, so slides of two decks cannot be mixed up,
      // and the extents go when the slide does.
      onPaintComplete: () => this.#tables.set(slide, tables),
    };
    await deck.paintSlide(canvas, slide, options, onRun);
  }

  collectRuns(deck: PptxPresentation, slide: number, width: number) {
    return deck.collectSlideRuns(slide, width);
  }

  looksOf(deck: PptxPresentation, run: SlideTextRunReport, slide: number): RunLooks {
    return looksOnSlide(run, deck.slideAt(slide), slide);
  }

  /**
   * These three use nothing of the format's own state, so the functions serve as they are.
   */
  readonly startsPassage = startsSlidePassage;
  readonly asideOf = slideAsideOf;
  readonly textBetween = textBetweenOnSlide;

  locateRuns(
    _deck: PptxPresentation,
    shown: ShownUnit,
    runs: readonly SlideTextRunReport[],
    measure: MeasureFactory,
  ) {
    return locateSlideRuns(shown, runs, measure);
  }

  locationOf(slide: number): SlideLocation {
    return { slide };
  }

  failuresOf({ partFailureLog }: PptxPresentation) {
    return partFailureLog;
  }

  /**
   * Failures of the same slide share a key.
   */
  failureKey({ slideIndex }: SlideFailure): number {
    return slideIndex;
  }

  /**
   * The label is read when the indicator is made: fields are set up before the constructor's body
   * has assigned `#options`.
   */
  readonly createLoading = (wrapper: HTMLElement) =>
    createSlideLoadingIndicator(wrapper, this.#options.loadingLabel);
  readonly comments = slideCommentFormat;
  readonly textContext = readPptxTextSelectionContext;
  readonly loadHits = hits.load;

  buildTextLayer(
    deck: PptxPresentation,
    layer: HTMLElement,
    { unit, width, height }: ShownUnit,
    runs: readonly SlideTextRunReport[],
    _measure: MeasureFactory,
    onLink: ((link: SlideLink, words: string) => void) | undefined,
  ): Promise<void> {
    // Runs at the pointer event and not when the layer is built, so it goes by the elements and
    // table extents of that moment.
    const isCovered = (element: number, event: MouseEvent) =>
      this.#isCovered(deck, unit, element, layer, event);
    return buildTextLayerInSlices(layer, runs, width, height, onLink, unit, deck, isCovered);
  }

  buildHighlightLayer(
    _deck: PptxPresentation,
    layer: HTMLElement,
    { width, height }: ShownUnit,
    runs: readonly SlideTextRunReport[],
    highlights: readonly FindHighlight[],
    measure: MeasureFactory,
  ): void {
    // Where the option is not set, the defaults of the layer's builder apply.
    const { findHighlightColors } = this.#options;
    buildPptxHighlightLayer(layer, runs, highlights, width, height, measure, findHighlightColors);
  }

  /**
   * Gives a `unit` when the link leads to a slide of this deck. External links, and internal ones
   * that resolve to nothing, come back as they were. The slide that holds the link is needed
   * because a reference may be relative to it, as to the next slide.
   */
  findTarget(deck: PptxPresentation, link: SlideLink, slide: number): LinkTarget<SlideLink> {
    if (link.kind === "external") return { link };
    const slideIndex = deck.resolveInternalTarget(link.ref, slide);
    if (slideIndex === undefined) return { link };
    return { link: { ...link, slideIndex }, unit: slideIndex, backwards: isBackwardJump(link.ref) };
  }

  /**
   * Takes `x` and `y` as fractions of the slide, so 0.5 and 0.5 are its middle. The element's text
   * is cut to a fixed maximum here; a caller's own limit comes in with `elementContext`.
   */
  hitTest(
    deck: PptxPresentation,
    slot: UnitSlot,
    x: number,
    y: number,
  ): SlideElementContext | undefined {
    const { point, tolerance } = this.#placeOn(deck, slot, x, y);
    const options = { tolerance, maxTextCharacters: MAX_ELEMENT_CONTEXT_CHARACTERS };
    const extents = this.#extentsOn(deck, slot.unit);
    return hits.loaded?.hitTestSlideElement(deck, slot.unit, point, options, extents);
  }

  linkAt(deck: PptxPresentation, slot: UnitSlot, x: number, y: number): SlideLink | undefined {
    const { point, tolerance } = this.#placeOn(deck, slot, x, y);
    // A slide that has not been read counts as empty, so no link is found on it.
    const elements = deck.slideAt(slot.unit)?.elements ?? [];
    const extents = this.#extentsOn(deck, slot.unit);
    return hits.loaded?.clickedElement(elements, point, tolerance, extents)?.hyperlink;
  }

  outline(deck: PptxPresentation, slide: number, element: SlideElementContext) {
    return hits.loaded?.elementOutlineOn(deck, slide, element);
  }

  /** Whether the pointer is on something that lies over the element. The layer fills the slide. */
  #isCovered(
    deck: PptxPresentation,
    slide: number,
    element: number,
    layer: HTMLElement,
    { clientX, clientY }: MouseEvent,
  ): boolean {
    const { left, top, width, height } = layer.getBoundingClientRect();
    // From pixels in the layer to EMU on the slide: 200 pixels from the left of a layer 800 wide
    // are a quarter of the width, or 2,286,000 of 9,144,000 EMU.
    const point = {
      x: ((clientX - left) / width) * deck.slideWidth,
      y: ((clientY - top) / height) * deck.slideHeight,
    };
    const elements = deck.slideAt(slide)?.elements ?? [];
    const extents = this.#extentsOn(deck, slide);
    return hits.loaded?.isCoveredAt(elements, element, point, extents) ?? false;
  }

  mediaOn(deck: PptxPresentation, slide: number, host: HTMLElement, onError: ErrorListener) {
    // Each call adds another layer of buttons to the host. It belongs to the caller, whose
    // `destroy` takes it away again.
    return new SlideMedia(deck, slide, host, {
      labels: this.#options.mediaLabels,
      isCovered: (element, layer, event) => this.#isCovered(deck, slide, element, layer, event),
      onError,
    });
  }

  /**
   * Undefined for a slide that has not been read, or whose painting has not yet been completed.
   * Hit tests then do without the painted sizes of tables.
   */
  #extentsOn(deck: PptxPresentation, slide: number): TableExtents | undefined {
    const shown = deck.slideAt(slide);
    return shown && this.#tables.get(shown);
  }

  /** The place is given in EMU. */
  #placeOn(
    { slideWidth, slideHeight }: PptxPresentation,
    { canvas }: UnitSlot,
    x: number,
    y: number,
  ) {
    const { width } = canvas.getBoundingClientRect();
    // The canvas is measured for the tolerance alone, since the point comes in fractions. With 4
    // pixels on a canvas 800 wide and a slide of 9,144,000 EMU, this gives 45,720 EMU.
    const tolerance = (this.#tolerancePx / width) * slideWidth;
    return { point: { x: x * slideWidth, y: y * slideHeight }, tolerance };
  }

  elementContext(
    element: SlideElementContext,
    { maxTextCharacters }: SelectionContextOptions,
  ): SlideElementContext {
    return elementSelectionContext(element, maxTextCharacters);
  }
}

/**
 * Stands in for a slide that could not be had, and carries the reason as `parseError`. The index
 * counts from 0 and the number from 1: index 4 is slide 5.
 */
function missingSlide(index: number, { message: parseError }: Error): Slide {
  return { index, slideNumber: index + 1, parseError, elements: [], elementSources: [] };
}
