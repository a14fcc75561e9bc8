// Where a value of a series lies on the canvas. Series on different axes have spaces of
// their own in the same plot.

import { clipToRect } from "../../../canvas/context-2d.ts";
import type { Rect } from "../../../drawingml/drawing-records.ts";
import type { ChartPainting } from "../chart-painting.ts";
import { clamp } from "../chart-units.ts";
import type { CategoryScale } from "../scales/category-scale.ts";
import type { ValueScale } from "../scales/value-scale.ts";
import { primaryCrossing } from "./axis-places.ts";
import type { CartesianData } from "./cartesian-data.ts";
import type { CartesianLayout } from "./cartesian-layout.ts";
import { secondaryCrossing } from "./secondary-bands.ts";
import type { SeriesRole } from "./series-roles.ts";

export interface PlotSpace extends ChartPainting {
  readonly plot: Rect;
  readonly categories: CategoryScale;
  readonly values: ValueScale;
  /** What bars and areas stand on. */
  readonly base: number;
  readonly pointAt: (x: number, value: number) => Point;
  /** Where data labels stand already; shared by all spaces of the plot. */
  readonly labelBoxes: Rect[];
}

export interface Point {
  readonly x: number;
  readonly y: number;
}

export type SpaceOf = (
  role: Pick<SeriesRole, "isHorizontal" | "isSecondary" | "hasSecondaryCategories">,
) => PlotSpace;

export function seriesSpaces(
  painting: ChartPainting,
  { chart, values: primary }: CartesianData,
  layout: CartesianLayout,
): SpaceOf {
  const { plot, secondaryValues, secondaryCategories } = layout;
  const spaces = new Map<string, PlotSpace>();
  const labelBoxes: Rect[] = [];
  return ({ isHorizontal, isSecondary, hasSecondaryCategories }) => {
    const key = `${isHorizontal} ${isSecondary} ${hasSecondaryCategories}`;
    const known = spaces.get(key);
    if (known) return known;
    const { values } = (isSecondary && secondaryValues) || layout.values;
    const categories = (hasSecondaryCategories && secondaryCategories?.scale) || layout.categories;
    const space: PlotSpace = {
      ...painting,
      chart,
      plot,
      categories,
      values,
      labelBoxes,
      base: isSecondary
        ? secondaryCrossing(chart, values)
        : primaryCrossing(chart, values, primary.isPercent),
      pointAt: (x, value) => {
        const [along, up] = [categories.fractionOf(x), values.frac(value)];
        return isHorizontal
          ? { x: plot.x + up * plot.w, y: plot.y + along * plot.h }
          : { x: plot.x + along * plot.w, y: plot.y + (1 - up) * plot.h };
      },
    };
    spaces.set(key, space);
    return space;
  };
}

/** Lines may touch the plot's edge but not leave it. */
export function clipToPlot({ context, plot }: PlotSpace, margin: number): void {
  clipToRect(context, plot.x - margin, plot.y - margin, plot.w + 2 * margin, plot.h + 2 * margin);
}

/** Whether a point stands between the ends that its axis was given. */
export function isInSight({ categories }: PlotSpace, x: number): boolean {
  return isWithinAxis(categories.fractionOf(x));
}

export function isOnAxis({ values }: PlotSpace, value: number): boolean {
  return isWithinAxis(values.frac(value));
}

function isWithinAxis(fraction: number): boolean {
  return Math.abs(fraction - clamp(fraction, 0, 1)) < 1e-9;
}
