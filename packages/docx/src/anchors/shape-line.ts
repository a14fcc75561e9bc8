// The line around a shape, or around the letters that fill it.

import type { Line } from "@orvane/core/drawingml/drawing-records";
import type { ParagraphShapeRun } from "../text/runs/paragraph-run.ts";

export function shapeLine(shape: Partial<ParagraphShapeRun>): Line | undefined {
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
