// Shows all slides of a deck in one list that scrolls and zooms.

import { PartFailureDispatcher } from "@orvane/core/errors/part-failure-dispatcher";
import { normalizeErrorPlaceholder } from "@orvane/core/errors/placeholder-option";
import { DocumentOwner } from "@orvane/core/viewer/document-owner";
import { ErrorRouter } from "@orvane/core/viewer/error-router";
import type { WaitList } from "@orvane/core/viewer/slot-pool";
import type { FindOptions } from "@orvane/core/viewer/text-matcher";
import { ViewerLoader } from "@orvane/core/viewer/viewer-loader";
import type { ScrollOptions } from "@orvane/core/viewer/viewport-navigator";
import { VisibleIndexNotifier, visibleCount } from "@orvane/core/viewer/visible-index";
import type { ResourceMetrics } from "@orvane/core/worker/resource-metrics";
import {
  PptxPresentation,
  type SlideFailure,
  type SlidePublication,
} from "../deck/pptx-presentation.ts";
import type { SlideTextRunReport } from "../paint/element-text-run.ts";
import type { HiddenSlideMode } from "./shown-slides.ts";
import {
  elementSelectionContext,
  readPptxTextSelectionContext,
  type SelectionContextOptions,
  type SlideSelectionContext,
} from "./slide-context.ts";
import { SlideFinder, type SlideMatch } from "./slide-finder.ts";
import { hyperlinkHandler } from "./slide-hyperlinks.ts";
import { SlideList, type SlideListOptions } from "./slide-list.ts";
import { createSlideSelection, type SlideSelection } from "./slide-selection.ts";
import type { SlideSlot } from "./slide-slot.ts";
import { buildPptxTextLayer, type SlideHyperlink } from "./slide-text-layer.ts";

export interface PptxScrollViewerOptions extends SlideListOptions {
  /** Also told when more slides have been read. */
  readonly onVisibleSlideChange?: (
    topSlide: number,
    slideCount: number,
    layoutComplete: boolean,
  ) => void;
}

const name = "PptxScrollViewer";

