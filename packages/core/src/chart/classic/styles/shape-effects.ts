// Shadows and glows around parts of a chart. What casts them is painted out of
// sight, far beside the canvas, and only its shadow falls back onto it: so no
// shadow of a border lies on the area inside, and no surface is needed.

import { determinant, multiply, translation } from "../../../canvas/affine.ts";
import { type Context2d, currentTransform } from "../../../canvas/context-2d.ts";
import { colorToCss } from "../../../drawingml/colours.ts";
import type { ShapeEffects } from "../../../drawingml/effect-records.ts";
import { radians } from "../../../radians.ts";
import type { ShapeStyle } from "../../look-model.ts";
import { emuToUnits } from "../chart-units.ts";

/** More device pixels than any canvas is wide. */
const OUT_OF_SIGHT = 65_536;

export function styleEffects(
  style: ShapeStyle | undefined,
  fallback?: ShapeStyle,
): ShapeEffects | undefined {
  return style?.effects ?? fallback?.effects;
}

/** `paint` runs once for every effect, and last for the thing itself. */
export const paintWithEffects: typeof castEffects = (context, effects, scale, paint) => {
  castEffects(context, effects, scale, paint);
  paint();
};

/** Nothing is seen yet of the thing itself. */
export function castEffects(
  context: Context2d,
  effects: ShapeEffects | undefined,
  scale: number,
  paint: () => void,
): void {
  const { shadow, glow } = effects ?? {};
  const transform = shadow || glow ? currentTransform(context) : undefined;
  if (!transform) return;
  const pixelsPerUnit = Math.sqrt(Math.abs(determinant(transform)));
  const pixels = (emu: number) => emuToUnits(emu, scale) * pixelsPerUnit;
  const cast = (color: string, blur: number, x: number, y: number) => {
    context.save();
    context.setTransform(multiply(translation(-OUT_OF_SIGHT, 0), transform));
    context.shadowColor = color;
    context.shadowBlur = blur;
    context.shadowOffsetX = OUT_OF_SIGHT + x;
    context.shadowOffsetY = y;
    paint();
    context.restore();
  };
  if (glow) cast(colorToCss(glow.color, glow.alpha), pixels(glow.radius), 0, 0);
  if (shadow) {
    const angle = radians(shadow.dir);
    const distance = pixels(shadow.dist);
    cast(
      colorToCss(shadow.color, shadow.alpha),
      pixels(shadow.blur),
      distance * Math.cos(angle),
      distance * Math.sin(angle),
    );
  }
}
