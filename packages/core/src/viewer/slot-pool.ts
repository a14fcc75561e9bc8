// Binds a few slots to the units near the viewport. A slot whose unit has scrolled away
// is emptied and serves the next one, so the page holds as many canvases as it shows,
// however long the document is.
//
// Hooks are the questions and requests by which the pieces of a viewer reach the viewer.

import { emptyCanvas } from "../canvas/canvas-size.ts";
import { supersedePaints } from "../canvas/paint-turns.ts";
import { releaseCanvas, type UnitSlot } from "./page-slot.ts";
import type { UnitRange } from "./unit-range.ts";

/** Renders that the opening of a document waits for. */
export type WaitList = Promise<unknown>[];

export interface SlotPoolHooks {
  readonly scrollHost: HTMLElement;
  /** How many positions the stack has. */
  count(): number;
  /** What the viewport shows at the moment. */
  range(): UnitRange;
  /** The unit at a position. */
  unitAt(position: number): number;
  /** The slot is not attached yet. */
  createSlot(): UnitSlot;
  /** Lets go of all that belongs to the slot's unit. */
  emptySlot(slot: UnitSlot): void;
  placeSlot(unit: number, slot: UnitSlot): void;
  /** If `report` is set, failures are told to the viewer's user. Otherwise they reject. */
  showUnit(unit: number, slot: UnitSlot, report: boolean): Promise<unknown> | undefined;
  /** Stretches what the slot shows to its new size. */
  stretchSlot(slot: UnitSlot): void;
  isSettled(slot: UnitSlot): boolean;
  /** Paints the slot anew at the zoom of the moment. */
  settleSlot(slot: UnitSlot): Promise<unknown>;
  onRange(range: UnitRange): void;
}

/** While the reader scrolls, a slot that is free will be wanted again at once. */
const REST_MS = 500;

export class SlotPool {
  /** The mounted slots by unit. */
  readonly slots = new Map<number, UnitSlot>();
  lastRange: UnitRange | undefined;
  readonly #hooks: SlotPoolHooks;
  readonly #free: UnitSlot[] = [];
  #settleTimer: ReturnType<typeof setTimeout> | undefined;
  #restTimer: ReturnType<typeof setTimeout> | undefined;
  #isDestroyed = false;

  constructor(hooks: SlotPoolHooks) {
    this.#hooks = hooks;
  }

  /**
   * Gives every unit near the viewport a slot. After a scroll event there is nothing to
   * refresh: what is mounted lies where it did.
   */
  mount(waitList?: WaitList, refreshExisting = true): void {
    this.#place(waitList, (unit, slot) => {
      if (refreshExisting) this.#hooks.placeSlot(unit, slot);
    });
  }

  /** Shows a changed zoom at once, with what is painted already. */
  preview(): void {
    this.#place(undefined, (unit, slot) => {
      this.#hooks.placeSlot(unit, slot);
      this.#hooks.stretchSlot(slot);
    });
  }

  /** What is being painted comes too late. */
  invalidate(): void {
    for (const slot of this.slots.values()) slot.turn++;
  }

  recycleSlot(unit: number, slot: UnitSlot): void {
    this.slots.delete(unit);
    slot.turn++;
    slot.unit = -1;
    slot.shown = undefined;
    slot.requested = undefined;
    slot.renderedScale = -1;
    slot.hasFailed = false;
    this.#hooks.emptySlot(slot);
    slot.wrapper.remove();
    // It shows an empty page until the next is painted.
    supersedePaints(slot.canvas);
    emptyCanvas(slot.canvas);
    this.#free.push(slot);
  }

  recycleAll(): void {
    for (const [unit, slot] of this.slots) this.recycleSlot(unit, slot);
  }

  /** Every call starts the wait anew, so that a series of zoom steps is painted once. */
  scheduleSettle(delayMs: number): void {
    clearTimeout(this.#settleTimer);
    this.#settleTimer = setTimeout(() => this.settle(), delayMs);
  }

  settle(): void {
    if (this.#isDestroyed) return;
    for (const slot of this.slots.values()) {
      if (!this.#hooks.isSettled(slot)) void this.#hooks.settleSlot(slot);
    }
  }

  destroy(): void {
    if (this.#isDestroyed) return;
    this.#isDestroyed = true;
    clearTimeout(this.#settleTimer);
    clearTimeout(this.#restTimer);
    this.recycleAll();
    this.#releaseFreeCanvases();
    this.#free.length = 0;
  }

  #place(waitList: WaitList | undefined, refresh: (unit: number, slot: UnitSlot) => void): void {
    const hooks = this.#hooks;
    if (this.#isDestroyed || hooks.count() === 0) return;
    const range = hooks.range();
    this.lastRange = range;
    const units: number[] = [];
    for (let position = range.start; position <= range.end; position++) {
      units.push(hooks.unitAt(position));
    }
    const wanted = new Set(units);
    for (const [unit, slot] of this.slots) if (!wanted.has(unit)) this.recycleSlot(unit, slot);

    const fresh: [number, UnitSlot][] = [];
    for (const [index, unit] of units.entries()) {
      const mounted = this.slots.get(unit);
      if (mounted) {
        refresh(unit, mounted);
        continue;
      }
      const slot = this.#free.pop() ?? hooks.createSlot();
      // Text is marked, and read out, in the order of the page's elements.
      const below = units.slice(index + 1).find((later) => this.slots.has(later));
      hooks.scrollHost.insertBefore(slot.wrapper, this.slots.get(below ?? -1)?.wrapper ?? null);
      hooks.placeSlot(unit, slot);
      this.slots.set(unit, slot);
      fresh.push([unit, slot]);
    }
    // What is in sight is painted before what lies above it.
    const top = hooks.unitAt(range.topIndex);
    const inSight = fresh.filter(([unit]) => unit >= top);
    for (const [unit, slot] of [...inSight, ...fresh.filter(([above]) => above < top)]) {
      const painted = hooks.showUnit(unit, slot, waitList === undefined);
      if (painted) waitList?.push(painted);
    }
    clearTimeout(this.#restTimer);
    this.#restTimer = setTimeout(() => this.#releaseFreeCanvases(), REST_MS);
    hooks.onRange(range);
  }

  #releaseFreeCanvases(): void {
    for (const { canvas } of this.#free) releaseCanvas(canvas);
  }
}
