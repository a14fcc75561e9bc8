// A cartesian chart made ready for layout: what its series are, how they are stacked,
// which axes they have and how far these must reach. Nothing here depends on its size.

import { asFormatted } from "../../../excel-number-format/formatted-text.ts";
import type { CategoryAxis, ValueAxis } from "../../axis-model.ts";
import type { ChartModel } from "../../chart-model.ts";
import { categoryNumber } from "../category-text.ts";
import { MOST_POINTS } from "../element-count.ts";
import { dateScale } from "../scales/category-scale.ts";
import { type CategorySource, categorySources, hasNumbersOnly } from "./category-source.ts";
import { type SeriesRole, type SeriesRoles, seriesRoles, xValue } from "./series-roles.ts";
import { type PlottedSeries, stackSeries } from "./stacking.ts";
import { type CurveAxis, type ValueExtent, valueExtent } from "./value-extents.ts";

export interface MeasuredAxis {
  readonly axis: ValueAxis;
  readonly extent: ValueExtent;
  readonly isPercent: boolean;
}

export interface NamedAxis {
  readonly axis: CategoryAxis;
  readonly source: CategorySource;
}

export interface CartesianData {
  readonly chart: ChartModel;
  readonly roles: SeriesRoles;
  readonly series: readonly PlottedSeries[];
  readonly values: MeasuredAxis;
  readonly secondaryValues: MeasuredAxis | undefined;
  readonly categories: NamedAxis;
  /** There as soon as a series goes by it, shown or not. */
  readonly secondaryCategories: NamedAxis | undefined;
}

/** Nothing when series with categories of their own have more places than a chart may have. */
export function cartesianData(chart: ChartModel): CartesianData | undefined {
  const roles = seriesRoles(chart);
  const sources = categorySources(chart, roles);
  const placesOf = ({ series: own, kind, hasSecondaryCategories }: SeriesRole) => {
    if (kind === "scatter") return own.values.length;
    return sources[hasSecondaryCategories ? "secondary" : "primary"].texts.length;
  };
  const hasOwnPlaces = roles.all.some((role) => role.hasSecondaryCategories);
  const places = roles.all.reduce((sum, role) => sum + placesOf(role), 0);
  if (hasOwnPlaces && places > MOST_POINTS) return undefined;

  const series = stackSeries(roles, placesOf);
  const { valAxis = {}, catAxis, secondaryValAxis, secondaryCatAxis } = chart;
  // The columns of a data table, below which the points stand, are all as wide.
  const dateAxis = chart.dataTable ? undefined : catAxis?.dateAxis;
  const categories = { axis: { ...catAxis, dateAxis }, source: sources.primary };
  const secondaryCategories =
    hasOwnPlaces && secondaryCatAxis
      ? { axis: { fontSizeHpt: 900, ...secondaryCatAxis }, source: sources.secondary }
      : undefined;
  const placesOfCurves = ({ series: own, kind, hasSecondaryCategories }: PlottedSeries) =>
    kind === "scatter"
      ? { xOf: (index: number) => xValue(own, index) }
      : curveAxisOf(chart, (hasSecondaryCategories && secondaryCategories) || categories);
  const measure = (axis: ValueAxis, isSecondary: boolean): MeasuredAxis => {
    const isPercent = roles.isPercent[isSecondary ? "secondary" : "primary"];
    const measured = series.filter((own) => own.isSecondary === isSecondary);
    return {
      axis,
      isPercent,
      extent: valueExtent(chart, measured, axis, isPercent, placesOfCurves),
    };
  };
  return {
    chart,
    roles,
    series,
    values: measure(valAxis, false),
    secondaryValues:
      roles.hasSecondaryValues && secondaryValAxis ? measure(secondaryValAxis, true) : undefined,
    categories,
    secondaryCategories,
  };
}

/** Where points and the curves through them stand, however long the axis will be. */
function curveAxisOf({ date1904 }: ChartModel, { axis, source }: NamedAxis): CurveAxis {
  const dates =
    axis.dateAxis && hasNumbersOnly(source)
      ? dateScale(
          source.texts.map(categoryNumber),
          () => asFormatted(""),
          axis.dateAxis,
          1,
          date1904,
          { isFlipped: false },
        )
      : undefined;
  return dates ?? { xOf: (index) => index + 1 };
}
