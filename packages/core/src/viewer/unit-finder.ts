// Finds text in the units of a viewer's document and steps through what was found.

import type { DocumentFormat, FormatTypes } from "./document-format.ts";
import type { ErrorRouter } from "./error-router.ts";
import { FindController, type FindMatch } from "./find-controller.ts";
import { FindHighlightPainter } from "./find-highlights.ts";
import { hasEnded, readUnitRuns, whenEnded } from "./laid-out-units.ts";
import type { UnitSlot } from "./page-slot.ts";
import type { FindOptions } from "./text-matcher.ts";

export interface UnitFinderHooks<Types extends FormatTypes> {
  readonly errors: ErrorRouter;
  readonly format: DocumentFormat<Types>;
  document(): Types["document"] | undefined;
  slots(): ReadonlyMap<number, UnitSlot>;
  /** The size of a unit as it is shown, in CSS pixels. */
  width(unit: number): number;
  height(unit: number): number;
  /** All units are there now. */
  beforeSearch(): void;
  isSearched(unit: number): boolean;
  /** The unit that is being read. */
  topUnit(): number;
  /** Holds the units, as far as they are in sight. */
  readonly wrapper: HTMLElement;
  reveal(unit: number): void;
}

/** A bar may float over so much of the view's lower edge. */
const COVERED_PX = 64;

export class UnitFinder<Types extends FormatTypes> {
  readonly #hooks: UnitFinderHooks<Types>;
  readonly #controller: FindController<Types["run"], Types["location"]>;
  readonly #highlights: FindHighlightPainter<Types["run"]>;
  #latest = 0;
  /** The reader has asked for the active match, which isn't painted yet. */
  #isAwaited = false;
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
        return searched ? readUnitRuns(format, searched, unit, width(unit)) : [];
      },
      location: (unit) => format.locationOf(unit),
      includeUnit: hooks.isSearched,
      startsPassage: format.startsPassage,
      changeOf: format.changeOf,
      acceptMatch: format.acceptMatch,
      asideOf: format.asideOf,
      goesOn: format.goesOn,
      isApart: format.isApart,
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
    if (!hasEnded(searched)) {
      await errors.ownAwaitable(() => whenEnded(searched));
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
    return this.#activate(this.#controller.next(this.#hooks.topUnit()));
  }

  prev(): FindMatch<Types["location"]> | undefined {
    return this.#activate(this.#controller.prev(this.#hooks.topUnit()));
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
    if (this.#isAwaited && slot.unit === this.#controller.activeUnit) this.#showMark();
  }

  #activate(match: FindMatch<Types["location"]> | undefined) {
    const { activeUnit } = this.#controller;
    this.#highlights.redrawAll();
    if (!match || activeUnit === undefined || this.#isMarkInSight()) return match;
    this.#hooks.reveal(activeUnit);
    this.#highlights.redrawAll();
    this.#showMark();
    return match;
  }

  get #mark(): Element | null | undefined {
    const slot = this.#hooks.slots().get(this.#controller.activeUnit ?? -1);
    return slot?.highlightLayer.querySelector("[data-active=true]");
  }

  #isMarkInSight(): boolean {
    const mark = this.#mark?.getBoundingClientRect();
    if (!mark) return false;
    const { left, right, top, bottom } = this.#hooks.wrapper.getBoundingClientRect();
    const [x, y] = [mark.x + mark.width / 2, mark.y + mark.height / 2];
    return x > left && x < right && y > top && y < bottom - COVERED_PX;
  }

  /** Units may be larger than the view. */
  #showMark(): void {
    const mark = this.#mark;
    this.#isAwaited = !mark;
    if (!this.#isMarkInSight()) mark?.scrollIntoView({ block: "center", inline: "nearest" });
  }
}
