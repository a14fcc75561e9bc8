// The 2D contexts that the engine paints on. Some are stand-ins that watch what is
// drawn through them; whatever is remembered per context is remembered for the
// real one behind them.

import { type Affine, determinant, identity } from "./affine.ts";

export type Context2d = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D;

const realContexts = new WeakMap<object, Context2d>();

export function registerStandIn(standIn: Context2d, real: Context2d): void {
  realContexts.set(standIn, real);
}

export function realContext(context: Context2d): Context2d {
  return realContexts.get(context) ?? context;
}

/** Some contexts can't tell their transform; the answer is undefined then. */
export function currentTransform(context: Context2d): Affine | undefined {
  return typeof context.getTransform === "function" ? context.getTransform() : undefined;
}

/** How many pixels of the device a unit of the context is long. */
export function pixelsToUnit(context: Context2d): number {
  return Math.sqrt(Math.abs(determinant(currentTransform(context) ?? identity))) || 1;
}

/** The transform comes on top of the one that the context has. */
export function applyTransform(context: Context2d, { a, b, c, d, e, f }: Affine): void {
  context.transform(a, b, c, d, e, f);
}

export function clipToRect(context: Context2d, x: number, y: number, w: number, h: number): void {
  context.beginPath();
  context.rect(x, y, w, h);
  context.clip();
}

export function strokeLine(
  context: Context2d,
  x1: number,
  y1: number,
  x2: number,
  y2: number,
): void {
  context.beginPath();
  context.moveTo(x1, y1);
  context.lineTo(x2, y2);
  context.stroke();
}
