// Shows all slides of a deck in one list that scrolls and zooms.

import type { WaitList } from "@orvane/core/viewer/slot-pool";
import type { ScrollOptions } from "@orvane/core/viewer/viewport-navigator";
import { VisibleIndexNotifier } from "@orvane/core/viewer/visible-index";
import type { PptxPresentation } from "../deck/pptx-presentation.ts";
import { anchoredElementIds, commentSelectionContext, commentTarget } from "./comment-places.ts";
import { DeckViewer, type SlideSurface } from "./deck-viewer.ts";
import type { HiddenSlideMode } from "./shown-slides.ts";
import type { SelectionContextOptions, SlideSelectionContext } from "./slide-context.ts";
import type { SlideFinder } from "./slide-finder.ts";
import { SlideList, type SlideListOptions } from "./slide-list.ts";
import type { SlideSelection } from "./slide-selection.ts";

export interface PptxScrollViewerOptions extends SlideListOptions {
  /** Also told when more slides have been read. */
  readonly onVisibleSlideChange?: (
    topSlide: number,
    slideCount: number,
    layoutComplete: boolean,
  ) => void;
}

export class PptxScrollViewer extends DeckViewer<PptxScrollViewerOptions> {
  protected readonly surface: SlideSurface;
  protected readonly finder: SlideFinder;
  protected readonly selection: SlideSelection;
  readonly #list: SlideList;
  readonly #visible: VisibleIndexNotifier;
  /** Counts the comments that were asked for; only the last is shown. */
  #navigation = 0;

  /** A borrowed deck stays its lender's; see `fromPresentation`. */
  constructor(
    container: HTMLElement,
    options: PptxScrollViewerOptions = {},
    borrowed?: PptxPresentation,
  ) {
    if (container.tagName === "CANVAS") {
      throw new Error(
        "PptxScrollViewer takes a container element (e.g. a <div>), not a <canvas> — the viewer creates and manages its own canvases. Pass a block container; for the single-slide canvas API use PptxViewer.",
      );
    }
    super("PptxScrollViewer", options, borrowed);
    this.#visible = new VisibleIndexNotifier((...notice) =>
      options.onVisibleSlideChange?.(...notice),
    );
    this.#list = new SlideList(container, options, {
      errors: this.errors,
      deck: () => this.deck,
      wantsRuns: () => this.finder.isActive,
      onPainted: (slide, slot, runs) => this.commitText(slide, slot, runs),
      redrawOutline: (slide, slot) => this.selection.redrawOutlineForSlot(slide, slot),
      onActiveChange: () => this.selection.invalidateElementContext(),
      onMounted: () => this.#publishTopSlide(),
    });
    const { viewport, stack, shown } = this.#list;
    const { width, height } = stack;
    this.surface = { ...viewport, slots: () => this.#list.slots, width, height };
    this.finder = this.createFinder({
      beforeSearch: () => this.#list.refreshPlaces(),
      isSearched: (slide) => shown.positionOf(slide) !== undefined,
      reveal: (slide) => this.scrollToSlide(slide),
    });
    this.selection = this.createSelection();
    if (borrowed) {
      this.follow(borrowed);
      this.relayout();
    }
  }

  /** A viewer of a deck that is loaded already, and that stays the caller's. */
  static fromPresentation(
    container: HTMLElement,
    presentation: PptxPresentation,
    options?: PptxScrollViewerOptions,
  ): PptxScrollViewer {
    return new PptxScrollViewer(container, options, presentation);
  }

  get topVisibleSlide(): number {
    return this.#list.topSlide;
  }

  /** In place of a slide that is left out, shows the next one. */
  scrollToSlide(index: number, options?: ScrollOptions): void {
    this.#list.goTo(index, false, options);
  }

  /** Shows a comment and picks it; false when there is none, or it belongs to nothing any more. */
  async goToComment(slide: number, index: number, options?: ScrollOptions): Promise<boolean> {
    this.assertAlive();
    const navigation = ++this.#navigation;
    const { deck } = this;
    const isRead = deck && (await this.whenRead(deck, slide).catch(() => false));
    this.assertAlive();
    const comment = isRead ? deck.getComments(slide)[index] : undefined;
    if (!deck || !comment) return false;
    const elements = await deck.getElementBoundsByIds(slide, anchoredElementIds([comment]));
    this.assertAlive();
    const target = commentTarget(comment, elements);
    const isWanted = navigation === this.#navigation && deck === this.deck;
    if (!isWanted || !target || this.#list.shown.positionOf(slide) === undefined) return false;
    this.#list.goToPoint(slide, target, options);
    this.#list.comments.setActive({ slide, index });
    return true;
  }

  /** The comment that the reader has picked, or else what is selected. */
  override getSelectionContext(
    options: SelectionContextOptions = {},
  ): SlideSelectionContext | undefined {
    const selected = super.getSelectionContext(options);
    const { active } = this.#list.comments;
    const comment = active && this.deck?.getComments(active.slide)[active.index];
    if (!comment) return selected;
    return commentSelectionContext(comment, active.slide, active.index, options.maxTextCharacters);
  }

  getScale(): number {
    return this.#list.zoom.getScale();
  }

  setScale(scale: number): void {
    this.#list.zoom.setScale(scale);
  }

  zoomIn(): void {
    this.#list.zoom.zoomIn();
  }

  zoomOut(): void {
    this.#list.zoom.zoomOut();
  }

  fitWidth(): void {
    this.#list.zoom.fit("width");
  }

  fitPage(): void {
    this.#list.zoom.fit("page");
  }

  relayout(): void {
    this.#list.layOut();
  }

  get hiddenSlideMode(): HiddenSlideMode {
    return this.#list.hiddenMode;
  }

  /** Ends when the slides that look different are painted. */
  async setHiddenSlideMode(mode: HiddenSlideMode): Promise<void> {
    this.assertAlive();
    const previous = this.#list.hiddenMode;
    if (mode === previous) return;
    if (mode === "skip" || previous === "skip") this.finder.clear();
    const paints: WaitList = [];
    this.#list.setHiddenMode(mode, paints);
    await Promise.all(paints);
  }

  protected open(): Promise<unknown> {
    const paints: WaitList = [];
    this.#list.layOut(paints);
    return Promise.all(paints);
  }

  protected clear(): void {
    this.#list.clear();
    this.#visible.resetIndex();
  }

  protected onSlidesRead(failure: Error | undefined): void {
    this.#list.showAvailable(failure);
    this.#publishTopSlide();
  }

  protected followLink(slide: number, backwards: boolean): void {
    this.#list.goTo(slide, backwards);
  }

  protected leavePage(): void {
    this.#list.destroy();
  }

  #publishTopSlide(): void {
    const topIndex = this.#list.topSlide;
    this.#visible.publish({ topIndex }, this.slideCount, this.layoutComplete);
  }
}
