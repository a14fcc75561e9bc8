// Raster operations: how a pen, a brush or a bitmap mixes with what is below it. There
// are sixteen ways to join two bits, and metafiles number them from 1 to 16. The canvas
// has counterparts that are exact for black and white, and close for all other colours.
// Where nothing was drawn before, it counts as white.

import type { Context2d } from "../canvas/context-2d.ts";
import { invertColor } from "./color-ref.ts";

export interface Mix {
  /** Absent where the drawing replaces what is below. */
  readonly composite?: GlobalCompositeOperation;
  readonly inverts?: boolean;
  /** Drawn whatever colour was asked for. */
  readonly color?: string;
}

export const COPY_PEN = 13;
const KEEPS_BELOW = 11;
export const INVERTS_BELOW = 6;
export const DARKENS_BELOW = 9;

const mixes: ReadonlyMap<number, Mix> = new Map<number, Mix>([
  [1, { color: "#000000" }],
  [3, { composite: "multiply", inverts: true }],
  [4, { inverts: true }],
  [INVERTS_BELOW, { composite: "difference", color: "#ffffff" }],
  [7, { composite: "difference" }],
  [DARKENS_BELOW, { composite: "multiply" }],
  [10, { composite: "difference", inverts: true }],
  [12, { composite: "screen", inverts: true }],
  [COPY_PEN, {}],
  [15, { composite: "screen" }],
  [16, { color: "#ffffff" }],
]);

/** Undefined for those that have no counterpart, and for the one that draws nothing. */
export function findMix(code: number): Mix | undefined {
  return mixes.get(code);
}

export function isKnownMix(code: number): boolean {
  return code === KEEPS_BELOW || mixes.has(code);
}

/**
 * Operations of copies join three bits: brush, bitmap and what is below. Each result stands
 * in one bit of the operation's third byte. Undefined where the bitmap matters, too.
 */
export function brushMix(operation: number): number | undefined {
  const results = (operation >>> 16) & 0xff;
  const [withoutBitmap, withBitmap] = [results & 0x33, (results >>> 2) & 0x33];
  if (withoutBitmap !== withBitmap) return undefined;
  return 1 + (withoutBitmap & 3) + ((withoutBitmap >>> 4) << 2);
}

/** Undefined where the brush matters, too, and where there is no counterpart. */
export function bitmapMix(operation: number): Mix | undefined {
  const results = (operation >>> 16) & 0xff;
  return results >>> 4 === (results & 15) ? findMix(1 + (results & 15)) : undefined;
}

/** `draw` is called with the style to draw in, for some mixes twice. */
export function drawMixed(
  context: Context2d,
  { composite, inverts, color: ownColor }: Mix,
  color = "#000000",
  draw: (style: string) => void,
): void {
  const style = ownColor ?? (inverts ? invertColor(color) : color);
  if (composite === undefined) {
    draw(style);
    return;
  }
  context.globalCompositeOperation = "destination-over";
  draw("#ffffff");
  context.globalCompositeOperation = composite;
  draw(style);
  context.globalCompositeOperation = "source-over";
}
