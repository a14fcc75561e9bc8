// The pictures, charts and formulas of one page, decoded and ready to be drawn. What could
// not be had draws its placeholder.

import type { Context2d } from "@orvane/core/canvas/context-2d";
import type { ShapePainting } from "@orvane/core/drawingml/draw-shape";
import type { ShapeTransform } from "@orvane/core/drawingml/shape-geometry";
import type { RectPt } from "../text/rects.ts";

export interface ResourcePainter extends Required<Pick<ShapePainting, "pictureOf">> {
  /** Pictures are turned as their document says, or by `turn`. */
  paint(resourceKey: string, rect: RectPt, context: Context2d, turn?: ShapeTransform): void;
  /** The colour that a formula in the text was marked with. */
  groundOf?(resourceKey: string): string | undefined;
}
