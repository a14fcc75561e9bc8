// What the viewers of slides have in common: the deck that they show, and all that can
// be asked about it. How slides are put on the page is the matter of each viewer.

import { PartFailureDispatcher } from "@orvane/core/errors/part-failure-dispatcher";
import { normalizeErrorPlaceholder } from "@orvane/core/errors/placeholder-option";
import { DocumentOwner } from "@orvane/core/viewer/document-owner";
import { ErrorRouter } from "@orvane/core/viewer/error-router";
import type { FindOptions } from "@orvane/core/viewer/text-matcher";
import { ViewerLoader } from "@orvane/core/viewer/viewer-loader";
import { visibleCount } from "@orvane/core/viewer/visible-index";
import type { ResourceMetrics } from "@orvane/core/worker/resource-metrics";
import { PptxPresentation, type SlideFailure } from "../deck/pptx-presentation.ts";
import type { SlideTextRunReport } from "../paint/element-text-run.ts";
import {
  elementSelectionContext,
  readPptxTextSelectionContext,
  type SelectionContextOptions,
  type SlideSelectionContext,
} from "./slide-context.ts";
import { SlideFinder, type SlideFinderHooks, type SlideMatch } from "./slide-finder.ts";
import { hyperlinkHandler } from "./slide-hyperlinks.ts";
import { createSlideSelection, type SlideSelection } from "./slide-selection.ts";
import type { SlideSlot } from "./slide-slot.ts";
import { buildPptxTextLayer } from "./slide-text-layer.ts";
import type { SlideViewerOptions } from "./viewer-options.ts";

/** The place of a viewer in the page. */
export interface SlideSurface {
  /** Holds everything that the viewer adds. */
  readonly wrapper: HTMLElement;
  /** Where the reader clicks. */
  readonly scrollHost: HTMLElement;
  /** What is on the page, by slide. */
  slots(): ReadonlyMap<number, SlideSlot>;
  /** Of slides as they are shown, in CSS pixels. */
  width(): number;
  height(): number;
}

/**
 * Keeps one deck at a time and passes it through loading, following and teardown; subclasses
 * supply the surface, the finder and the selection. The constructor can't read those three, as
 * subclass fields don't exist until it has returned, so it only hands the loader closures that
 * reach for them later. They must be set before load is called.
 */
export abstract class DeckViewer<Options extends SlideViewerOptions> {
  protected readonly options: Options;
  protected readonly errors: ErrorRouter;
  readonly #name: string;
  readonly #failures: PartFailureDispatcher<SlideFailure>;
  readonly #owner: DocumentOwner<PptxPresentation>;
  readonly #loader: ViewerLoader<string | ArrayBuffer, PptxPresentation>;
  /**
   * Does nothing until a deck is followed, so that replacing or destroying may call it without a
   * check.
   */
  #stopFollowing = () => {};
  #isDestroyed = false;

  protected abstract readonly surface: SlideSurface;
  protected abstract readonly finder: SlideFinder;
  protected abstract readonly selection: SlideSelection;

