// The pictures, charts and formulas of one page, decoded and ready to be drawn. What could
// not be had draws its placeholder.

import type { Context2d } from "@orvane/core/canvas/context-2d";
import type { ShapeTransform } from "@orvane/core/drawingml/shape-geometry";
import type { Rect } from "../text/rects.ts";

export interface ResourcePainter {
  /**
   * Pictures are turned as their document says, or by `turn`. The context of a picture that
   * fills a shape is turned already; the picture may turn back.
   */
  paint(resourceKey: string, rect: Rect, context: Context2d, turn?: ShapeTransform): void;
}
