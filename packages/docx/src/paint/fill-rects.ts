// Areas of one colour, such as shading and highlights. Their edges lie between device
// pixels: where two of them meet, the ground would else show through as a hairline.

import { identity } from "@orvane/core/canvas/affine";
import { type Context2d, currentTransform } from "@orvane/core/canvas/context-2d";
import type { RectPt } from "../text/rects.ts";

export function fillRects(context: Context2d, rects: readonly RectPt[], color: string): void {
  const { a, b, c, d, e, f } = currentTransform(context) ?? identity;
  const isUpright = b === 0 && c === 0 && a > 0 && d > 0;
  context.fillStyle = color;
  for (const { xPt, yPt, widthPt, heightPt } of rects) {
    if (!isUpright) {
      context.fillRect(xPt, yPt, widthPt, heightPt);
      continue;
    }
    const left = (Math.round(xPt * a + e) - e) / a;
    const top = (Math.round(yPt * d + f) - f) / d;
    const right = (Math.round((xPt + widthPt) * a + e) - e) / a;
    const bottom = (Math.round((yPt + heightPt) * d + f) - f) / d;
    context.fillRect(left, top, right - left, bottom - top);
  }
}