  protected constructor(name: string, options: Options, borrowed: PptxPresentation | undefined) {
    normalizeErrorPlaceholder(options.errorPlaceholder);
    this.#name = name;
    this.options = options;
    this.errors = new ErrorRouter(name, options.onError);
    // Failures are told apart by slide index.
    const keyOf = ({ slideIndex }: SlideFailure) => slideIndex;
    this.#failures = new PartFailureDispatcher(name, options.onPartFailure, keyOf);
    this.#owner = new DocumentOwner(name, borrowed);
    this.#loader = new ViewerLoader({
      name,
      owner: this.#owner,
      borrowed: borrowed !== undefined,
      borrowedMessage: `${name}.load() is unsupported on a Viewer created by fromPresentation(); the borrowed presentation is already loaded.`,
      destroyed: () => this.#isDestroyed,
      acquire: (source) => PptxPresentation.load(source, options),
      // Lets go of all that belongs to the old deck. Its subscription ends first, so that no late
      // publication reaches the viewer while selection, matches and slides are being taken down.
      beforeReplace: () => {
        this.#stopFollowing();
        this.selection.invalidateElementContext(false);
        this.finder.clear();
        this.clear();
      },
      // The subscription ended in beforeReplace is renewed here for the new deck.
      afterReplace: (deck) => this.follow(deck),
      mountOpeningWindow: () => this.open(),
      selectionChanged: () => this.selection.emitChange(),
    });
  }

  /** Ends when the slides in sight are painted. */
  load(source: string | ArrayBuffer): Promise<void> {
    return this.#loader.load(source);
  }

  get slideCount(): number {
    return this.deck?.slideCount ?? 0;
  }

  /** The slides before this index can be shown. */
  get availableSlideCount(): number {
    return this.deck?.availableSlideCount ?? 0;
  }

  /** The slides that are not hidden. */
  get visibleSlideCount(): number {
    const { deck } = this;
    // Hidden slides are asked of the deck itself, so the number is the same whether the viewer
    // skips them or shows them dimmed.
    return deck ? visibleCount((slide) => deck.isHidden(slide), deck.slideCount) : 0;
  }

  get layoutComplete(): boolean {
    // Without a deck there is no layout to wait for, hence true, while the counts fall back to 0.
    return this.deck?.layoutComplete ?? true;
  }

  async waitUntilLayoutComplete(): Promise<void> {
    const { deck } = this;
    // Waits on the deck held at the time of the call, even if another is loaded meanwhile. Without
    // a deck it ends at once.
    if (deck) await this.errors.ownBackgroundLifecycle(() => deck.waitUntilLayoutComplete());
  }

  get partFailures(): readonly SlideFailure[] {
    return this.deck?.partFailures ?? [];
  }

  getResourceMetrics(): ResourceMetrics | undefined {
    // Unlike the counts, metrics have no fallback: asking before a deck is loaded throws.
    if (!this.deck) throw new Error("Presentation not loaded");
    return this.deck.getResourceMetrics();
  }

  findText(query: string, options?: FindOptions): Promise<SlideMatch[]> {
    return this.finder.find(query, options);
  }

  findNext(): SlideMatch | undefined {
    return this.finder.next();
  }

  findPrev(): SlideMatch | undefined {
    return this.finder.prev();
  }

  clearFind(): void {
    this.finder.clear();
  }

  /** The selected text, or else the selected element. */
  getSelectionContext(options: SelectionContextOptions = {}): SlideSelectionContext | undefined {
    this.assertAlive();
    const { wrapper } = this.surface;
    const { elementContext } = this.selection;
    // Selected text wins over a selected element; the element is only considered when the text
    // reader returns nothing. The limit on characters applies to both.
    return (
      readPptxTextSelectionContext(wrapper, wrapper.ownerDocument.getSelection(), options) ??
      (elementContext && elementSelectionContext(elementContext, options.maxTextCharacters))
    );
  }

  /**
   * A second call does nothing. The flag is set before anything is torn down, so assertAlive
   * already throws for calls made on the way. The owner closes last, because the deck getter reads
   * from it and the finder, the selection and leavePage may still ask for the deck.
   */
  destroy(): void {
    if (this.#isDestroyed) return;
    this.#isDestroyed = true;
    this.errors.close();
    this.#failures.close();
    this.#stopFollowing();
    this.finder.destroy();
    this.selection.destroy();
    this.leavePage();
    this.#owner.close();
  }

  protected get deck(): PptxPresentation | undefined {
    return this.#owner.current;
  }

  protected assertAlive(): void {
    if (this.#isDestroyed) throw new Error(`${this.#name} is destroyed`);
  }

  /**
   * The former subscription must have been stopped before this, since its stop function is
   * overwritten here and could not be reached again.
   */
  protected follow(deck: PptxPresentation): void {
    this.#failures.attach(deck.partFailureLog);
    this.#stopFollowing = deck.publications.subscribe(
      ({ error }) => {
        // The router is also told whether the caller listens for the end of the layout. The
        // subclass hears of the publication in either case, as a failure means that no more slides
        // will come.
        if (error) {
          this.errors.reportBackground(error, this.options.onLayoutComplete !== undefined);
        }
        this.onSlidesRead(error);
      },
      (error) => this.errors.report(error),
    );
  }

  /** Waits for a slide that is still being read; false when it does not come. */
  protected async whenRead(deck: PptxPresentation, slide: number): Promise<boolean> {
    // Indexes start at 0: with 5 slides available, slide 4 is there and slide 5 has to be waited
    // for.
    if (slide < deck.availableSlideCount) return true;
    const arrival = Promise.withResolvers<void>();
    const stop = deck.publications.subscribe(
      ({ availableSlides }) => slide < availableSlides && arrival.resolve(),
      arrival.reject,
    );
    // The end of the layout is the other way out. If reading stops at 5 slides while slide 7 is
    // awaited, its arrival never resolves, and without this the wait would not end.
    const end = deck.waitUntilLayoutComplete();
    const wait = () => Promise.race([arrival.promise, end]);
    // The subscription is ended on success and failure alike, so that waits don't pile up
    // listeners on the deck.
    await this.errors.ownBackgroundLifecycle(wait).finally(stop);
    // Asks the deck again, because the race doesn't tell whether the slide arrived or the layout
    // ended without it.
    return slide < deck.availableSlideCount;
  }

  protected createFinder(
    hooks: Pick<SlideFinderHooks, "beforeSearch" | "isSearched" | "reveal">,
  ): SlideFinder {
    return new SlideFinder({
      ...this.surface,
      ...hooks,
      errors: this.errors,
      colors: this.options.findHighlightColors,
      // A function and not the deck itself, so that one finder serves every deck loaded after
      // another.
      deck: () => this.deck,
    });
  }

  protected createSelection(): SlideSelection {
    return createSlideSelection(
      {
        ...this.surface,
        deck: () => this.deck,
        getContext: () => this.getSelectionContext(),
        reportError: (error) => this.errors.report(error),
      },
      this.options,
    );
  }

  /** Lays the text of a painted slide over it. */
  protected commitText(
    slide: number,
    slot: SlideSlot,
    runs: readonly SlideTextRunReport[] | undefined,
  ): void {
    // Undefined means that there are no runs to lay, and what is there stays as it is. An empty
    // list goes on and is committed like any other.
    if (!runs) return;
    const { enableHyperlinks = true, onHyperlinkClick } = this.options;
    // Links work unless they are switched off; then the text layer gets no handler at all.
    const onHyperlink = enableHyperlinks
      ? hyperlinkHandler(slide, {
          deck: () => this.deck,
          goTo: (target, backwards) => this.followLink(target, backwards),
          onHyperlinkClick,
        })
      : undefined;
    const width = this.surface.width();
    const height = this.surface.height();
    if (slot.textLayer) {
      buildPptxTextLayer(slot.textLayer, runs, width, height, onHyperlink, slide);
    }
    // The finder gets the runs even when the slot has no text layer, so marking matches doesn't
    // depend on text being selectable.
    this.finder.commitRuns(slide, slot, runs);
  }

  /** Shows the beginning of a new deck. */
  protected abstract open(): Promise<unknown>;
  /** Lets go of the slides that are on the page. */
  protected abstract clear(): void;
  /** More slides are there, or, with a failure, no more will come. */
  protected abstract onSlidesRead(failure: Error | undefined): void;
  /**
   * Called when a link in the text leads to another slide; backwards is passed on from the link
   * handler.
   */
  protected abstract followLink(slide: number, backwards: boolean): void;
  /**
   * Called once, from destroy, after the finder and the selection are gone but while the deck is
   * still open.
   */
  protected abstract leavePage(): void;
}
