// Binds a few slots to the units near the viewport. A slot whose unit has scrolled away
// is emptied and serves the next one, so the page holds as many canvases as it shows,
// however long the document is.
//
// Hooks are the questions and requests by which the pieces of a viewer reach the viewer.

import { releaseCanvas, type UnitSlot } from "./page-slot.ts";
import type { UnitRange } from "./unit-range.ts";

/** Renders that the opening of a document waits for. */
export type WaitList = Promise<unknown>[];

export interface SlotPoolHooks<Slot extends UnitSlot> {
  readonly spacer: HTMLElement;
  /** Positions of the stack. */
  count(): number;
  /** What the viewport shows at the moment. */
  range(): UnitRange;
  /** The unit at a position, where the two differ. */
  unitAt?(position: number): number;
  scale(): number;
  syncSpacerWidth(): void;
  /** The slot is attached already. */
  createSlot(): Slot;
  attachSlot(slot: Slot): void;
  /** Empties the slot and detaches it. */
  resetSlot(slot: Slot): void;
  positionSlot(unit: number, slot: Slot): void;
  /** With `report`, failures are told to the viewer's user; without it they reject. */
  renderSlot(unit: number, slot: Slot, report: boolean): Promise<unknown> | undefined;
  /** Puts the slot in its place and stretches what it shows. */
  previewSlot(unit: number, slot: Slot): void;
  /** Paints the slot anew at the zoom of the moment. */
  settleSlot(unit: number, slot: Slot): void;
  onRange(range: UnitRange): void;
  onNewSlot?(unit: number, slot: Slot): void;
  onExistingSlot?(unit: number, slot: Slot): Promise<unknown> | undefined;
  /** Whether the opening waits for the unit; it does by default. */
  awaitInitialRender?(unit: number): boolean;
  afterMount?(range: UnitRange): void;
  shouldSettle?(unit: number, slot: Slot): boolean;
}

/** While the reader scrolls, a slot that is free will be wanted again at once. */
const restMs = 500;

export class SlotPool<Slot extends UnitSlot> {
  /** The mounted slots by unit. */
  readonly slots = new Map<number, Slot>();
  lastRange: UnitRange | undefined;
  /** Raised by the viewer to make every running render stale. */
  renderEpoch = 0;
  readonly #hooks: SlotPoolHooks<Slot>;
  readonly #free: Slot[] = [];
  #settleTimer: ReturnType<typeof setTimeout> | undefined;
  #restTimer: ReturnType<typeof setTimeout> | undefined;
  #isDestroyed = false;

  constructor(hooks: SlotPoolHooks<Slot>) {
    this.#hooks = hooks;
  }

  /** Gives the scroll host the size of the whole stack. */
  syncSpacer(): void {
    this.lastRange = this.#hooks.range();
    this.#hooks.spacer.style.height = `${this.lastRange.totalHeight}px`;
    this.#hooks.syncSpacerWidth();
  }

  /**
   * Gives every unit near the viewport a slot. After a scroll event there is nothing to
   * refresh: what is mounted lies where it did.
   */
  mount(waitList?: WaitList, refreshExisting = true): void {
    this.#place(waitList, (unit, slot) => {
      if (!refreshExisting) return;
      this.#hooks.positionSlot(unit, slot);
      const refreshed = this.#hooks.onExistingSlot?.(unit, slot);
      if (refreshed) waitList?.push(refreshed);
    });
  }

  /** Shows a changed zoom at once, with what is painted already. */
  preview(): void {
    this.#place(undefined, (unit, slot) => this.#hooks.previewSlot(unit, slot));
  }

  unitsIn({ start, end }: UnitRange): number[] {
    const units: number[] = [];
    for (let position = start; position <= end; position++) {
      units.push(this.#hooks.unitAt?.(position) ?? position);
    }
    return units;
  }

  recycleSlot(unit: number, slot: Slot): void {
    this.slots.delete(unit);
    this.#hooks.resetSlot(slot);
    slot.dispatcher.clear();
    this.#free.push(slot);
  }

  /** Every call starts the wait anew, so that a series of zoom steps is painted once. */
  scheduleSettle(delayMs: number): void {
    clearTimeout(this.#settleTimer);
    this.#settleTimer = setTimeout(() => this.settle(), delayMs);
  }

  settle(): void {
    const hooks = this.#hooks;
    if (this.#isDestroyed || hooks.count() === 0) return;
    for (const [unit, slot] of this.slots) {
      if (slot.renderedScale === hooks.scale()) continue;
      if (hooks.shouldSettle?.(unit, slot) ?? true) hooks.settleSlot(unit, slot);
    }
  }

  destroy(): void {
    if (this.#isDestroyed) return;
    this.#isDestroyed = true;
    clearTimeout(this.#settleTimer);
    clearTimeout(this.#restTimer);
    for (const [unit, slot] of this.slots) this.recycleSlot(unit, slot);
    this.#releaseFreeCanvases();
    this.#free.length = 0;
  }

  #place(waitList: WaitList | undefined, keep: (unit: number, slot: Slot) => void): void {
    const hooks = this.#hooks;
    if (this.#isDestroyed || hooks.count() === 0) return;
    const range = hooks.range();
    this.lastRange = range;
    const units = this.unitsIn(range);
    const wanted = new Set(units);
    for (const [unit, slot] of this.slots) if (!wanted.has(unit)) this.recycleSlot(unit, slot);

    for (const unit of units) {
      const mounted = this.slots.get(unit);
      if (mounted) {
        keep(unit, mounted);
        continue;
      }
      const slot = this.#acquireSlot();
      hooks.positionSlot(unit, slot);
      this.slots.set(unit, slot);
      hooks.onNewSlot?.(unit, slot);
      const isAwaited = waitList !== undefined && (hooks.awaitInitialRender?.(unit) ?? true);
      const rendered = hooks.renderSlot(unit, slot, !isAwaited);
      if (isAwaited && rendered) waitList.push(rendered);
    }
    clearTimeout(this.#restTimer);
    this.#restTimer = setTimeout(() => this.#releaseFreeCanvases(), restMs);
    hooks.afterMount?.(range);
    hooks.onRange(range);
  }

  #releaseFreeCanvases(): void {
    for (const { canvas } of this.#free) releaseCanvas(canvas);
  }

  #acquireSlot(): Slot {
    const slot = this.#free.pop();
    if (!slot) return this.#hooks.createSlot();
    this.#hooks.attachSlot(slot);
    return slot;
  }
}
