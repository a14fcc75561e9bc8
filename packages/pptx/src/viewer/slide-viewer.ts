// Shows one slide at a time, on a canvas that stays its caller's.

import { supersedePaints } from "@orvane/core/canvas/paint-turns";
import { CanvasHostWrapper } from "@orvane/core/viewer/canvas-host";
import { createTextLayers } from "@orvane/core/viewer/overlay-layers";
import {
  nearestVisibleIndex,
  nextVisibleIndex,
  VisibleIndexNotifier,
} from "@orvane/core/viewer/visible-index";
import {
  clampZoom,
  fitZoom,
  type ZoomFit,
  zoomInStep,
  zoomOutStep,
} from "@orvane/core/viewer/zoom-steps";
import type { PptxPresentation } from "../deck/pptx-presentation.ts";
import { DeckViewer, type SlideSurface } from "./deck-viewer.ts";
import type { HiddenSlideMode } from "./shown-slides.ts";
import type { SlideFinder } from "./slide-finder.ts";
import { SlideMedia } from "./slide-media.ts";
import { createSlidePainter, type SlidePainter } from "./slide-painter.ts";
import type { SlideSelection } from "./slide-selection.ts";
import { createSlideSlot, releaseMedia, type SlideSlot } from "./slide-slot.ts";
import { naturalSlideSize } from "./slide-stack.ts";
import type { SlideViewerOptions } from "./viewer-options.ts";

export interface PptxViewerOptions extends SlideViewerOptions {
  /** Also told when more slides have been read. */
  readonly onSlideChange?: (slide: number, slideCount: number, layoutComplete: boolean) => void;
}

/** Of a canvas that has none. */
const usualWidth = 960;

export class PptxViewer extends DeckViewer<PptxViewerOptions> {
  readonly canvasElement: HTMLCanvasElement;
  protected readonly surface: SlideSurface;
  protected readonly finder: SlideFinder;
  protected readonly selection: SlideSelection;
  readonly #host: CanvasHostWrapper;
  readonly #slot: SlideSlot;
  /** The slot, under the slide that it shows. */
  readonly #slots = new Map<number, SlideSlot>();
  readonly #painter: SlidePainter;
  readonly #notices: VisibleIndexNotifier;
  #slide = 0;
  /** Until it is set, the slide is as wide as the canvas was. */
  #scale: number | undefined;
  #hiddenMode: HiddenSlideMode;
  /** Counts what the reader asks for; whatever was asked for before has no effect. */
  #request = 0;

