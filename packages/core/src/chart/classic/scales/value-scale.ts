// The scale of a value axis, from the data and what the chart asks for. Percent axes count in per
// cent here, while the chart keeps their bounds and units as fractions.

import type { ValueAxis } from "../../axis-model.ts";
import {
  type AxisOrientation,
  automaticPercentUnit,
  isLogarithmic,
  resolveScale,
} from "./resolve-scale.ts";

export interface ValueScale {
  readonly min: number;
  readonly max: number;
  readonly step: number;
  /** Where ticks, labels and major gridlines stand. */
  readonly majorLines: readonly number[];
  /** Empty unless the chart asks for minor gridlines. */
  readonly minorLines: readonly number[];
  readonly minorTicks: readonly number[];
  /** Where a value stands, from 0 at the axis's start to 1 at its end. */
  readonly frac: (value: number) => number;
}

/** `smoothed` is how far smoothed curves reach, for percent axes alone. */
export function valueAxisScale(
  axis: ValueAxis,
  dataLow: number,
  dataHigh: number,
  axisLenPt?: number,
  isPercent = false,
  orientation: AxisOrientation = "vertical",
  smoothed?: readonly [low: number, high: number],
  mayLeaveZero = false,
): ValueScale {
  const { logBase, minorGridlines, minorTickMark } = axis;
  const inAxisUnits = (value: number | undefined) =>
    value !== undefined && isPercent ? value * 100 : value;
  const isLinear = !isLogarithmic(logBase);
  const [smoothedLow, smoothedHigh] = (isPercent && smoothed) || [0, 0];
  const widensLow = axis.min === undefined && smoothedLow < Math.min(dataLow, 0);
  const widensHigh = axis.max === undefined && smoothedHigh > Math.max(dataHigh, 0);

  let majorUnit = inAxisUnits(axis.majorUnit);
  if (isPercent && isLinear && !isUnit(majorUnit)) {
    const low = widensLow ? smoothedLow : dataLow;
    const high = widensHigh ? smoothedHigh : dataHigh;
    majorUnit = automaticPercentUnit(low, high, orientation, axisLenPt);
  }
  const unit = isLinear && isUnit(majorUnit) ? majorUnit : undefined;
  const dataMin = widensLow && unit ? Math.floor(smoothedLow / unit) * unit : dataLow;
  const dataMax = widensHigh && unit ? Math.ceil(smoothedHigh / unit) * unit : dataHigh;

  const needsMinorTicks = minorTickMark !== undefined && minorTickMark !== "none";
  const scale = resolveScale({
    dataMin,
    dataMax,
    explicitMin: inAxisUnits(axis.min) ?? (isPercent ? dataMin : undefined),
    explicitMax: inAxisUnits(axis.max) ?? (isPercent ? dataMax : undefined),
    ticksOnMultiples: axis.min === undefined,
    axisLenPt,
    axisOrientation: orientation,
    majorUnit,
    minorUnit: inAxisUnits(axis.minorUnit),
    needMinor: minorGridlines === true || needsMinorTicks,
    logBase,
    mayLeaveZero,
    reversed: axis.orientation === "maxMin",
  });
  return {
    min: scale.min,
    max: scale.max,
    step: scale.majorUnit,
    majorLines: scale.majorTicks,
    minorLines: minorGridlines === true ? scale.minorTicks : [],
    minorTicks: scale.minorTicks,
    frac: scale.fraction,
  };
}

function isUnit(value: number | undefined): value is number {
  return value !== undefined && Number.isFinite(value) && value > 0;
}
