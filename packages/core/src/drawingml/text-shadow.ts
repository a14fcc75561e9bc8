import { determinant, identity } from "../canvas/affine.ts";
import { type Context2d, currentTransform } from "../canvas/context-2d.ts";
import { radians } from "../radians.ts";
import { colorToCss } from "./colours.ts";
import type { Shadow } from "./effect-records.ts";

/**
 * What is drawn from here on casts the shadow, until its colour is made transparent.
 * `scale` is the context's units to an EMU.
 */
export function castShadow(
  context: Context2d,
  { color, alpha, blur, dist, dir }: Shadow,
  scale: number,
): void {
  // Shadows know nothing of the canvas's transform, so its scale is put into their lengths.
  const transform = currentTransform(context) ?? identity;
  const devicePx = scale * (Math.sqrt(Math.abs(determinant(transform))) || 1);
  const angle = radians(dir);
  context.shadowColor = colorToCss(color, alpha);
  context.shadowBlur = blur * devicePx;
  context.shadowOffsetX = Math.cos(angle) * dist * devicePx;
  context.shadowOffsetY = Math.sin(angle) * dist * devicePx;
}
