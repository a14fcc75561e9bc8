// The table of a three-dimensional chart's numbers. It stands below the floor, with the names
// of the series to the left.

import type { Rect } from "../../drawingml/drawing-records.ts";
import { boundsOf } from "../../drawingml/rect-bounds.ts";
import { radians } from "../../radians.ts";
import type { CartesianData } from "../classic/cartesian/cartesian-data.ts";
import type { PlotInsets } from "../classic/cartesian/plot-insets.ts";
import type { ChartPainting } from "../classic/chart-painting.ts";
import {
  type DataTableLayout,
  type DataTablePlace,
  measureDataTable,
} from "../classic/legend/data-table.ts";
import type { BoxView } from "./box-view.ts";

interface TableBelow {
  readonly layout: DataTableLayout;
  readonly namesX: number;
  /** The columns stand below the front of the plot, which then has no names of its own. */
  readonly namesCategories: boolean;
  /** What it leaves of the plot. */
  readonly above: Rect;
}

/** A table that leaves the plot less than this share of the chart's size is left out. */
const LEAST_SHARE = 0.25;

export function layoutTableBelow(
  { context, rect, scale }: ChartPainting,
  { chart, roles }: CartesianData,
  { dataTable: room, legendBands, bottomTitle }: PlotInsets,
  plot: Rect,
): TableBelow | undefined {
  const namesX = rect.x + legendBands.legLeftW;
  const x = Math.max(plot.x, namesX + (room?.leftWidth ?? 0));
  const w = plot.x + plot.w - x;
  // Only the room above the table tells how wide the columns are.
  const columnWidth = (0.8 * w) / chart.categories.length;
  const layout = measureDataTable(context, chart, room, columnWidth, scale);
  if (!layout) return undefined;
  const below = layout.totalHeight + bottomTitle.band + legendBands.legBottomH + 4 * scale;
  const h = Math.min(plot.h, rect.y + rect.h - below - plot.y);
  if (w < LEAST_SHARE * rect.w || h < LEAST_SHARE * rect.h) return undefined;
  const { rightAngleAxes, rotY = 0 } = chart.view3D ?? {};
  const isFromFront = rightAngleAxes || Math.cos(radians(rotY)) > 0.7;
  const namesCategories = isFromFront && !roles.isHorizontal;
  return { layout, namesX, namesCategories, above: { x, y: plot.y, w, h } };
}

export function placeBelow(
  { project }: BoxView,
  { namesX, namesCategories, above }: TableBelow,
): DataTablePlace {
  const depths = namesCategories ? [0] : [0, 1];
  const floor = boundsOf([0, 1].flatMap((x) => depths.map((z) => project(x, 0, z))));
  const y = namesCategories ? floor.y + floor.h : above.y + above.h;
  return { x: floor.x, y, width: floor.w, namesX };
}
