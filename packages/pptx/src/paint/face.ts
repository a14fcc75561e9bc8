// The flat face of a shape or picture. One that stands in a scene has a camera, bevelled
// edges and depth; all that gives it those belongs here. It is painted flat so far.

import type { Context2d } from "@orvane/core/canvas/context-2d";
import type { Rect } from "@orvane/core/drawingml/drawing-records";
import type { Effects3D, ElementBase } from "@orvane/core/models/slide";

export type FacePainter = (context: Context2d, frame: Rect) => void;

/**
 * `paint` draws the face, or what is written on it, into a frame. The context draws as
 * the element is turned and mirrored.
 */
export function paintFace(
  context: Context2d,
  _element: ElementBase & Effects3D,
  frame: Rect,
  _scale: number,
  paint: FacePainter,
): void {
  paint(context, frame);
}
