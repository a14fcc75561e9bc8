// Shows all slides of a deck in one list that scrolls and zooms.

import { EMU_PER_PIXEL } from "@orvane/core/drawingml/emu";
import type { Slide } from "@orvane/core/models/slide";
import type { SelectionContextOptions } from "@orvane/core/viewer/document-format";
import type { UnitSlot } from "@orvane/core/viewer/page-slot";
import type { WaitList } from "@orvane/core/viewer/slot-pool";
import type { UnitListOptions } from "@orvane/core/viewer/unit-list";
import { UnitListViewer } from "@orvane/core/viewer/unit-list-viewer";
import type { ScrollOptions } from "@orvane/core/viewer/viewport-navigator";
import { visibleCount } from "@orvane/core/viewer/visible-index";
import type { PptxPresentation } from "../deck/pptx-presentation.ts";
import {
  anchoredElementIds,
  commentIndexOf,
  commentSelectionContext,
  commentTarget,
  pptxCommentId,
} from "./comment-places.ts";
import { type HiddenSlideMode, ShownSlides } from "./shown-slides.ts";
import type { SlideSelectionContext } from "./slide-context.ts";
import { SlideFormat } from "./slide-format.ts";
import type { SlideMedia } from "./slide-media.ts";
import type { SlideTypes } from "./slide-types.ts";
import type { SlideViewerOptions } from "./viewer-options.ts";

export interface PptxScrollViewerOptions extends SlideViewerOptions, UnitListOptions {
  /** How many slides beyond the visible ones can be played; 1 by default. */
  readonly mediaOverscan?: number;
  /** Called when another slide comes in sight, and when more slides have been read. */
  readonly onVisibleSlideChange?: (
    topSlide: number,
    slideCount: number,
    layoutComplete: boolean,
  ) => void;
}

export class PptxScrollViewer extends UnitListViewer<SlideTypes, PptxScrollViewerOptions> {
  readonly #slides: SlideFormat;
  readonly #shown: ShownSlides;
  /** The players of the slides that have some. */
  readonly #media = new Map<UnitSlot, SlideMedia>();
  /** Counts the comments that were asked for; only the last is shown. */
  #navigation = 0;

  /** A borrowed deck stays its lender's; see `fromPresentation`. */
  constructor(
    container: HTMLElement,
    options: PptxScrollViewerOptions = {},
    borrowed?: PptxPresentation,
  ) {
    const format = new SlideFormat(options);
    const places = new ShownSlides();
    super({
      name: "PptxScrollViewer",
      container,
      options,
      format,
      places,
      borrowed,
      onVisibleUnitChange: options.onVisibleSlideChange,
      borrowedMessage:
        "PptxScrollViewer.load() is unsupported on a Viewer created by fromPresentation(); the borrowed presentation is already loaded.",
      canvasMessage:
        "PptxScrollViewer takes a container element (e.g. a <div>), not a <canvas> — the viewer creates and manages its own canvases. Pass a block container; for the single-slide canvas API use PptxViewer.",
    });
    this.#slides = format;
    this.#shown = places;
  }

