// Widths of texts for those who lay a chart out before they have its canvas.

import type { Context2d } from "../../../canvas/context-2d.ts";
import { createSurface } from "../../../canvas/surfaces.ts";
import { measureText } from "../../../text/shown-texts.ts";

let context: Context2d | undefined;

/**
 * The width in the units that the font's size is written in; 0 where the platform has no
 * canvas at all.
 */
export function textWidth(text: string, font: string): number {
  context ??= createSurface(1, 1)?.context;
  if (!context) return 0;
  if (context.font !== font) context.font = font;
  return measureText(context, text).width;
}
