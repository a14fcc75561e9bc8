// Finds text in the units of a viewer's document and steps through what was found.

import type { DocumentFormat, FormatTypes } from "./document-format.ts";
import type { ErrorRouter } from "./error-router.ts";
import { FindController, type FindMatch } from "./find-controller.ts";
import { FindHighlightPainter } from "./find-highlights.ts";
import type { UnitSlot } from "./page-slot.ts";
import type { FindOptions } from "./text-matcher.ts";

export interface UnitFinderHooks<Types extends FormatTypes> {
  readonly errors: ErrorRouter;
  readonly format: DocumentFormat<Types>;
  document(): Types["document"] | undefined;
  slots(): ReadonlyMap<number, UnitSlot>;
  /** Of a unit as it is shown, in CSS pixels. */
  width(unit: number): number;
  height(unit: number): number;
  /** All units are there now. */
  beforeSearch(): void;
  isSearched(unit: number): boolean;
  reveal(unit: number): void;
}

export class UnitFinder<Types extends FormatTypes> {
  readonly #hooks: UnitFinderHooks<Types>;
  readonly #controller: FindController<Types["run"], Types["location"]>;
  readonly #highlights: FindHighlightPainter<Types["run"]>;
  #latest = 0;
  #isActive = false;

  constructor(hooks: UnitFinderHooks<Types>) {
    this.#hooks = hooks;
    const { format, document, slots, width, height } = hooks;
    this.#controller = new FindController({
      count: () => {
        const searched = document();
        return searched ? format.unitCount(searched) : 0;
      },
      collectRuns: async (unit) => {
        const searched = document();
        return searched ? format.collectRuns(searched, unit, width(unit)) : [];
      },
      location: (unit) => format.locationOf(unit),
      includeUnit: hooks.isSearched,
      startsPassage: format.startsPassage,
      acceptMatch: format.acceptMatch,
    });
    this.#highlights = new FindHighlightPainter({
      slots,
      runs: (unit) => (this.#isActive ? this.#controller.unitRuns(unit) : undefined),
      paint: (unit, { highlightLayer }, runs, measure) => {
        const searched = document();
        const shown = { unit, width: width(unit), height: height(unit) };
        const highlights = this.#controller.unitHighlights(unit);
        if (!searched) return;
        format.buildHighlightLayer(searched, highlightLayer, shown, runs, highlights, measure);
      },
    });
  }

  /** While it is, renders hand over the text that they have painted. */
  get isActive(): boolean {
    return this.#isActive;
  }

  get measure() {
    return this.#highlights.measure;
  }

  /** Empty when it was overtaken. */
  async find(query: string, options?: FindOptions): Promise<FindMatch<Types["location"]>[]> {
    const { errors, document, beforeSearch } = this.#hooks;
    const searched = document();
    if (!searched) return [];
    if (query === "") {
      this.clear();
      return [];
    }
    const request = ++this.#latest;
    const isStale = () => request !== this.#latest || searched !== document();
    this.#isActive = true;
    if (!searched.layoutComplete) {
      await errors.ownBackgroundLifecycle(() => searched.waitUntilLayoutComplete());
      if (isStale()) return [];
    }
    beforeSearch();
    const matches = await errors.ownAwaitable(() => this.#controller.find(query, options));
    if (isStale()) return [];
    this.#highlights.redrawAll();
    return matches;
  }

  /** Shows the match after the active one. */
  next(): FindMatch<Types["location"]> | undefined {
    return this.#activate(this.#controller.next());
  }

  prev(): FindMatch<Types["location"]> | undefined {
    return this.#activate(this.#controller.prev());
  }

  clear(): void {
    this.#latest++;
    this.#isActive = false;
    this.#controller.invalidate();
    this.#highlights.redrawAll();
  }

  /** Takes the text that a paint has brought. */
  commitRuns(slot: UnitSlot, runs: readonly Types["run"][]): void {
    if (this.#isActive) this.#controller.setUnitRuns(slot.unit, runs);
    this.#highlights.redrawSlot(slot.unit, slot);
  }

  #activate(match: FindMatch<Types["location"]> | undefined) {
    const { activeUnit } = this.#controller;
    if (match && activeUnit !== undefined) this.#hooks.reveal(activeUnit);
    this.#highlights.redrawAll();
    return match;
  }
}
