// Paints slots on the page's thread.

import { createUnitCanvas, type PageShadow, releaseCanvas, type UnitSlot } from "./page-slot.ts";
import { RenderDispatcher } from "./render-dispatcher.ts";
import {
  beginSlotRender,
  commitSlotRender,
  isCurrentRender,
  type SlotRender,
  type SlotRenderHooks,
} from "./slot-currency.ts";

export interface CanvasSlotHooks<Slot extends UnitSlot, Run> extends SlotRenderHooks<Slot, Run> {
  /** Paints the unit into the render's canvas and hands every text run to `onRun`. */
  render(
    render: SlotRender<Slot>,
    onRun: ((run: Run) => void) | undefined,
    settling: boolean,
  ): Promise<unknown>;
  shadow(): PageShadow;
}

export class CanvasSlotRenderer<Slot extends UnitSlot, Run> {
  readonly #hooks: CanvasSlotHooks<Slot, Run>;
  /** The canvases that were last painted to take a slot's over. */
  readonly #successors = new WeakMap<Slot, HTMLCanvasElement>();

  constructor(hooks: CanvasSlotHooks<Slot, Run>) {
    this.#hooks = hooks;
  }

  /** Paints into the slot's own canvas. Without `report` a failure rejects. */
  async render(unit: number, slot: Slot, report = true): Promise<void> {
    const render = beginSlotRender(this.#hooks, unit, slot);
    try {
      const runs = await this.#paint(render, false);
      if (isCurrentRender(this.#hooks, render)) commitSlotRender(this.#hooks, render, runs);
    } catch (error) {
      if (!isCurrentRender(this.#hooks, render)) return;
      if (!report) throw error;
      this.#hooks.reportError(error);
    }
  }

  /** Paints a fresh canvas, which takes the old one's place when it is finished. */
  async settle(unit: number, slot: Slot): Promise<void> {
    const canvas = createUnitCanvas(slot.wrapper.ownerDocument, this.#hooks.shadow());
    const dispatcher = new RenderDispatcher(canvas, false);
    const overtaken = this.#successors.get(slot);
    if (overtaken && overtaken !== slot.canvas) releaseCanvas(overtaken);
    this.#successors.set(slot, canvas);
    const render = beginSlotRender(this.#hooks, unit, slot, { canvas, dispatcher });
    try {
      const runs = await this.#paint(render, true);
      if (isCurrentRender(this.#hooks, render)) {
        slot.dispatcher.destroy();
        slot.canvas.replaceWith(canvas);
        releaseCanvas(slot.canvas);
        slot.canvas = canvas;
        slot.dispatcher = dispatcher;
        commitSlotRender(this.#hooks, render, runs);
      }
    } catch (error) {
      if (isCurrentRender(this.#hooks, render)) this.#hooks.reportError(error);
    }
    if (slot.canvas !== canvas) {
      dispatcher.destroy();
      releaseCanvas(canvas);
    }
  }

  async #paint(render: SlotRender<Slot>, settling: boolean): Promise<Run[] | undefined> {
    const runs: Run[] | undefined = this.#hooks.wantRuns(render.slot) ? [] : undefined;
    await this.#hooks.render(render, runs && ((run) => runs.push(run)), settling);
    return runs;
  }
}