  /** A viewer of a deck that is loaded already, and that stays the caller's. */
  static fromPresentation(
    container: HTMLElement,
    presentation: PptxPresentation,
    options?: PptxScrollViewerOptions,
  ): PptxScrollViewer {
    const viewer = new PptxScrollViewer(container, options, presentation);
    viewer.relayout();
    return viewer;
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

  get topVisibleSlide(): number {
    return this.list.topUnit;
  }

  /** Shows the next slide if the one that is asked for is left out. */
  scrollToSlide(index: number, options?: ScrollOptions): void {
    this.scrollToUnit(index, options);
  }

  /** Shows a comment and picks it; false when there is none, or it belongs to nothing any more. */
  async goToComment(slide: number, index: number, options?: ScrollOptions): Promise<boolean> {
    this.assertAlive();
    const navigation = ++this.#navigation;
    const { document: deck } = this;
    const isRead = deck && (await this.whenThere(deck, slide).catch(() => false));
    this.assertAlive();
    const comment = isRead ? deck.getComments(slide)[index] : undefined;
    if (!deck || !comment || navigation !== this.#navigation || deck !== this.document)
      return false;
    const elements = deck.elementBounds(slide, anchoredElementIds([comment]));
    const target = commentTarget(comment, elements);
    if (!target || !this.#shown.has(slide)) return false;
    this.list.goToPoint(slide, target.x / EMU_PER_PIXEL, target.y / EMU_PER_PIXEL, options);
    this.list.comments?.setActive({ unit: slide, id: pptxCommentId(slide, index) });
    return true;
  }

  /** The comment that the reader has picked, or else what is selected. */
  override getSelectionContext(
    options: SelectionContextOptions = {},
  ): SlideSelectionContext | undefined {
    const selected = super.getSelectionContext(options);
    const { activeComment } = this;
    if (!activeComment) return selected;
    const { unit: slide, id } = activeComment;
    const index = commentIndexOf(id);
    const comment = this.document?.getComments(slide)[index];
    if (!comment) return selected;
    return commentSelectionContext(comment, slide, index, options.maxTextCharacters);
  }

  /** For when nobody sees the slides any more. */
  pauseMedia(): void {
    for (const media of this.#media.values()) media.pause();
  }

  get hiddenSlideMode(): HiddenSlideMode {
    return this.#slides.hiddenMode;
  }

  /** Ends when the slides that look different are painted. */
  async setHiddenSlideMode(mode: HiddenSlideMode): Promise<void> {
    this.assertAlive();
    const previous = this.#slides.hiddenMode;
    if (mode === previous) return;
    this.#navigation++;
    if (mode === "skip" || previous === "skip") this.finder.clear();
    this.#slides.hiddenMode = mode;
    const { document: deck } = this;
    if (!deck) return;
    if (mode === "dim" || previous === "dim") this.list.unmount((slide) => deck.isHidden(slide));
    this.#shown.update(deck, mode);
    const paints: WaitList = [];
    this.list.layOut(paints);
    await Promise.all(paints);
  }

  override relayout(): void {
    this.#updatePlaces();
    super.relayout();
  }

  protected override open(): Promise<unknown> {
    this.#updatePlaces();
    return super.open();
  }

  protected override clear(): void {
    super.clear();
    this.#shown.forget();
  }

  protected override onUnits(): void {
    // Slides that are hidden lose their place when they are read.
    if (this.#updatePlaces()) this.list.layOut();
    this.list.refresh();
    this.onMounted();
  }

  protected override onMounted(): void {
    super.onMounted();
    this.#syncMedia();
  }

  protected override onRecycled(slot: UnitSlot): void {
    this.#releaseMedia(slot);
  }

  #updatePlaces(): boolean {
    const { document: deck } = this;
    return deck !== undefined && this.#shown.update(deck, this.#slides.hiddenMode);
  }

  #syncMedia(): void {
    const { document: deck } = this;
    const { enableMediaPlayback, mediaOverscan = 1 } = this.options;
    if (!enableMediaPlayback || !deck) return;
    const slots = [...this.list.slots].filter(([slide]) => hasMedia(deck.slideAt(slide)));
    if (slots.length === 0) return;
    const near = this.list.placesNear(mediaOverscan);
    for (const [slide, slot] of slots) {
      const place = this.#shown.nearestPlace(slide);
      if (place < near.start || place > near.end) {
        this.#releaseMedia(slot);
      } else if (!this.#media.has(slot)) {
        const onError = (error: unknown) => this.errors.report(error);
        this.#media.set(slot, this.#slides.mediaOn(deck, slide, slot.wrapper, onError));
      }
    }
  }

  #releaseMedia(slot: UnitSlot): void {
    this.#media.get(slot)?.destroy();
    this.#media.delete(slot);
  }
}

function hasMedia(slide: Slide | undefined): boolean {
  return slide?.elements.some(({ type }) => type === "media") ?? false;
}
