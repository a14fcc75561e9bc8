// Runs the commands of a drawing.

import type { Context2d } from "@orvane/core/canvas/context-2d";
import { clipToShapeSilhouette, drawShape } from "@orvane/core/drawingml/draw-shape";
import type { DrawingCommand, ImageFillCommand } from "../anchors/drawing-command.ts";
import type { ResourcePainter } from "./resource-painter.ts";

export function paintCommandList(
  commands: readonly DrawingCommand[],
  context: Context2d,
  resources: ResourcePainter,
): void {
  for (const command of commands) {
    context.save();
    switch (command.kind) {
      case "resource":
        resources.paint(command.resourceKey, command.rect, context);
        break;
      case "drawingml-shape":
        context.globalAlpha *= command.opacity ?? 1;
        drawShape(context, command.plan, 1);
        break;
      case "drawingml-image-fill":
        paintImageFill(command, context, resources);
        break;
      case "watermark-text":
        break;
    }
    context.restore();
  }
}

function paintImageFill(
  { plan, resourceKey, fillRect = {} }: ImageFillCommand,
  context: Context2d,
  resources: ResourcePainter,
): void {
  const { x, y, w, h } = plan.rect;
  const { l = 0, t = 0, r = 0, b = 0 } = fillRect;
  const rect = {
    xPt: x + l * w,
    yPt: y + t * h,
    widthPt: w * (1 - l - r),
    heightPt: h * (1 - t - b),
  };
  clipToShapeSilhouette(context, plan);
  resources.paint(resourceKey, rect, context, { xPt: x, yPt: y, widthPt: w, heightPt: h });
}
