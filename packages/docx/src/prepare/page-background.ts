// The ground on which all pages of a document stand: a colour, and gradients or pictures
// over it.

import type { DrawingmlShape } from "@orvane/core/drawingml/shape-geometry";
import type { PageBackground } from "@orvane/core/models/word-document";
import type { DrawingCommand } from "../anchors/drawing-command.ts";

export interface PageBackgroundPaint {
  /** The colour has its "#" in front. */
  readonly color?: string;
  readonly commands: readonly DrawingCommand[];
}

export function paintPageBackground(
  { color, fills = [] }: PageBackground,
  widthPt: number,
  heightPt: number,
): PageBackgroundPaint {
  const page: DrawingmlShape = {
    rect: { x: 0, y: 0, w: widthPt, h: heightPt },
    transform: { rotationDeg: 0, flipH: false, flipV: false },
    geometry: { kind: "preset", name: "rect", adjustments: [] },
  };
  return {
    ...(color && { color: `#${color}` }),
    commands: fills.map((fill) => ({ kind: "drawingml-shape", plan: { ...page, fill } })),
  };
}
