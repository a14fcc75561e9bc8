// What the painters of a chart and of its parts hand on to each other.

import type { Context2d } from "../../canvas/context-2d.ts";
import type { Rect } from "../../drawingml/drawing-records.ts";
import type { ChartModel } from "../chart-model.ts";

export interface ChartSurface {
  readonly context: Context2d;
  /** Canvas units to a point. */
  readonly scale: number;
  /** How far the surface is turned, in degrees. Some fills don't turn with it. */
  readonly rotation: number;
}

export interface ChartPainting extends ChartSurface {
  readonly chart: ChartModel;
  /** Where the whole chart stands. */
  readonly rect: Rect;
}
