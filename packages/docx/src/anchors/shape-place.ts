// Where a shape stands, how it is turned, and where its shadows fall. Points.

import type { ShapeTransform } from "@orvane/core/drawingml/shape-geometry";
import type { AnchorAcquisition, VmlProjection } from "@orvane/core/models/word-drawings";
import type { RectPt } from "../text/rects.ts";
import type { ParagraphShapeRun } from "../text/runs/paragraph-run.ts";
import type { Projection } from "./drawing-command.ts";

export interface ShapePlace {
  readonly rect: RectPt;
  /** A member of a group is turned like this, in place of its own turn. */
  readonly turn?: ShapeTransform;
}

/** Where a member of a group stands; what stands alone fills the frame. */
export function placeInFrame(frame: RectPt, { extent, group }: AnchorAcquisition): ShapePlace {
  const child = group?.resolvedChildFrame;
  if (!child) return { rect: frame };
  // A group may have been given another size than its members were written for.
  const across = frame.widthPt / (extent.widthPt || frame.widthPt || 1);
  const down = frame.heightPt / (extent.heightPt || frame.heightPt || 1);
  const rect = {
    xPt: frame.xPt + child.offsetXPt * across,
    yPt: frame.yPt + child.offsetYPt * down,
    widthPt: child.widthPt * across,
    heightPt: child.heightPt * down,
  };
  const { rotationDeg, flipH, flipV } = child;
  return { rect, turn: { rotationDeg, flipH, flipV } };
}

export function turnOfShape(
  { rotation = 0, flipH = false, flipV = false }: ParagraphShapeRun,
  { turn }: ShapePlace,
): ShapeTransform {
  return turn ?? { rotationDeg: rotation, flipH, flipV };
}

interface ShadowPass {
  readonly rect: RectPt;
  readonly color: string;
  readonly opacity: number;
  readonly projection?: Projection;
}

/** Copies of the shape in one colour, painted before it. */
export function shadowPasses(
  { vmlShadow }: ParagraphShapeRun,
  rect: RectPt,
): readonly ShadowPass[] {
  if (!vmlShadow || !(vmlShadow.opacity > 0)) return [];
  const { xPt, yPt, widthPt, heightPt } = rect;
  const { kind, offset, color, offset2, color2, opacity } = vmlShadow;
  if (kind === "perspective")
    return [{ rect, color, opacity, projection: projectionOf(vmlShadow) }];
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

export function projectionOf({
  matrix = [1, 0, 0, 1, 0, 0],
  origin = [0, 0],
  offset,
  absolutePerspective = false,
}: VmlProjection): Projection {
  const [a, b, c, d, alongX, alongY] = matrix;
  return {
    linear: { a, b, c, d },
    vanishing: [alongX, alongY],
    absolutePerspective,
    origin,
    offset,
  };
}
