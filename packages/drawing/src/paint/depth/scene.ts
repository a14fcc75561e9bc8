// How a shape with depth is seen: where its face and its back are, and which is nearer.

import { type Point, translation } from "@orvane/core/canvas/affine";
import { chain, flat, type Projection, projectPoint } from "@orvane/core/canvas/projection";
import type { Rect } from "@orvane/core/drawingml/drawing-records";
import { EMU_PER_INCH } from "@orvane/core/drawingml/emu";
import { cornersOf } from "@orvane/core/drawingml/rect-bounds";
import type { Effects3D } from "@orvane/core/models/slide";
import {
  type Camera,
  cameraChangesDrawing,
  cameraFacing,
  extrusionOffset,
  faceProjection,
} from "./camera.ts";

export interface Scene {
  readonly camera: Camera;
  /** Leads from where the shape is painted flat to where the camera shows its near side. */
  readonly near: Projection;
  readonly far: Projection;
  /** How far apart the two are seen. */
  readonly offset: number;
  /** The near side is the back. */
  readonly backFacing: boolean;
}

/** Nothing for a shape that is seen as it is painted. `scale` is the units of `frame` to an EMU. */
export function sceneOf(
  { scene3d, sp3d }: Effects3D,
  { x, y, w, h }: Rect,
  scale: number,
): Scene | undefined {
  // Seen from the front, a solid hides all that lies behind its face.
  if (!scene3d?.camera) return undefined;
  const depth = Math.max(0, sp3d?.extrusionH ?? 0) * scale;
  const camera = { ...scene3d.camera, unitsPerInch: EMU_PER_INCH * scale, sceneDepth: depth };
  if (!cameraChangesDrawing(camera, w, h, depth)) return undefined;
  const place = (behind: number) =>
    chain(
      { ...translation(x, y), ...flat },
      chain(faceProjection(camera, w, h, behind), { ...translation(-x, -y), ...flat }),
    );
  const [front, back] = [place(0), place(depth)];
  const { backFacing } = cameraFacing(camera);
  const away = extrusionOffset(camera, w, h, depth);
  return {
    camera,
    backFacing,
    offset: Math.hypot(away.x, away.y),
    ...(backFacing ? { near: back, far: front } : { near: front, far: back }),
  };
}

/** Whether the camera shows some of the solid at the point. It counts as a box. */
export function sceneContains({ near, far }: Scene, frame: Rect, point: Point): boolean {
  const [front, back] = [near, far].map((plane) =>
    cornersOf(frame).map((corner) => projectPoint(plane, corner) ?? corner),
  );
  const sides = front!.map((corner, index) => {
    const next = (index + 1) % 4;
    return [corner, front![next]!, back![next]!, back![index]!];
  });
  return [front!, back!, ...sides].some((side) => isInside(side, point));
}

/** The corners stand around it in order. */
function isInside(corners: readonly Point[], { x, y }: Point): boolean {
  const turns = corners.map((from, index) => {
    const to = corners[(index + 1) % corners.length]!;
    return (to.x - from.x) * (y - from.y) - (to.y - from.y) * (x - from.x);
  });
  return turns.every((turn) => turn > 0) || turns.every((turn) => turn < 0);
}
