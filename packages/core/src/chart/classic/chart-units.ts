// Charts store lengths in EMU and font sizes in hundredths of a point, and are
// painted in the units of their canvas. `scale` is canvas units to a point.

import { EMU_PER_POINT } from "../../drawingml/emu.ts";

export function emuToUnits(emu: number, scale: number): number {
  return (emu / EMU_PER_POINT) * scale;
}

export function fontSizeToUnits(sizeHpt: number, scale: number): number {
  return (sizeHpt / 100) * scale;
}

export function clamp(value: number, low: number, high: number): number {
  return Math.min(high, Math.max(low, value));
}
