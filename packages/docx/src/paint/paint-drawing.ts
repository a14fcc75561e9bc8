// Runs the commands of a drawing.

import type { Context2d } from "@orvane/core/canvas/context-2d";
import {
  applyShapeTransform,
  clipToShapeSilhouette,
  drawShape,
} from "@orvane/core/drawingml/draw-shape";
import type { DrawingCommand, ImageFillCommand } from "../anchors/drawing-command.ts";
import type { ResourcePainter } from "./resource-painter.ts";
import { paintWatermarkText } from "./watermark-text.ts";

export function paintCommandList(
  commands: readonly DrawingCommand[],
  context: Context2d,
  resources: ResourcePainter,
): void {
  for (const command of commands) {
    switch (command.kind) {
      case "resource":
        resources.paint(command.resourceKey, command.rect, context, command.turn);
        break;
      case "drawingml-shape":
        context.save();
        context.globalAlpha *= command.opacity ?? 1;
        drawShape(context, command.plan, 1);
        context.restore();
        break;
      case "drawingml-image-fill":
        paintImageFill(command, context, resources);
        break;
      case "watermark-text":
        paintWatermarkText(context, command);
    }
  }
}

function paintImageFill(
  { plan, resourceKey }: ImageFillCommand,
  context: Context2d,
  resources: ResourcePainter,
): void {
  const { x: xPt, y: yPt, w: widthPt, h: heightPt } = plan.rect;
  applyShapeTransform(context, plan, () => {
    clipToShapeSilhouette(context, plan);
    resources.paint(resourceKey, { xPt, yPt, widthPt, heightPt }, context, plan.transform);
  });
  drawShape(context, plan, 1);
}
