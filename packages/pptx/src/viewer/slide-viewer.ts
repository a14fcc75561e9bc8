// Shows one slide at a time, on a canvas that stays its caller's.

import type { UnitSlot } from "@orvane/core/viewer/page-slot";
import { UnitViewer, type UnitViewerOptions } from "@orvane/core/viewer/unit-viewer";
import {
  nearestVisibleIndex,
  nextVisibleIndex,
  visibleCount,
} from "@orvane/core/viewer/visible-index";
import type { PptxPresentation } from "../deck/pptx-presentation.ts";
import type { HiddenSlideMode } from "./shown-slides.ts";
import { SlideFormat } from "./slide-format.ts";
import type { SlideMedia } from "./slide-media.ts";
import type { SlideTypes } from "./slide-types.ts";
import type { SlideViewerOptions } from "./viewer-options.ts";

export interface PptxViewerOptions extends SlideViewerOptions, UnitViewerOptions<SlideTypes> {
  /** Called when another slide is shown, and when more slides have been read. */
  readonly onSlideChange?: (slide: number, slideCount: number, layoutComplete: boolean) => void;
}

/** A canvas that has no width is this wide. */
const USUAL_WIDTH = 960;

export class PptxViewer extends UnitViewer<SlideTypes, PptxViewerOptions> {
  readonly #slides: SlideFormat;
  #media: SlideMedia | undefined;

  /** A borrowed deck stays its lender's; see `fromPresentation`. */
  constructor(
    canvas: HTMLCanvasElement,
    options: PptxViewerOptions = {},
    borrowed?: PptxPresentation,
  ) {
    const format = new SlideFormat(options);
    super({
      name: "PptxViewer",
      canvas,
      options,
      format,
      borrowed,
      onUnitChange: options.onSlideChange,
      borrowedMessage:
        "PptxViewer.load() is unsupported on a Viewer created by fromPresentation(); the borrowed presentation is already loaded.",
    });
    this.#slides = format;
  }

  /** A viewer of a deck that is loaded already; it shows nothing until it is asked to. */
  static fromPresentation(
    canvas: HTMLCanvasElement,
    presentation: PptxPresentation,
    options?: PptxViewerOptions,
  ): PptxViewer {
    return new PptxViewer(canvas, options, presentation);
  }

  get slideCount(): number {
    return this.unitCount;
  }

  /** The slides before this index can be shown. */
  get availableSlideCount(): number {
    return this.document?.availableSlideCount ?? 0;
  }

  /** The slides that are not hidden. */
  get visibleSlideCount(): number {
    const { document: deck } = this;
    return deck ? visibleCount((slide) => deck.isHidden(slide), deck.slideCount) : 0;
  }

  get slideIndex(): number {
    return this.currentUnit;
  }

  /** What the speaker wrote below the slide. */
  getNotes(index: number): string | undefined {
    return this.document?.getNotes(index);
  }

  /** Shows the nearest slide if the one that is asked for is left out. */
  goToSlide(index: number): Promise<void> {
    return this.show(() => this.#nearestShown(index, false));
  }

  nextSlide(): Promise<void> {
    return this.#turn(1);
  }

  prevSlide(): Promise<void> {
    return this.#turn(-1);
  }

  renderCurrentSlide(): Promise<void> {
    return this.showAgain();
  }

  get hiddenSlideMode(): HiddenSlideMode {
    return this.#slides.hiddenMode;
  }

  async setHiddenSlideMode(mode: HiddenSlideMode): Promise<void> {
    this.assertAlive();
    if (mode === "skip" || this.hiddenSlideMode === "skip") this.finder.clear();
    this.#slides.hiddenMode = mode;
    await this.goToSlide(this.slideIndex);
  }

  protected override get firstWidth(): number {
    return this.options.width ?? (this.canvasElement.offsetWidth || USUAL_WIDTH);
  }

  protected override open(): Promise<void> {
    return this.goToSlide(0);
  }

  protected override isSearched(slide: number): boolean {
    return !this.#isLeftOut(slide) || this.visibleSlideCount === 0;
  }

  protected override reveal(slide: number, backwards = false): void {
    if (slide === this.slideIndex) return;
    this.show(() => this.#nearestShown(slide, backwards)).catch((error) =>
      this.errors.report(error),
    );
  }

  protected override onShown({ unit, wrapper }: UnitSlot): void {
    const { document: deck, options } = this;
    if (!options.enableMediaPlayback || !deck) return;
    this.#media = this.#slides.mediaOn(deck, unit, wrapper, (error) => this.errors.report(error));
  }

  protected override onCleared(): void {
    this.#media?.destroy();
    this.#media = undefined;
  }

  #turn(step: 1 | -1): Promise<void> {
    return this.show(async () => {
      const slide = await this.#nearestShown(this.slideIndex + step, step < 0);
      return this.#isLeftOut(slide) ? this.slideIndex : slide;
    });
  }

  #isLeftOut(slide: number): boolean {
    return this.hiddenSlideMode === "skip" && (this.document?.isHidden(slide) ?? false);
  }

  /** Prefers the slides after a hidden one, unless the reader goes backwards. */
  async #nearestShown(index: number, backwards: boolean): Promise<number> {
    const { document: deck, slideCount } = this;
    const wanted = Math.min(Math.max(Math.trunc(index) || 0, 0), slideCount - 1);
    if (!deck || this.hiddenSlideMode !== "skip") return wanted;
    // Slides do not tell that they are hidden before they are read.
    await this.waitFor(deck, wanted);
    if (!deck.isHidden(wanted)) return wanted;
    await this.waitFor(deck, slideCount - 1);
    const isHidden = (slide: number) => deck.isHidden(slide);
    const from = backwards ? nextVisibleIndex(wanted, -1, isHidden, slideCount) : wanted;
    return nearestVisibleIndex(from, isHidden, slideCount);
  }
}
