// The first axes of a chart are members of the chart itself, with a prefix that names the axis: what
// is `lineColor` in the record of an axis is `valAxisLineColor` or `catAxisLineColor` there.

import type { AxisCommon, CategoryAxis, DateAxis, ValueAxis } from "./axis-model.ts";
import type { ChartModel } from "./chart-model.ts";

type Prefix = "valAxis" | "catAxis";

type Prefixed<Name extends Prefix, Axis> = {
  readonly [Member in keyof Axis as `${Name}${Capitalize<Member & string>}`]: Axis[Member];
};

/** A chart says these in other words, or means something else by them. */
type OwnWords = "orientation" | "min" | "max" | "dateAxis" | "crosses" | "crossesAt";

/** The first value axis. */
export interface ValAxisFields extends Prefixed<"valAxis", Omit<ValueAxis, OwnWords>> {
  readonly valMin?: number;
  readonly valMax?: number;
  readonly valAxisReversed?: boolean;
  /** The value at which the category axis stands. */
  readonly valAxisCrosses?: "autoZero" | "min" | "max";
  /** That value as a number. It wins over `valAxisCrosses`. */
  readonly valAxisCrossesAt?: number;
  /** Where the value axis stands: beside the first category, or in its middle. */
  readonly valAxisCrossBetween?: "between" | "midCat";
}

/** The first category axis. */
export interface CatAxisFields extends Prefixed<"catAxis", Omit<CategoryAxis, OwnWords>> {
  readonly catAxisDate?: DateAxis;
  readonly catAxisReversed?: boolean;
  /** Where on this axis the value axis stands: at its start or, in scatter charts, at zero. */
  readonly catAxisCrosses?: "min" | "max";
  /**
   * Where the value axis stands instead, as the number of a category, a date or, in scatter
   * charts, a value.
   */
  readonly catAxisCrossesAt?: number;
  /** Grouped categories show their innermost names alone. */
  readonly catAxisNoMultiLevelLabels?: boolean;
}

export function valueAxisMembers({ min, max, ...axis }: ValueAxis): ValAxisFields {
  return { ...spread("valAxis", axis), valMin: min, valMax: max };
}

export function categoryAxisMembers({ dateAxis, ...axis }: CategoryAxis): CatAxisFields {
  return { ...spread("catAxis", axis), catAxisDate: dateAxis };
}

function spread(prefix: Prefix, { orientation, ...axis }: AxisCommon): object {
  const members = Object.entries({ ...axis, reversed: orientation === "maxMin" });
  return Object.fromEntries(
    members.map(([name, value]) => [prefix + name[0]?.toUpperCase() + name.slice(1), value]),
  );
}

export function primaryValueAxis(chart: ChartModel): ValueAxis {
  return { ...gathered("valAxis", chart), min: chart.valMin, max: chart.valMax };
}

export function primaryCategoryAxis(chart: ChartModel): CategoryAxis {
  // The columns of a data table, below which the points stand, are all as wide.
  const dateAxis = chart.dataTable ? undefined : chart.catAxisDate;
  return { ...gathered("catAxis", chart), dateAxis, crosses: undefined, crossesAt: undefined };
}

function gathered(prefix: Prefix, chart: ChartModel): AxisCommon {
  const own = Object.entries(chart).filter(([name]) => name.startsWith(prefix));
  const axis = Object.fromEntries(
    own.map(([name, value]) => {
      const member = name.slice(prefix.length);
      return [member[0]?.toLowerCase() + member.slice(1), value];
    }),
  );
  return {
    ...axis,
    orientation: axis.reversed ? "maxMin" : "minMax",
    lineHidden: axis.lineHidden || axis.hidden,
  };
}
