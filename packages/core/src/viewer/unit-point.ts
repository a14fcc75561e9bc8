import type { UnitSlot } from "./page-slot.ts";

export interface UnitPoint {
  readonly slot: UnitSlot;
  /** The point is given in fractions of the unit. */
  readonly x: number;
  readonly y: number;
}

/** Undefined beside the units. */
export function pointOnUnit(
  slots: ReadonlyMap<number, UnitSlot>,
  { target, clientX, clientY }: MouseEvent,
): UnitPoint | undefined {
  for (const slot of slots.values()) {
    if (!(target instanceof Node) || !slot.wrapper.contains(target)) continue;
    const box = slot.canvas.getBoundingClientRect();
    const x = (clientX - box.left) / box.width;
    const y = (clientY - box.top) / box.height;
    // An empty box gives no number, and so no point either.
    const isInside = x >= 0 && x <= 1 && y >= 0 && y <= 1;
    return isInside ? { slot, x, y } : undefined;
  }
  return undefined;
}
