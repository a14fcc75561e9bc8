// The line around a shape, or around the letters that fill it.

import type { Line } from "@orvane/core/drawingml/drawing-records";
import type { ParagraphShapeRun } from "../text/runs/paragraph-run.ts";

export function shapeLine(shape: Partial<ParagraphShapeRun>): Line | undefined {
  const { stroke, strokeFill, strokeWidth = 0.75 } = shape;
  // A width or dash alone draws nothing: without a colour or a fill for the stroke there is no
  // line.
  if (!stroke && !strokeFill) return undefined;
  // `shapeLine` also serves the pens of single edges, which is why a partial shape is enough.
  // Without a width, the line is 0.75 wide.
  return {
    width: strokeWidth,
    ...(stroke && { color: stroke }),
    fill: strokeFill,
    ...(shape.strokeDash && { dashStyle: shape.strokeDash }),
    customDash: shape.strokeCustomDash,
    lineCap: shape.strokeCap,
    lineJoin: shape.strokeJoin,
    miterLimit: shape.strokeMiterLimit,
    cmpd: shape.strokeCompound,
    align: shape.strokeAlignment,
    headEnd: shape.headEnd,
    tailEnd: shape.tailEnd,
  };
}
