// Keeps the highlights of found text on the mounted units.

import { measureText } from "../text/shown-texts.ts";
import type { TextWidth } from "./layer-measures.ts";
import type { UnitSlot } from "./page-slot.ts";

/** Gives a measure for a CSS font. */
export type MeasureFactory = (font: string) => TextWidth;

export interface FindHighlightHooks<Run> {
  slots(): ReadonlyMap<number, UnitSlot>;
  /** Nothing unless something is being looked for. */
  runs(unit: number): readonly Run[] | undefined;
  /** Fills the slot's highlight layer. */
  paint(unit: number, slot: UnitSlot, runs: readonly Run[], measure: MeasureFactory): void;
}

export class FindHighlightPainter<Run> {
  readonly #hooks: FindHighlightHooks<Run>;
  #context: CanvasRenderingContext2D | null | undefined;

  constructor(hooks: FindHighlightHooks<Run>) {
    this.#hooks = hooks;
  }

  redrawAll(): void {
    for (const [unit, slot] of this.#hooks.slots()) this.redrawSlot(unit, slot);
  }

  redrawSlot(unit: number, slot: UnitSlot): void {
    const runs = this.#hooks.runs(unit);
    if (runs) this.#hooks.paint(unit, slot, runs, this.measure);
    else slot.highlightLayer.replaceChildren();
  }

  readonly measure: MeasureFactory = (font) => {
    this.#context ??= document.createElement("canvas").getContext("2d");
    const context = this.#context;
    if (!context) return (text) => text.length;
    return (text) => {
      context.font = font;
      return measureText(context, text).width;
    };
  };
}