  /** A borrowed deck stays its lender's; see `fromPresentation`. */
  constructor(
    canvas: HTMLCanvasElement,
    options: PptxViewerOptions = {},
    borrowed?: PptxPresentation,
  ) {
    super("PptxViewer", options, borrowed);
    const { enableTextSelection = false, enableElementSelection } = options;
    this.canvasElement = canvas;
    this.#hiddenMode = options.hiddenSlideMode ?? "show";
    this.#host = new CanvasHostWrapper(canvas, {
      wrapperCssText: "position:relative;display:inline-block;vertical-align:top",
      forceDisplayBlock: true,
    });
    const { wrapper } = this.#host;
    const layers = createTextLayers(wrapper, enableTextSelection);
    this.#slot = createSlideSlot({ wrapper, canvas, ...layers }, enableElementSelection);
    const width = () => this.#width();
    const height = () => this.#height();
    const slots = () => this.#slots;
    this.surface = { wrapper, scrollHost: wrapper, slots, width, height };
    this.finder = this.createFinder({
      beforeSearch: () => {},
      isSearched: (slide) => !this.#isLeftOut(slide) || this.visibleSlideCount === 0,
      reveal: (slide) => {
        if (slide !== this.#slide) this.followLink(slide, false);
      },
    });
    this.selection = this.createSelection();
    this.#painter = createSlidePainter(
      {
        errors: this.errors,
        shadow: false,
        deck: () => this.deck,
        slots,
        epoch: () => 0,
        scale: () => this.getScale(),
        width,
        hiddenMode: () => this.#hiddenMode,
        readFailure: () => undefined,
        wantsRuns: () => this.finder.isActive,
        onPainted: (slide, slot, runs) => this.commitText(slide, slot, runs),
      },
      options,
    );
    this.#notices = new VisibleIndexNotifier((...notice) => options.onSlideChange?.(...notice));
    if (borrowed) this.follow(borrowed);
  }

  /** A viewer of a deck that is loaded already; it shows nothing until it is asked to. */
  static fromPresentation(
    canvas: HTMLCanvasElement,
    presentation: PptxPresentation,
    options?: PptxViewerOptions,
  ): PptxViewer {
    return new PptxViewer(canvas, options, presentation);
  }

  get slideIndex(): number {
    return this.#slide;
  }

  /** The speaker's. */
  getNotes(index: number): string | undefined {
    return this.deck?.getNotes(index);
  }

  /** In place of a slide that is left out, shows the nearest one. */
  goToSlide(index: number): Promise<void> {
    return this.#show(() => this.#nearestShown(index, false));
  }

  nextSlide(): Promise<void> {
    return this.#turn(1);
  }

  prevSlide(): Promise<void> {
    return this.#turn(-1);
  }

  renderCurrentSlide(): Promise<void> {
    return this.#show(async () => this.#slide);
  }

  get hiddenSlideMode(): HiddenSlideMode {
    return this.#hiddenMode;
  }

  async setHiddenSlideMode(mode: HiddenSlideMode): Promise<void> {
    this.assertAlive();
    if (mode === "skip" || this.#hiddenMode === "skip") this.finder.clear();
    this.#hiddenMode = mode;
    await this.goToSlide(this.#slide);
  }

  getScale(): number {
    const naturalWidth = naturalSlideSize(this.deck).contentWidth;
    return this.#scale ?? (naturalWidth > 0 ? this.#width() / naturalWidth : 1);
  }

  async setScale(scale: number): Promise<void> {
    const { zoomMin = 0.1, zoomMax = 4, onScaleChange } = this.options;
    const previous = this.getScale();
    const next = clampZoom(scale, zoomMin, zoomMax);
    this.#scale = next;
    await this.renderCurrentSlide();
    if (next !== previous) onScaleChange?.(next);
  }

  zoomIn(): Promise<void> {
    return this.setScale(zoomInStep(this.getScale()));
  }

  zoomOut(): Promise<void> {
    return this.setScale(zoomOutStep(this.getScale()));
  }

  fitWidth(): Promise<void> {
    return this.#fit("width");
  }

  fitPage(): Promise<void> {
    return this.#fit("page");
  }

  protected open(): Promise<void> {
    return this.goToSlide(0);
  }

  protected clear(): void {
    this.#request++;
    this.#slots.clear();
    releaseMedia(this.#slot);
  }

  protected onSlidesRead(): void {
    if (this.#slots.has(this.#slide)) this.#notify();
  }

  protected followLink(slide: number, backwards: boolean): void {
    this.#show(() => this.#nearestShown(slide, backwards)).catch((error) =>
      this.errors.report(error),
    );
  }

  protected leavePage(): void {
    this.clear();
    supersedePaints(this.canvasElement);
    this.#host.restore();
  }

  #width(): number {
    const { contentWidth } = naturalSlideSize(this.deck);
    if (this.#scale !== undefined && contentWidth > 0) {
      return Math.round(contentWidth * this.#scale);
    }
    return this.options.width ?? (this.canvasElement.offsetWidth || usualWidth);
  }

  #height(): number {
    const { contentWidth, contentHeight } = naturalSlideSize(this.deck);
    return contentWidth > 0 ? Math.round((contentHeight * this.#width()) / contentWidth) : 0;
  }

  async #fit(fit: ZoomFit): Promise<void> {
    const parent = this.#host.wrapper.parentElement;
    if (!parent) return;
    const { clientWidth: containerWidth, clientHeight: containerHeight } = parent;
    const zoom = fitZoom({ ...naturalSlideSize(this.deck), containerWidth, containerHeight }, fit);
    if (zoom > 0) await this.setScale(zoom);
  }

  #turn(step: 1 | -1): Promise<void> {
    return this.#show(async () => {
      const slide = await this.#nearestShown(this.#slide + step, step < 0);
      return this.#isLeftOut(slide) ? this.#slide : slide;
    });
  }

  #isLeftOut(slide: number): boolean {
    return this.#hiddenMode === "skip" && (this.deck?.isHidden(slide) ?? false);
  }

  /** Prefers the slides after a hidden one, unless the reader goes backwards. */
  async #nearestShown(index: number, backwards: boolean): Promise<number> {
    const { deck, slideCount } = this;
    const wanted = Math.min(Math.max(index, 0), slideCount - 1);
    if (!deck || this.#hiddenMode !== "skip") return wanted;
    // Slides do not tell that they are hidden before they are read.
    await this.#waitFor(deck, wanted);
    if (!deck.isHidden(wanted)) return wanted;
    await this.#waitFor(deck, slideCount - 1);
    const isHidden = (slide: number) => deck.isHidden(slide);
    const from = backwards ? nextVisibleIndex(wanted, -1, isHidden, slideCount) : wanted;
    return nearestVisibleIndex(from, isHidden, slideCount);
  }

  #waitFor(deck: PptxPresentation, slide: number): Promise<boolean> {
    this.#slot.loading.setLoading(slide >= deck.availableSlideCount);
    return this.whenRead(deck, slide);
  }

  async #show(choose: () => Promise<number>): Promise<void> {
    const { deck } = this;
    if (!deck || deck.slideCount === 0) return;
    const request = ++this.#request;
    const isCurrent = () => request === this.#request;
    try {
      const slide = await choose();
      if (!isCurrent() || !(await this.#waitFor(deck, slide)) || !isCurrent()) return;
      const isOther = slide !== this.#slide;
      if (isOther) this.selection.clearElementContext();
      this.#slide = slide;
      await this.#paint(deck, slide);
      if (!isCurrent()) return;
      this.#notices.resetIndex();
      this.#notify();
      if (isOther) this.selection.emitChange();
    } catch (error) {
      if (isCurrent()) throw error;
    } finally {
      if (isCurrent()) this.#slot.loading.setLoading(false);
    }
  }

  async #paint(deck: PptxPresentation, slide: number): Promise<void> {
    const slot = this.#slot;
    releaseMedia(slot);
    this.#slots.clear();
    this.#slots.set(slide, slot);
    slot.shownSlide = slide;
    const [width, height] = [this.#width(), this.#height()];
    Object.assign(this.canvasElement.style, { width: `${width}px`, height: `${height}px` });
    await this.#painter.render(slide, slot, false);
    if (this.options.enableMediaPlayback && this.#slots.has(slide)) {
      slot.media = new SlideMedia(deck, slide, slot.wrapper, (error) => this.errors.report(error));
    }
  }

  #notify(): void {
    this.#notices.publish({ topIndex: this.#slide }, this.slideCount, this.layoutComplete);
  }
}
