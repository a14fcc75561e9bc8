// The line of one data point: what the point itself says wins over its series,
// paint, width, dashes and ends each for themselves.

import type { ChartModel } from "../../chart-model.ts";
import type { ChartexStyle } from "../../look-model.ts";
import { type LineElement, type ResolvedLineStyle, resolveRoleLineStyle } from "./line-style.ts";

type StyledChart = Pick<ChartModel, "chartexDataPointStyle" | "chartexDataPointLineStyle">;

/** Lines of data points take their geometry from the role for lines as well. */
function geometryRoles(chart: StyledChart, role: ChartexStyle | undefined) {
  // With the chart's own data point style as role, the line style stands second and gives geometry
  // only if the first settles none. Another role stands alone.
  return role === chart.chartexDataPointStyle ? [role, chart.chartexDataPointLineStyle] : [role];
}

export function resolveDataPointLineStyle(
  chart: StyledChart,
  series: LineElement,
  override: LineElement | undefined,
  pointIndex: number,
  defaultColor: string,
  role = chart.chartexDataPointStyle,
): ResolvedLineStyle {
  const element = override && hasLineSettings(override) ? mergeLines(series, override) : series;
  const roles = geometryRoles(chart, role);
  // When neither the element nor the role has a paint, resolveRoleLineStyle seeks geometry among
  // the paint roles, so the chart's line style then has no say.
  return resolveRoleLineStyle(element, [role], roles, pointIndex, defaultColor);
}

function hasLineSettings({ lineColor, lineHidden, lineWidthEmu, chartexStyle }: LineElement) {
  return (
    lineColor !== undefined ||
    lineHidden !== undefined ||
    lineWidthEmu !== undefined ||
    chartexStyle !== undefined
  );
}

/**
 * By itself, `lineHidden: false` is a setting above but no paint here, so such a point keeps its
 * series' paint.
 */
function hasPaint({ lineColor, lineHidden, chartexStyle }: LineElement): boolean {
  if (lineColor || lineHidden) return true;
  if (!chartexStyle) return false;
  const { lineHidden: isHidden, linePaints, lineColors } = chartexStyle;
  return Boolean(isHidden || linePaints?.some(Boolean) || lineColors?.some(Boolean));
}

function mergeLines(series: LineElement, override: LineElement): LineElement {
  // Colour, hidden flag and style come from one side together. Mixed, a series' style colours
  // would cover the point's plain `lineColor`, which is read after the style.
  const painted = hasPaint(override) ? override : series;
  const own = override.chartexStyle;
  const inherited = series.chartexStyle;
  const dashes = own?.lineDash || own?.lineCustomDash ? own : inherited;
  // Geometry follows the spread to replace what the painted side brought, even with undefined.
  // Width 300 on the point beats 100 in the series' style.
  return {
    lineColor: painted.lineColor,
    lineHidden: painted.lineHidden,
    chartexStyle: {
      ...painted.chartexStyle,
      lineWidthEmu:
        own?.lineWidthEmu ??
        override.lineWidthEmu ??
        inherited?.lineWidthEmu ??
        series.lineWidthEmu,
      lineDash: dashes?.lineDash,
      lineCustomDash: dashes?.lineCustomDash,
      lineCap: own?.lineCap ?? inherited?.lineCap,
      lineJoin: own?.lineJoin ?? inherited?.lineJoin,
    },
  };
}
