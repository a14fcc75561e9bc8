// Widths of texts for those who lay a chart out before they have its canvas.

import type { Context2d } from "../../../canvas/context-2d.ts";
import { createSurface } from "../../../canvas/surfaces.ts";
import type { LineBox } from "../../../text/body/body-geometry.ts";
import { measureText } from "../../../text/shown-texts.ts";

let context: Context2d | undefined;

/**
 * The width in the units that the font's size is written in; 0 where the platform has no
 * canvas at all.
 */
export function textWidth(text: string, font: string): number {
  const own = contextWith(font);
  return own ? measureText(own, text).width : 0;
}

/** How far the font's letters may reach above and below their baseline. */
export function fontBox(font: string): LineBox {
  const metrics = contextWith(font)?.measureText("M");
  const { fontBoundingBoxAscent: ascent = 0, fontBoundingBoxDescent: descent = 0 } = metrics ?? {};
  return { ascent, descent };
}

function contextWith(font: string): Context2d | undefined {
  context ??= createSurface(1, 1)?.context;
  if (context && context.font !== font) context.font = font;
  return context;
}
