// Where a shape stands, how it is turned, and where its shadows fall. Points.

import type { ShapeTransform } from "@orvane/core/drawingml/shape-geometry";
import type { Rect } from "../text/rects.ts";
import type { ParagraphShapeRun } from "../text/runs/paragraph-run.ts";

export interface ShapePlace {
  readonly rect: Rect;
  /** Of a member of a group: in place of its own. */
  readonly turn?: ShapeTransform;
}

export function turnOfShape(
  { rotation = 0, flipH = false, flipV = false }: ParagraphShapeRun,
  { turn }: ShapePlace,
): ShapeTransform {
  return turn ?? { rotationDeg: rotation, flipH, flipV };
}

interface ShadowPass {
  readonly rect: Rect;
  readonly color: string;
  readonly opacity: number;
}

/** Copies of the shape in one colour, painted before it. */
export function shadowPasses(
  { vmlShadow }: ParagraphShapeRun,
  { xPt, yPt, widthPt, heightPt }: Rect,
): readonly ShadowPass[] {
  if (!vmlShadow || vmlShadow.kind === "perspective" || !(vmlShadow.opacity > 0)) return [];
  const { offset, color, offset2, color2, opacity } = vmlShadow;
  const passes = [
    { offset, color },
    { offset: offset2, color: color2 ?? color },
  ];
  return passes.flatMap(({ offset, color }) => {
    if (!offset) return [];
    const rect = {
      xPt: xPt + offset.xPt + offset.xFraction * widthPt,
      yPt: yPt + offset.yPt + offset.yFraction * heightPt,
      widthPt,
      heightPt,
    };
    return { rect, color, opacity };
  });
}
