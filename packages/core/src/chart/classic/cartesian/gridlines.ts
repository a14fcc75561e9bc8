// The lines across the plot behind its series, at the ticks of all axes.

import type { ChartLine } from "../../look-model.ts";
import type { ValueLabels } from "../axes/value-axis.ts";
import type { CategoryScale } from "../scales/category-scale.ts";
import { crispLines } from "../styles/crisp-lines.ts";
import { applyChartLine } from "../styles/line-style.ts";
import type { CartesianData, NamedAxis } from "./cartesian-data.ts";
import type { CartesianLayout } from "./cartesian-layout.ts";
import type { PlotSpace } from "./plot-space.ts";

const automaticColor = "D9D9D9";
const minorColor = "EDEDED";
/** The line at zero, which bars stand on, is darker unless the author styled them all. */
const zeroColor = "AAAAAA";

export function paintGridlines(
  space: PlotSpace,
  data: CartesianData,
  layout: CartesianLayout,
): void {
  const { context, plot, scale } = space;
  // Fractions count from the left or the top edge of the plot. `isUpright` tells which of the two
  // coordinates is used; the other runs across the whole plot.
  const stroke = (
    fractions: readonly number[],
    isUpright: boolean,
    line: ChartLine | undefined,
    color: string,
    width = 0.75 * scale,
  ) => {
    context.save();
    // The plot is untouched when there are no lines or `applyChartLine` declines the style.
    if (fractions.length > 0 && applyChartLine(context, line, scale, { color, width }, plot)) {
      const crisp = crispLines(context);
      context.beginPath();
      for (const fraction of fractions) {
        const x = crisp.x(plot.x + fraction * plot.w);
        const y = crisp.y(plot.y + fraction * plot.h);
        context.moveTo(isUpright ? x : plot.x, isUpright ? plot.y : y);
        context.lineTo(isUpright ? x : plot.x + plot.w, isUpright ? plot.y + plot.h : y);
      }
      context.stroke();
    }
    context.restore();
  };

  const { isHorizontal } = data.roles;
  const paintValues = ({ axis, values: { frac, majorLines, minorLines, step } }: ValueLabels) => {
    if (axis.hidden) return;
    // Canvas y grows downwards, so on an upright axis a value a quarter of the way up lies at 0.75
    // from the top.
    const fractionOf = (value: number) => (isHorizontal ? frac(value) : 1 - frac(value));
    // Minor lines go first so that major ones cover them where both meet.
    stroke(minorLines.map(fractionOf), isHorizontal, axis.minorGridlineStyle, minorColor);
    if (!axis.majorGridlines) return;
    const style = axis.majorGridlineStyle;
    // Ticks may miss zero by a rounding error, hence the tolerance: with a step of 0.1, anything
    // within 1e-10 counts as zero. Once a style is given no line counts as zero, and all share one
    // stroke.
    const isZero = (value: number) => !style && Math.abs(value) < step * 1e-9;
    const lines = majorLines.filter((value) => !isZero(value)).map(fractionOf);
    const zero = majorLines.filter(isZero).map(fractionOf);
    stroke(lines, isHorizontal, style, automaticColor);
    // Comes after the other major lines, and is one point wide instead of 0.75.
    stroke(zero, isHorizontal, undefined, zeroColor, scale);
  };
  // Category lines run across those of the values, hence the negated `isHorizontal`.
  const paintCategories = ({ axis }: NamedAxis, places: CategoryScale) => {
    if (axis.hidden) return;
    const { majorGridlineStyle, minorGridlineStyle } = axis;
    const ticks = Array.from({ length: places.tickCount }, (_, index) => places.tick(index));
    if (axis.minorGridlines)
      stroke(places.minorTicks(), !isHorizontal, minorGridlineStyle, minorColor);
    if (axis.majorGridlines) stroke(ticks, !isHorizontal, majorGridlineStyle, automaticColor);
  };
  // The secondary axis is painted first, so the primary lines lie on top where they coincide.
  if (layout.secondaryValues) paintValues(layout.secondaryValues);
  paintValues(layout.values);
  paintCategories(data.categories, layout.categories);
  if (data.secondaryCategories && layout.secondaryCategories)
    paintCategories(data.secondaryCategories, layout.secondaryCategories.scale);
}
