// Runs the commands of a drawing.

import { type Affine, identity, invert, multiply } from "@orvane/core/canvas/affine";
import { type Context2d, currentTransform } from "@orvane/core/canvas/context-2d";
import {
  applyShapeTransform,
  drawShape,
  drawUprightShape,
} from "@orvane/core/drawingml/draw-shape";
import type { Rect } from "@orvane/core/drawingml/drawing-records";
import { boundsUnder, type LayerPainter } from "@orvane/core/drawingml/effect-layer";
import type { ShapeEffects } from "@orvane/core/drawingml/effect-records";
import { EMU_PER_POINT } from "@orvane/core/drawingml/emu";
import { grownRect, rectAround } from "@orvane/core/drawingml/rect-bounds";
import { shapeEnclosureBox } from "@orvane/core/drawingml/retained-geometry";
import { paintInnerShadow, paintWithEffects } from "@orvane/core/drawingml/shape-effects";
import { type DrawingmlShape, shapeTransform } from "@orvane/core/drawingml/shape-geometry";
import { paintUnavailableImage } from "@orvane/core/image/unavailable-picture";
import type { DrawingCommand } from "../anchors/drawing-command.ts";
import { type RectPt, rectOf } from "../text/rects.ts";
import type { TogetherDrawing } from "./page-visitor.ts";
import { paintProjected } from "./paint-projected.ts";
import type { ResourcePainter } from "./resource-painter.ts";
import { paintWatermarkText, watermarkInk } from "./watermark-text.ts";

const upright = { rotationDeg: 0, flipH: false, flipV: false };

/**
 * Leaves globalAlpha changed and lets errors through, so the caller has to give each command a
 * state of its own, as the page painter does.
 */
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
      // Multiplied and not set, so that an opacity already in force still counts: 0.5 within 0.5
      // gives 0.25.
      context.globalAlpha *= opacity;
      // A shape with effects is done here and does not go on to the projection below.
      if (effects) {
        drawShapeWithEffects(context, plan, effects, resources);
        break;
      }
      const paint = (target: Context2d) => drawShape(target, plan, 1, resources);
      // The projection needs to know how far the shape reaches; where there is no such box,
      // nothing is painted.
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
        paintProjected(context, projection, rectOf(command.rect), watermarkInk(command), paint);
      else paint(context);
    }
  }
}

/** Throws once the sign stands, as whoever shows the page is to hear of it. */
export function paintMissingResource(
  context: Context2d,
  kind: "image" | "chart",
  rect: RectPt,
): never {
  paintUnavailableImage(context, "picture", rectOf(rect));
  throw new Error(`A ${kind === "chart" ? "chart" : "picture"} cannot be read`);
}

/**
 * The painter may get another context than this one, and the way there from the pixels of
 * this one.
 */
export function paintTogether(
  context: Context2d,
  { commands, flowBounds, shared }: TogetherDrawing,
  resources: ResourcePainter,
  paint: (layer: Context2d, toLayer: Affine) => void,
): void {
  const { effects, turn: transform = upright } = shared;
  const frame = rectOf(flowBounds);
  const turned = { rect: frame, transform };
  const toPage = shapeTransform(turned);
  // Leads from the page into the group's own frame before its turn. A transform that cannot be
  // inverted counts as none.
  const back = invert(toPage) ?? identity;
  // Starting from the frame, the ink covers at least the frame, also when there are no commands.
  const ink = commands.map((command) => inkOf(command, back)).reduce(rectAround, frame);
  const placement = { frame, ink, scale: 1 / EMU_PER_POINT };
  applyShapeTransform(context, turned, () => {
    // Taken after the turn was applied, so it leads from this context's pixels into the turned
    // frame.
    const fromPixel = invert(currentTransform(context) ?? identity) ?? identity;
    const { textRendering } = context;
    const paintLayer = (layer: Context2d) => {
      // Another context would begin with its own text rendering, and the letters could come out
      // differently in it.
      layer.textRendering = textRendering;
      // From a pixel of this context into the frame, and from there to the layer's pixels. If the
      // layer is this context itself, the two cancel out and content stays where it was.
      paint(layer, multiply(currentTransform(layer) ?? identity, fromPixel));
    };
    paintWithEffects(context, effects, placement, paintLayer, resources);
  });
}

/** What a member of a group casts by itself is part of it. */
function inkOf(command: DrawingCommand, toFrame: Affine): Rect {
  // The other kinds are taken to reach as far as their rect.
  if (command.kind !== "drawingml-shape") return boundsUnder(toFrame, rectOf(command.rect));
  const { plan, effects: { shadow, glow } = {} } = command;
  // The shape's own turn comes first, then the way from the page into the group's frame.
  const frame = boundsUnder(multiply(toFrame, shapeTransform(plan)), plan.rect);
  // The farther of the two counts for all sides, whatever the shadow's direction. A shadow with
  // dist 127 000 and blur 25 400 reaches 12 points and a glow of 63 500 reaches 5, so the box
  // grows by 12.
  const reach = Math.max(glow?.radius ?? 0, shadow ? shadow.dist + shadow.blur : 0) / EMU_PER_POINT;
  // A shape whose outline cannot be measured still counts with its rect.
  return grownRect(rectAround(enclosureOf(plan, toFrame) ?? frame, frame), reach);
}

/** What cannot be painted must not take the others along. */
function enclosureOf(plan: DrawingmlShape, toFrame: Affine): Rect | undefined {
  try {
    return shapeEnclosureBox(plan, toFrame);
  } catch {
    return undefined;
  }
}

/**
 * Turns the context once and does everything else as if the shape stood upright, so that its
 * effects turn along with it.
 */
function drawShapeWithEffects(
  context: Context2d,
  plan: DrawingmlShape,
  effects: ShapeEffects,
  resources: ResourcePainter,
): void {
  const { pictureOf } = resources;
  // Measured without the turn, as the context is turned below; with it, the turn would count
  // twice.
  const ink = shapeEnclosureBox({ ...plan, transform: upright });
  if (!ink) return;
  const placement = { frame: plan.rect, ink, scale: 1 / EMU_PER_POINT };
  // The inner shadow needs the painter of the filled area, which only the drawing of the shape can
  // hand over.
  const onFilled = (filled: Context2d, paintFilled: LayerPainter) => {
    const { innerShadow } = effects;
    if (innerShadow) paintInnerShadow(filled, innerShadow, placement, paintFilled);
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
