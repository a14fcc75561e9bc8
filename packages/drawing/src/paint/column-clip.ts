// Keeps what is painted within a column of the slide, from its top edge to its bottom.

import { invert, isFiniteAffine, transformPoint } from "@orvane/core/canvas/affine";
import { type Context2d, currentTransform } from "@orvane/core/canvas/context-2d";

export function clipToColumn(context: Context2d, x: number, width: number): void {
  const transform = currentTransform(context);
  const deviceToUser = transform && isFiniteAffine(transform) ? invert(transform) : undefined;
  if (!deviceToUser) return;
  const { width: right, height: bottom } = context.canvas;
  const heights = [
    { x: 0, y: 0 },
    { x: right, y: 0 },
    { x: 0, y: bottom },
    { x: right, y: bottom },
  ].map((corner) => transformPoint(deviceToUser, corner).y);
  const top = Math.min(...heights);
  context.beginPath();
  context.rect(x, top, width, Math.max(...heights) - top);
  context.clip();
}
