// Paints slots. Nothing is ever cancelled: a paint that was overtaken by the time it ends
// has no effect.

import type { UnitArea } from "../canvas/canvas-size.ts";
import { resetLayerTransform } from "./overlay-layers.ts";
import {
  createUnitCanvas,
  defaultPageShadow,
  type PageShadow,
  releaseCanvas,
  type UnitSlot,
} from "./page-slot.ts";

/** Lengths are CSS pixels. */
export interface SlotRender {
  readonly unit: number;
  /** What there is to paint. */
  readonly content: unknown;
  readonly canvas: HTMLCanvasElement;
  readonly width: number;
  readonly height: number;
  /** Device pixels to a CSS pixel. */
  readonly dpr: number;
  /** What the canvas shows. */
  readonly area: UnitArea;
}

export interface CanvasSlotHooks<Run> {
  scale(): number;
  /** The size of a unit as it is shown. */
  width(unit: number): number;
  height(unit: number): number;
  /** The density of the unit's canvas. */
  dpr(unit: number): number;
  readonly shadow?: PageShadow | undefined;
  /** Nothing while the unit is still to come. */
  contentOf(unit: number): unknown;
  /** Whether the text of a slot's unit is of use. */
  wantsRuns(slot: UnitSlot): boolean;
  /** Paints the unit into the canvas and hands every text run to `onRun`. */
  paint(render: SlotRender, onRun: ((run: Run) => void) | undefined): Promise<unknown>;
  /** A paint is on the page, with its text if that was wanted. */
  onPainted(slot: UnitSlot, runs: readonly Run[] | undefined, render: SlotRender): void;
  reportError(error: unknown): void;
}

export class CanvasSlotRenderer<Run> {
  readonly #hooks: CanvasSlotHooks<Run>;
  /** The canvases that were last painted to take a slot's over. */
  readonly #successors = new WeakMap<UnitSlot, HTMLCanvasElement>();

  constructor(hooks: CanvasSlotHooks<Run>) {
    this.#hooks = hooks;
  }

  /**
   * Shows a unit in the slot; nothing when it is shown already, or still to come. Without
   * `report` a failure rejects.
   */
  show(unit: number, slot: UnitSlot, report = true): Promise<void> | undefined {
    const content = this.#hooks.contentOf(unit);
    slot.loading?.setLoading(content === undefined);
    if (content === undefined || (slot.unit === unit && slot.requested === content)) {
      return undefined;
    }
    return this.render(unit, slot, report);
  }

  /** Paints into the slot's own canvas. */
  async render(unit: number, slot: UnitSlot, report = true): Promise<void> {
    await this.#paint(unit, slot, slot.canvas, report);
  }

  /** Whether the slot shows the unit as it is now, and as sharp as it can be. */
  isSettled({ unit, shown, renderedScale, renderedDpr }: UnitSlot): boolean {
    const { scale, dpr, contentOf } = this.#hooks;
    return renderedScale === scale() && renderedDpr === dpr(unit) && shown === contentOf(unit);
  }

  /** Paints a fresh canvas, which takes the old one's place when it is finished. */
  async settle(slot: UnitSlot): Promise<void> {
    if (slot.requested === undefined) return;
    const { shadow = defaultPageShadow } = this.#hooks;
    const canvas = createUnitCanvas(slot.wrapper.ownerDocument, shadow);
    const painted = this.#paint(slot.unit, slot, canvas, true);
    this.#successors.set(slot, canvas);
    await painted;
    if (slot.canvas !== canvas) releaseCanvas(canvas);
  }

  async #paint(
    unit: number,
    slot: UnitSlot,
    canvas: HTMLCanvasElement,
    report: boolean,
  ): Promise<void> {
    const hooks = this.#hooks;
    const overtaken = this.#successors.get(slot);
    if (overtaken && overtaken !== slot.canvas) releaseCanvas(overtaken);
    this.#successors.delete(slot);
    const turn = ++slot.turn;
    const content = hooks.contentOf(unit);
    slot.unit = unit;
    slot.requested = content;
    slot.hasFailed = false;
    const scale = hooks.scale();
    const [width, height, dpr] = [hooks.width(unit), hooks.height(unit), hooks.dpr(unit)];
    const area = { x: 0, y: 0, width, height };
    const render: SlotRender = { unit, content, canvas, width, height, dpr, area };
    const runs: Run[] | undefined = hooks.wantsRuns(slot) ? [] : undefined;
    try {
      await hooks.paint(render, runs && ((run) => runs.push(run)));
      if (turn !== slot.turn) return;
      if (slot.canvas !== canvas) {
        slot.canvas.replaceWith(canvas);
        releaseCanvas(slot.canvas);
        slot.canvas = canvas;
      }
      slot.shown = content;
      slot.renderedScale = scale;
      slot.renderedDpr = dpr;
      if (slot.textLayer) resetLayerTransform(slot.textLayer);
      resetLayerTransform(slot.highlightLayer);
      hooks.onPainted(slot, runs, render);
    } catch (error) {
      if (turn !== slot.turn) return;
      slot.hasFailed = true;
      if (!report) throw error;
      hooks.reportError(error);
    }
  }
}
