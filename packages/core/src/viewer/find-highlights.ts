// Keeps the highlights of found text on the mounted units, and takes the reader to the
// active one.

import type { FindMatch } from "./find-controller.ts";
import type { TextWidth } from "./layer-measures.ts";
import type { UnitSlot } from "./page-slot.ts";

/** Gives a measure for a CSS font. */
export type MeasureFactory = (font: string) => TextWidth;

export interface FindHighlightHooks<Slot extends UnitSlot, Run, Location> {
  slots(): ReadonlyMap<number, Slot>;
  /** Whether something is being looked for. */
  active(): boolean;
  runs(unit: number): readonly Run[] | undefined;
  setRuns(unit: number, runs: readonly Run[]): void;
  /** Fills the slot's highlight layer. */
  paint(unit: number, slot: Slot, runs: readonly Run[], measure: MeasureFactory): void;
  reveal(unit: number): void;
  unitOf(location: Location): number;
}

export class FindHighlightPainter<Slot extends UnitSlot, Run, Location> {
  readonly #hooks: FindHighlightHooks<Slot, Run, Location>;
  #context: CanvasRenderingContext2D | null | undefined;

  constructor(hooks: FindHighlightHooks<Slot, Run, Location>) {
    this.#hooks = hooks;
  }

  redrawAll(): void {
    for (const [unit, slot] of this.#hooks.slots()) this.redrawSlot(unit, slot);
  }

  redrawSlot(unit: number, slot: Slot): void {
    const runs = this.#hooks.active() ? this.#hooks.runs(unit) : undefined;
    if (runs) this.#hooks.paint(unit, slot, runs, this.measure);
    else slot.highlightLayer.replaceChildren();
  }

  /** Takes the runs that a render has brought. */
  refreshRuns(unit: number, runs: readonly Run[]): void {
    if (this.#hooks.active()) this.#hooks.setRuns(unit, runs);
  }

  /** Shows the match, which it gives back. */
  activate(match: FindMatch<Location> | undefined): FindMatch<Location> | undefined {
    if (match) this.#hooks.reveal(this.#hooks.unitOf(match.location));
    this.redrawAll();
    return match;
  }

  readonly measure: MeasureFactory = (font) => {
    this.#context ??= document.createElement("canvas").getContext("2d");
    const context = this.#context;
    if (!context) return (text) => text.length;
    return (text) => {
      context.font = font;
      return context.measureText(text).width;
    };
  };

  destroy(): void {
    this.#context = undefined;
  }
}
