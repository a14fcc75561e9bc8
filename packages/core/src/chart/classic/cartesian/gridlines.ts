// The lines across the plot behind its series, at the ticks of all axes.

import type { ChartLine } from "../../look-model.ts";
import { crispLines } from "../styles/crisp-lines.ts";
import { applyChartLine } from "../styles/line-style.ts";
import type { CartesianData } from "./cartesian-data.ts";
import type { CartesianLayout } from "./cartesian-layout.ts";
import type { PlotSpace } from "./plot-space.ts";

const automaticColor = "D9D9D9";
const minorColor = "EDEDED";
/** The line at zero, which bars stand on, is darker unless the author styled them all. */
const zeroColor = "AAAAAA";

export function paintGridlines(
  space: PlotSpace,
  { chart, roles, secondaryCategories }: CartesianData,
  { values, categories, secondaryCategories: secondary }: CartesianLayout,
): void {
  const { context, plot, scale } = space;
  const stroke = (
    fractions: readonly number[],
    isUpright: boolean,
    line: ChartLine | undefined,
    color: string,
    width = 0.75 * scale,
  ) => {
    context.save();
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

  const { isHorizontal } = roles;
  if (!chart.valAxisHidden) {
    const { frac, majorLines, minorLines, step } = values.values;
    const fractionOf = (value: number) => (isHorizontal ? frac(value) : 1 - frac(value));
    const style = chart.valAxisMajorGridlineStyle;
    stroke(minorLines.map(fractionOf), isHorizontal, chart.valAxisMinorGridlineStyle, minorColor);
    if (chart.valAxisMajorGridlines) {
      const isZero = (value: number) => !style && Math.abs(value) < step * 1e-9;
      const lines = majorLines.filter((value) => !isZero(value)).map(fractionOf);
      const zero = majorLines.filter(isZero).map(fractionOf);
      stroke(lines, isHorizontal, style, automaticColor);
      stroke(zero, isHorizontal, undefined, zeroColor, scale);
    }
  }
  const ticks = ({ tickCount, tick }: typeof categories) =>
    Array.from({ length: tickCount }, (_, index) => tick(index));
  if (chart.catAxisMinorGridlines && !chart.catAxisHidden) {
    const { catAxisMinorGridlineStyle: style } = chart;
    stroke(categories.minorTicks(), !isHorizontal, style, minorColor);
  }
  if (chart.catAxisMajorGridlines && !chart.catAxisHidden) {
    stroke(ticks(categories), !isHorizontal, chart.catAxisMajorGridlineStyle, automaticColor);
  }
  if (secondary?.bands) {
    const { minorGridlines, majorGridlines } = secondaryCategories?.axis ?? {};
    if (minorGridlines) stroke(secondary.scale.minorTicks(), true, undefined, minorColor);
    if (majorGridlines) stroke(ticks(secondary.scale), true, undefined, automaticColor);
  }
}
