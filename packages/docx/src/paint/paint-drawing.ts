// Runs the commands of a drawing.

import type { Context2d } from "@orvane/core/canvas/context-2d";
import { drawShape } from "@orvane/core/drawingml/draw-shape";
import { shapeEnclosureBox } from "@orvane/core/drawingml/retained-geometry";
import type { DrawingCommand } from "../anchors/drawing-command.ts";
import { paintProjected } from "./paint-projected.ts";
import type { ResourcePainter } from "./resource-painter.ts";
import { hostOf, paintWatermarkText, watermarkInk } from "./watermark-text.ts";

export function paintCommand(
  context: Context2d,
  command: DrawingCommand,
  resources: ResourcePainter,
): void {
  switch (command.kind) {
    case "resource":
      resources.paint(command.resourceKey, command.rect, context, command.turn);
      break;
    case "drawingml-shape": {
      const { plan, opacity = 1, cast } = command;
      context.globalAlpha *= opacity;
      const paint = (target: Context2d) => drawShape(target, plan, 1, resources);
      const ink = cast && shapeEnclosureBox(plan);
      if (!cast) paint(context);
      else if (ink) paintProjected(context, cast, plan.rect, ink, paint);
      break;
    }
    case "watermark-text": {
      const { opacity, cast } = command;
      context.globalAlpha *= opacity;
      const paint = (target: Context2d) => paintWatermarkText(target, command, resources);
      if (cast) paintProjected(context, cast, hostOf(command), watermarkInk(command), paint);
      else paint(context);
    }
  }
}
