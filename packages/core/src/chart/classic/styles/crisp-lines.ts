// Upright and level lines look alike when they lie alike on the canvas's pixels. Lines of
// a set, such as gridlines, are moved there by less than a pixel.

import { type Context2d, currentTransform } from "../../../canvas/context-2d.ts";

export interface CrispLines {
  readonly x: (position: number) => number;
  readonly y: (position: number) => number;
}

/** Places lines of the width that the context has. Turned canvases are left alone. */
export function crispLines(context: Context2d): CrispLines {
  const transform = currentTransform(context);
  if (!transform) return { x: keep, y: keep };
  const { a, b, c, d, e, f } = transform;
  if (b !== 0 || c !== 0) return { x: keep, y: keep };
  return { x: snapper(a, e, context.lineWidth), y: snapper(d, f, context.lineWidth) };
}

function keep(position: number): number {
  return position;
}

function snapper(scale: number, offset: number, lineWidth: number): CrispLines["x"] {
  const isOdd =
    Math.round(lineWidth * Math.abs(scale)) % 2 === 1 || lineWidth * Math.abs(scale) < 1;
  return (position) => {
    const pixel = position * scale + offset;
    return ((isOdd ? Math.floor(pixel) + 0.5 : Math.round(pixel)) - offset) / scale;
  };
}