export class PptxScrollViewer {
  readonly #options: PptxScrollViewerOptions;
  readonly #errors: ErrorRouter;
  readonly #failures: PartFailureDispatcher<SlideFailure>;
  readonly #owner: DocumentOwner<PptxPresentation>;
  readonly #loader: ViewerLoader<string | ArrayBuffer, PptxPresentation>;
  readonly #list: SlideList;
  readonly #finder: SlideFinder;
  readonly #selection: SlideSelection;
  readonly #visible: VisibleIndexNotifier;
  #stopFollowing = () => {};
  #isDestroyed = false;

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
    normalizeErrorPlaceholder(options.errorPlaceholder);
    this.#options = options;
    this.#errors = new ErrorRouter(name, options.onError);
    this.#failures = new PartFailureDispatcher(
      name,
      options.onPartFailure,
      ({ slideIndex }) => slideIndex,
    );
    this.#owner = new DocumentOwner(name, borrowed);
    const deck = () => this.#owner.current;
    this.#visible = new VisibleIndexNotifier((...notice) =>
      options.onVisibleSlideChange?.(...notice),
    );
    this.#list = new SlideList(container, options, {
      errors: this.#errors,
      deck,
      wantsRuns: () => this.#finder.isActive,
      onPainted: (slide, slot, runs) => this.#onPainted(slide, slot, runs),
      redrawOutline: (slide, slot) => this.#selection.redrawOutlineForSlot(slide, slot),
      onMounted: () => this.#publishTopSlide(),
    });
    const { viewport, stack, shown } = this.#list;
    const slots = () => this.#list.slots;
    this.#finder = new SlideFinder({
      errors: this.#errors,
      colors: options.findHighlightColors,
      deck,
      slots,
      width: stack.width,
      height: stack.height,
      beforeSearch: () => this.#list.refreshPlaces(),
      isSearched: (slide) => shown.positionOf(slide) !== undefined,
      reveal: (slide) => this.scrollToSlide(slide),
    });
    const selectionHooks = {
      ...viewport,
      deck,
      slots,
      getContext: () => this.getSelectionContext(),
      reportError: (error: unknown) => this.#errors.report(error),
    };
    this.#selection = createSlideSelection(selectionHooks, options);
    this.#loader = this.#createLoader(borrowed !== undefined);
    if (borrowed) {
      this.#follow(borrowed);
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

  /** Ends when the slides in sight are painted. */
  load(source: string | ArrayBuffer): Promise<void> {
    return this.#loader.load(source);
  }

  get slideCount(): number {
    return this.#owner.current?.slideCount ?? 0;
  }

  /** The slides before this index can be shown. */
  get availableSlideCount(): number {
    return this.#owner.current?.availableSlideCount ?? 0;
  }

  /** The slides that are not hidden. */
  get visibleSlideCount(): number {
    const deck = this.#owner.current;
    return deck ? visibleCount((slide) => deck.isHidden(slide), deck.slideCount) : 0;
  }

  get layoutComplete(): boolean {
    return this.#owner.current?.layoutComplete ?? true;
  }

  async waitUntilLayoutComplete(): Promise<void> {
    const deck = this.#owner.current;
    if (deck) await this.#errors.ownBackgroundLifecycle(() => deck.waitUntilLayoutComplete());
  }

  get partFailures(): readonly SlideFailure[] {
    return this.#owner.current?.partFailures ?? [];
  }

  getResourceMetrics(): ResourceMetrics | undefined {
    const deck = this.#owner.current;
    if (!deck) throw new Error("Presentation not loaded");
    return deck.getResourceMetrics();
  }

  get topVisibleSlide(): number {
    return this.#list.topSlide;
  }

  /** In place of a slide that is left out, shows the next one. */
  scrollToSlide(index: number, options?: ScrollOptions): void {
    this.#list.goTo(index, false, options);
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
    this.#assertAlive();
    const previous = this.#list.hiddenMode;
    if (mode === previous) return;
    if (mode === "skip" || previous === "skip") this.#finder.clear();
    const paints: WaitList = [];
    this.#list.setHiddenMode(mode, paints);
    await Promise.all(paints);
  }

  findText(query: string, options?: FindOptions): Promise<SlideMatch[]> {
    return this.#finder.find(query, options);
  }

  findNext(): SlideMatch | undefined {
    return this.#finder.next();
  }

  findPrev(): SlideMatch | undefined {
    return this.#finder.prev();
  }

  clearFind(): void {
    this.#finder.clear();
  }

  /** The selected text, or else the selected element. */
  getSelectionContext(options: SelectionContextOptions = {}): SlideSelectionContext | undefined {
    this.#assertAlive();
    const { wrapper } = this.#list.viewport;
    const { elementContext } = this.#selection;
    return (
      readPptxTextSelectionContext(wrapper, wrapper.ownerDocument.getSelection(), options) ??
      (elementContext && elementSelectionContext(elementContext, options.maxTextCharacters))
    );
  }

  destroy(): void {
    if (this.#isDestroyed) return;
    this.#isDestroyed = true;
    this.#errors.close();
    this.#failures.close();
    this.#stopFollowing();
    this.#finder.destroy();
    this.#selection.destroy();
    this.#list.destroy();
    this.#owner.close();
  }

  #assertAlive(): void {
    if (this.#isDestroyed) throw new Error(`${name} is destroyed`);
  }

  #createLoader(borrowed: boolean): ViewerLoader<string | ArrayBuffer, PptxPresentation> {
    return new ViewerLoader({
      name,
      owner: this.#owner,
      borrowed,
      borrowedMessage:
        "PptxScrollViewer.load() is unsupported on a Viewer created by fromPresentation(); the borrowed presentation is already loaded.",
      destroyed: () => this.#isDestroyed,
      acquire: (source) => PptxPresentation.load(source, this.#options),
      beforeReplace: () => {
        this.#stopFollowing();
        this.#selection.invalidateElementContext(false);
        this.#finder.clear();
        this.#list.clear();
        this.#visible.resetIndex();
      },
      afterReplace: (deck) => this.#follow(deck),
      mountOpeningWindow: () => {
        const opening: WaitList = [];
        this.#list.layOut(opening);
        return Promise.all(opening);
      },
      selectionChanged: () => this.#selection.emitChange(),
    });
  }

  #follow(deck: PptxPresentation): void {
    this.#failures.attach(deck.partFailureLog);
    this.#stopFollowing = deck.publications.subscribe(
      (publication) => this.#onPublication(publication),
      (error) => this.#errors.report(error),
    );
  }

  #onPublication({ error }: SlidePublication): void {
    if (error) {
      this.#errors.reportBackground(error, this.#options.onLayoutComplete !== undefined);
    }
    this.#list.showAvailable(error);
    this.#publishTopSlide();
  }

  #publishTopSlide(): void {
    const topIndex = this.#list.topSlide;
    this.#visible.publish({ topIndex }, this.slideCount, this.layoutComplete);
  }

  #hyperlinkHandler(slide: number): (link: SlideHyperlink) => void {
    const { onHyperlinkClick } = this.#options;
    return hyperlinkHandler(slide, {
      deck: () => this.#owner.current,
      goTo: (target, backwards) => this.#list.goTo(target, backwards),
      onHyperlinkClick,
    });
  }

  #onPainted(
    slide: number,
    slot: SlideSlot,
    runs: readonly SlideTextRunReport[] | undefined,
  ): void {
    if (!runs) return;
    const { stack } = this.#list;
    if (slot.textLayer) {
      const onHyperlink =
        this.#options.enableHyperlinks === false ? undefined : this.#hyperlinkHandler(slide);
      buildPptxTextLayer(slot.textLayer, runs, stack.width(), stack.height(), onHyperlink, slide);
    }
    this.#finder.commitRuns(slide, slot, runs);
  }
}
