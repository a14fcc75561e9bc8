// Has slots painted by a worker, which sends bitmaps. A unit is never rendered twice at
// the same time: a render that was overtaken is repeated once it has ended.

import type { UnitSlot } from "./page-slot.ts";
import {
  beginSlotRender,
  commitSlotRender,
  isCurrentRender,
  type SlotRender,
  type SlotRenderHooks,
} from "./slot-currency.ts";

export interface BitmapSlotHooks<Slot extends UnitSlot, Run> extends SlotRenderHooks<Slot, Run> {
  render(render: SlotRender<Slot>, onRun: ((run: Run) => void) | undefined): Promise<ImageBitmap>;
  /** Hands the bitmap to the render's dispatcher; false when that declines. */
  commitBitmap(render: SlotRender<Slot>, bitmap: ImageBitmap): boolean;
  /** Whether an overtaken render may be repeated for the slot. */
  canRetry(slot: Slot): boolean;
}

export class BitmapSlotRenderer<Slot extends UnitSlot, Run> {
  readonly #hooks: BitmapSlotHooks<Slot, Run>;
  readonly #inFlight = new Map<number, Promise<void>>();

  constructor(hooks: BitmapSlotHooks<Slot, Run>) {
    this.#hooks = hooks;
  }

  /** Without `report` a failure rejects, though only for the caller that began the render. */
  render(unit: number, slot: Slot, report = true): Promise<void> {
    const running = this.#inFlight.get(unit);
    if (running) return running.catch(() => {});
    if (this.#hooks.slots().get(unit) !== slot) return Promise.resolve();
    const painted = this.#paint(unit, slot, report).finally(() => this.#inFlight.delete(unit));
    this.#inFlight.set(unit, painted);
    return painted;
  }

  async #paint(unit: number, first: Slot, report: boolean): Promise<void> {
    const hooks = this.#hooks;
    let slot: Slot | undefined = first;
    while (slot) {
      const render = beginSlotRender(hooks, unit, slot);
      try {
        if (await this.#paintOnce(render)) return;
      } catch (error) {
        if (isCurrentRender(hooks, render)) {
          if (!report) throw error;
          hooks.reportError(error);
        }
      }
      if (isCurrentRender(hooks, render)) return;
      slot = hooks.slots().get(unit);
      if (slot && (hooks.slotIndex(slot) !== unit || !hooks.canRetry(slot))) return;
    }
  }

  async #paintOnce(render: SlotRender<Slot>): Promise<boolean> {
    const runs: Run[] | undefined = this.#hooks.wantRuns(render.slot) ? [] : undefined;
    const bitmap = await this.#hooks.render(render, runs && ((run) => runs.push(run)));
    if (!isCurrentRender(this.#hooks, render)) {
      bitmap.close();
      return false;
    }
    if (!this.#hooks.commitBitmap(render, bitmap)) return false;
    commitSlotRender(this.#hooks, render, runs);
    return true;
  }
}
