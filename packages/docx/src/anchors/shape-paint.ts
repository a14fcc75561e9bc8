// How a shape of a document is painted: its geometry with fill and outline, in points.

import type { Fill, ImageFill, Line } from "@orvane/core/drawingml/drawing-records";
import type { DrawingmlShape } from "@orvane/core/drawingml/shape-geometry";
import type { Rect } from "../text/float-records.ts";
import type { ParagraphShapeRun } from "../text/paragraph-run.ts";
import type { DrawingCommand, ShapePaintPlan } from "./drawing-command.ts";

export interface ShapePlace {
  readonly rect: Rect;
  /** Of a member of a group: in place of its own. */
  readonly turn?: {
    readonly rotationDeg: number;
    readonly flipH: boolean;
    readonly flipV: boolean;
  };
}

export function planShapePaint(
  shape: ParagraphShapeRun,
  { rect, turn }: ShapePlace,
  imageKey: (path: string) => string,
): ShapePaintPlan {
  const { rotation = 0, flipH = false, flipV = false, fill, vmlPicture } = shape;
  const stroke = shapeLine(shape);
  const isPicture = fill?.fillType === "image";
  const plan: DrawingmlShape = {
    rect: { x: rect.xPt, y: rect.yPt, w: rect.widthPt, h: rect.heightPt },
    transform: turn ?? { rotationDeg: rotation, flipH, flipV },
    geometry: shape.subpaths?.length
      ? {
          kind: "custom",
          subpaths: shape.subpaths,
          ...(shape.subpathPaint && { paint: shape.subpathPaint }),
        }
      : {
          kind: "preset",
          name: shape.presetGeometry ?? "rect",
          adjustments: (shape.adjValues ?? []).map((value) => value ?? undefined),
        },
    ...(stroke && { stroke }),
    ...(fill && !isPicture && { fill: fill as Exclude<Fill, ImageFill> }),
  };
  const commands: DrawingCommand[] = [];
  if (isPicture) {
    const { fillRect, imagePath } = fill;
    commands.push({
      kind: "drawingml-image-fill",
      plan: { ...plan, stroke: undefined },
      resourceKey: imageKey(imagePath),
      ...(fillRect && { fillRect }),
    });
  }
  const { fillOpacity: opacity } = shape;
  commands.push({ kind: "drawingml-shape", plan, ...(opacity !== undefined && { opacity }) });
  if (vmlPicture) {
    const resourceKey = imageKey(vmlPicture.imagePath);
    commands.push({ kind: "resource", resourceKind: "image", resourceKey, rect });
  }
  return { commands, diagnostics: [] };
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
    ...(shape.headEnd && { headEnd: shape.headEnd }),
    ...(shape.tailEnd && { tailEnd: shape.tailEnd }),
  };
}
