// How a shape of a document is painted: its shadow, its geometry with fill and outline, or
// the text that fills it. Points.

import type { Line } from "@orvane/core/drawingml/drawing-records";
import type { ShapeEffects } from "@orvane/core/drawingml/effect-records";
import {
  type DrawingmlShape,
  mostShapeWork,
  resolveShapeGeometry,
} from "@orvane/core/drawingml/shape-geometry";
import type { Rect } from "../text/rects.ts";
import type { ParagraphShapeRun } from "../text/runs/paragraph-run.ts";
import type { TextLayoutService } from "../text/shaping/shaping-records.ts";
import type { DrawingCommand, ShapeCommand } from "./drawing-command.ts";
import { type ShapePlace, shadowPasses, turnOfShape } from "./shape-place.ts";
import { bentTextOf, planBentText, planTextPath, showsTextPath } from "./text-path.ts";

export function planShapePaint(
  shape: ParagraphShapeRun,
  place: ShapePlace,
  text: TextLayoutService,
): readonly DrawingCommand[] {
  if (showsTextPath(shape)) return planTextPath(shape, place, text);
  const { fill, fillOpacity: opacity } = shape;
  const stroke = shapeLine(shape);
  const outline: DrawingmlShape = {
    rect: frameOf(place.rect),
    transform: turnOfShape(shape, place),
    geometry: geometryOf(shape),
    ...(stroke && { stroke }),
  };
  const shadows = shadowPasses(shape, place.rect).map(
    ({ rect, color, opacity, cast }): ShapeCommand => ({
      kind: "drawingml-shape",
      plan: resolved({
        ...outline,
        rect: frameOf(rect),
        ...(stroke && { stroke: { ...stroke, color, fill: undefined } }),
        ...(fill && { fill: { fillType: "solid", color } }),
      }),
      opacity,
      ...(cast && { cast }),
    }),
  );
  const { shadow, innerShadow, glow, softEdge, reflection } = shape;
  const hasEffects = shadow ?? innerShadow ?? glow ?? softEdge ?? reflection;
  const effects: ShapeEffects = { shadow, innerShadow, glow, softEdge, reflection };
  const drawn = (plan: DrawingmlShape): ShapeCommand => ({
    kind: "drawingml-shape",
    plan: resolved(plan),
    ...(hasEffects && { effects }),
  });
  const bent = bentTextOf(shape);
  const letters = bent ? planBentText(shape, place, bent, text) : [];
  if (!fill || opacity === undefined || opacity === 1)
    return [...shadows, drawn({ ...outline, ...(fill && { fill }) }), ...letters];
  // The fill alone is seen through, not the line about it.
  const inside = { ...drawn({ ...outline, stroke: undefined, fill }), opacity };
  return [...shadows, inside, ...(stroke ? [drawn(outline)] : [])];
}

/** Once and for all. What takes too much work fails when it is painted, which costs only itself. */
function resolved(plan: DrawingmlShape): DrawingmlShape {
  try {
    return { ...plan, resolvedGeometry: resolveShapeGeometry(plan, 1, mostShapeWork) };
  } catch {
    return plan;
  }
}

function frameOf({ xPt: x, yPt: y, widthPt: w, heightPt: h }: Rect): DrawingmlShape["rect"] {
  return { x, y, w, h };
}

function geometryOf(shape: ParagraphShapeRun): DrawingmlShape["geometry"] {
  const { subpaths, subpathPaint: paint, presetGeometry, adjValues = [] } = shape;
  if (subpaths?.length) return { kind: "custom", subpaths, ...(paint && { paint }) };
  return {
    kind: "preset",
    name: presetGeometry ?? "rect",
    adjustments: adjValues.map((value) => value ?? undefined),
  };
}

function shapeLine(shape: ParagraphShapeRun): Line | undefined {
  const { stroke, strokeFill, strokeWidth = 0.75 } = shape;
  if (!stroke && !strokeFill) return undefined;
  return {
    width: strokeWidth,
    ...(stroke && { color: stroke }),
    ...(strokeFill && { fill: strokeFill }),
    ...(shape.strokeDash && { dashStyle: shape.strokeDash }),
    ...(shape.strokeCustomDash && { customDash: shape.strokeCustomDash }),
    ...(shape.strokeCap && { lineCap: shape.strokeCap }),
    ...(shape.strokeJoin && { lineJoin: shape.strokeJoin }),
    ...(shape.strokeMiterLimit !== undefined && { miterLimit: shape.strokeMiterLimit }),
    ...(shape.strokeCompound && { cmpd: shape.strokeCompound }),
    ...(shape.strokeAlignment && { align: shape.strokeAlignment }),
    ...(shape.headEnd && { headEnd: shape.headEnd }),
    ...(shape.tailEnd && { tailEnd: shape.tailEnd }),
  };
}
