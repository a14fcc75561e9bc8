// Finds text in the slides of a viewer and steps through what was found.

import type { ErrorRouter } from "@orvane/core/viewer/error-router";
import { FindController, type FindMatch } from "@orvane/core/viewer/find-controller";
import { FindHighlightPainter } from "@orvane/core/viewer/find-highlights";
import type { FindOptions } from "@orvane/core/viewer/text-matcher";
import type { PptxPresentation } from "../deck/pptx-presentation.ts";
import type { SlideTextRunReport } from "../paint/element-text-run.ts";
import { shapeBoxKey } from "./shape-boxes.ts";
import { buildPptxHighlightLayer, type FindHighlightColors } from "./slide-highlight-layer.ts";
import type { SlideSlot } from "./slide-slot.ts";

export interface SlideLocation {
  readonly slide: number;
}

export type SlideMatch = FindMatch<SlideLocation>;

/**
 * What the finder needs from its viewer. Deck, slots and sizes are functions because they change
 * while the finder lives. Some hooks are called detached from this object, so they must not rely
 * on `this`.
 */
export interface SlideFinderHooks {
  readonly errors: ErrorRouter;
  readonly colors: FindHighlightColors | undefined;
  deck(): PptxPresentation | undefined;
  slots(): ReadonlyMap<number, SlideSlot>;
  /** Of slides as they are shown, in CSS pixels. */
  width(): number;
  height(): number;
  /** All slides are there now. */
  beforeSearch(): void;
  isSearched(slide: number): boolean;
  reveal(slide: number): void;
}

/**
 * The controller holds the runs and matches of each slide, and the painter draws them into the
 * slots. Both read the current state through the hooks, so another deck needs no new finder.
 */
export class SlideFinder {
  readonly #hooks: SlideFinderHooks;
  readonly #controller: FindController<SlideTextRunReport, SlideLocation>;
  readonly #highlights: FindHighlightPainter<SlideSlot, SlideTextRunReport, SlideLocation>;
  /**
   * Goes up with each search and each `clear`, so that a search can tell after waiting whether it
   * is still wanted.
   */
  #latest = 0;
  #isActive = false;

  constructor(hooks: SlideFinderHooks) {
    this.#hooks = hooks;
    this.#controller = new FindController({
      count: () => hooks.deck()?.slideCount ?? 0,
      // Runs are collected at the width at which slides are shown, so that they fit the highlight
      // layer.
      collectRuns: async (slide) =>
        (await hooks.deck()?.collectSlideRuns(slide, hooks.width())) ?? [],
      location: (slide) => ({ slide }),
      includeUnit: hooks.isSearched,
      // A new passage begins after a run that ends its line, and wherever the text moves to
      // another shape box.
      startsPassage: (previous, run) =>
        previous.endsLine === true || shapeBoxKey(previous) !== shapeBoxKey(run),
    });
    this.#highlights = new FindHighlightPainter({
      slots: hooks.slots,
      active: () => this.#isActive,
      runs: (slide) => this.#controller.unitRuns(slide),
      setRuns: (slide, runs) => this.#controller.setUnitRuns(slide, runs),
      paint: (slide, { highlightLayer }, runs, measure) =>
        buildPptxHighlightLayer(
          highlightLayer,
          runs,
          this.#controller.unitHighlights(slide),
          hooks.width(),
          hooks.height(),
          measure,
          hooks.colors,
        ),
      reveal: hooks.reveal,
      unitOf: ({ slide }) => slide,
    });
  }

  /** While it is, renders hand over the text that they have painted. */
  get isActive(): boolean {
    return this.#isActive;
  }

  /** Empty when it was overtaken. */
  async find(query: string, options?: FindOptions): Promise<SlideMatch[]> {
    const { errors, deck, beforeSearch } = this.#hooks;
    // Kept to notice when another deck is loaded during the search.
    const searched = deck();
    if (!searched) return [];
    // An empty query takes the old highlights away instead of searching.
    if (query === "") {
      this.clear();
      return [];
    }
    // Taken before the first wait. If "a" is request 1 and "ab" becomes request 2, the search for
    // "a" wakes up to find 1 is not 2 and returns nothing.
    const request = ++this.#latest;
    const isStale = () => request !== this.#latest || searched !== deck();
    // Set before waiting, so that slides rendered in the meantime already hand over their text.
    this.#isActive = true;
    if (!searched.layoutComplete) {
      await errors.ownBackgroundLifecycle(() => searched.waitUntilLayoutComplete());
      if (isStale()) return [];
    }
    beforeSearch();
    const matches = await errors.ownAwaitable(() => this.#controller.find(query, options));
    // Asked again, since the search itself takes time; a search that was overtaken must not
    // redraw.
    if (isStale()) return [];
    this.#highlights.redrawAll();
    return matches;
  }

  /** Shows the match after the active one. */
  next(): SlideMatch | undefined {
    return this.#highlights.activate(this.#controller.next());
  }

  prev(): SlideMatch | undefined {
    return this.#highlights.activate(this.#controller.prev());
  }

  clear(): void {
    // Makes a search that is still running stale, so that it cannot bring highlights back.
    this.#latest++;
    this.#isActive = false;
    this.#controller.invalidate();
    // Comes last, so that it draws from the state that was just emptied.
    this.#highlights.redrawAll();
  }

  /**
   * Called with the text of a slide that was just painted. The runs are stored first, because the
   * slot is then redrawn from them.
   */
  commitRuns(slide: number, slot: SlideSlot, runs: readonly SlideTextRunReport[]): void {
    this.#highlights.refreshRuns(slide, runs);
    this.#highlights.redrawSlot(slide, slot);
  }

  destroy(): void {
    // Ends a running search too, while the painter is still there to redraw.
    this.clear();
    this.#highlights.destroy();
  }
}
