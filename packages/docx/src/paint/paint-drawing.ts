// Runs the commands of a drawing.

import type { Context2d } from "@orvane/core/canvas/context-2d";
import {
  applyShapeTransform,
  drawShape,
  drawUprightShape,
  fillShapeSilhouette,
} from "@orvane/core/drawingml/draw-shape";
import type { ShapeEffects } from "@orvane/core/drawingml/effect-records";
import { EMU_PER_POINT } from "@orvane/core/drawingml/emu";
import { shapeEnclosureBox } from "@orvane/core/drawingml/retained-geometry";
import { paintInnerShadow, paintWithEffects } from "@orvane/core/drawingml/shape-effects";
import type { DrawingmlShape } from "@orvane/core/drawingml/shape-geometry";
import { paintUnavailableImage } from "@orvane/core/image/unavailable-picture";
import type { DrawingCommand } from "../anchors/drawing-command.ts";
import type { RectPt } from "../text/rects.ts";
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
    case "unavailable":
      paintMissingResource(context, command.resourceKind, command.rect);
      break;
    case "drawingml-shape": {
      const { plan, opacity = 1, projection, effects } = command;
      context.globalAlpha *= opacity;
      if (effects) {
        drawShapeWithEffects(context, plan, effects, resources);
        break;
      }
      const paint = (target: Context2d) => drawShape(target, plan, 1, resources);
      const ink = projection && shapeEnclosureBox(plan);
      if (!projection) paint(context);
      else if (ink) paintProjected(context, projection, plan.rect, ink, paint);
      break;
    }
    case "watermark-text": {
      const { opacity, projection } = command;
      context.globalAlpha *= opacity;
      const paint = (target: Context2d) => paintWatermarkText(target, command, resources);
      if (projection)
        paintProjected(context, projection, hostOf(command), watermarkInk(command), paint);
      else paint(context);
    }
  }
}

/** Throws once the sign stands, as whoever shows the page is to hear of it. */
export function paintMissingResource(
  context: Context2d,
  kind: "image" | "chart",
  { xPt: x, yPt: y, widthPt: w, heightPt: h }: RectPt,
): never {
  paintUnavailableImage(context, "picture", { x, y, w, h });
  throw new Error(`A ${kind === "chart" ? "chart" : "picture"} cannot be read`);
}

function drawShapeWithEffects(
  context: Context2d,
  plan: DrawingmlShape,
  effects: ShapeEffects,
  resources: ResourcePainter,
): void {
  const { pictureOf } = resources;
  const upright = { ...plan, transform: { rotationDeg: 0, flipH: false, flipV: false } };
  const ink = shapeEnclosureBox(upright);
  if (!ink) return;
  const placement = { frame: plan.rect, ink, scale: 1 / EMU_PER_POINT };
  const onFilled = (filled: Context2d) => {
    const { innerShadow } = effects;
    if (!innerShadow) return;
    paintInnerShadow(filled, innerShadow, placement, (layer) => fillShapeSilhouette(layer, plan));
  };
  applyShapeTransform(context, plan, () =>
    paintWithEffects(
      context,
      effects,
      placement,
      (layer) => drawUprightShape(layer, plan, 1, { pictureOf, onFilled }),
      resources,
    ),
  );
}
