// The life of one render of a slot. Nothing is ever cancelled: a render that has lost
// its slot, its turn or its zoom by the time it ends has no effect.

import { resetLayerTransform } from "./overlay-layers.ts";
import type { UnitSlot } from "./page-slot.ts";
import type { RenderDispatcher } from "./render-dispatcher.ts";

export interface SlotRenderHooks<Slot extends UnitSlot, Run> {
  /** The mounted slots by unit. */
  slots(): ReadonlyMap<number, Slot>;
  epoch(): number;
  scale(): number;
  /** Of a unit at the zoom of the moment, in CSS pixels. */
  width(unit: number): number;
  /** Device pixels to a CSS pixel. */
  dpr(): number;
  /** The unit that the slot shows. */
  slotIndex(slot: Slot): number;
  /** The newest render that the viewer counts for the slot; constant if it counts none. */
  token(slot: Slot): number;
  nextToken(slot: Slot): number;
  wantRuns(slot: Slot): boolean;
  /**
   * A render is on the page. `runs` is the text it placed for the given width, or
   * nothing when it was not wanted.
   */
  commitRuns(unit: number, slot: Slot, runs: readonly Run[] | undefined, width: number): void;
  reportError(error: unknown): void;
}

export interface SlotRender<Slot extends UnitSlot> {
  readonly unit: number;
  readonly slot: Slot;
  readonly canvas: HTMLCanvasElement;
  readonly dispatcher: RenderDispatcher;
  readonly dispatchToken: number;
  readonly token: number;
  readonly epoch: number;
  readonly scale: number;
  readonly width: number;
  readonly dpr: number;
}

/** Makes whatever was running for the slot stale. */
export function beginSlotRender<Slot extends UnitSlot, Run>(
  hooks: SlotRenderHooks<Slot, Run>,
  unit: number,
  slot: Slot,
  { canvas, dispatcher }: Pick<UnitSlot, "canvas" | "dispatcher"> = slot,
): SlotRender<Slot> {
  return {
    unit,
    slot,
    canvas,
    dispatcher,
    dispatchToken: dispatcher.begin(),
    token: hooks.nextToken(slot),
    epoch: hooks.epoch(),
    scale: hooks.scale(),
    width: hooks.width(unit),
    dpr: hooks.dpr(),
  };
}

/** A slot that changes its canvas destroys the old dispatcher, which settles that case too. */
export function isCurrentRender<Slot extends UnitSlot, Run>(
  hooks: SlotRenderHooks<Slot, Run>,
  { unit, slot, dispatcher, dispatchToken, token, epoch }: SlotRender<Slot>,
): boolean {
  return (
    token === hooks.token(slot) &&
    dispatcher.isCurrent(dispatchToken) &&
    epoch === hooks.epoch() &&
    hooks.slots().get(unit) === slot &&
    hooks.slotIndex(slot) === unit
  );
}

export function commitSlotRender<Slot extends UnitSlot, Run>(
  hooks: SlotRenderHooks<Slot, Run>,
  { unit, slot, scale, width }: SlotRender<Slot>,
  runs: readonly Run[] | undefined,
): void {
  slot.renderedScale = scale;
  if (slot.textLayer) resetLayerTransform(slot.textLayer);
  hooks.commitRuns(unit, slot, runs, width);
}
