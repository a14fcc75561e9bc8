// The pictures, charts and formulas of one page, decoded and ready to be drawn. What could
// not be had draws its placeholder.

import type { Context2d } from "@orvane/core/canvas/context-2d";
import type { Rect } from "../text/float-records.ts";

export interface ResourcePainter {
  /** Tiled pictures fill `area`, which is the rectangle itself if it is absent. */
  paint(resourceKey: string, rect: Rect, context: Context2d, area?: Rect): void;
}
