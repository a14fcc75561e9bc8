// The scale of the primary value axis, from the data and what the chart asks for.
// Percent axes count in per cent here, while the chart keeps their bounds and units as
// fractions.

import type { ChartModel } from "../../chart-model.ts";
import type { ValAxisFields } from "../../primary-axes.ts";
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
  chart: Pick<ChartModel, keyof ValAxisFields>,
  dataLow: number,
  dataHigh: number,
  axisLenPt?: number,
  isPercent = false,
  orientation: AxisOrientation = "vertical",
  smoothed?: readonly [low: number, high: number],
  mayLeaveZero = false,
): ValueScale {
  const { valAxisLogBase: logBase, valAxisMinorGridlines, valAxisMinorTickMark } = chart;
  const inAxisUnits = (value: number | undefined) =>
    value !== undefined && isPercent ? value * 100 : value;
  const isLinear = !isLogarithmic(logBase);
  const [smoothedLow, smoothedHigh] = (isPercent && smoothed) || [0, 0];
  const widensLow = chart.valMin === undefined && smoothedLow < Math.min(dataLow, 0);
  const widensHigh = chart.valMax === undefined && smoothedHigh > Math.max(dataHigh, 0);

  let majorUnit = inAxisUnits(chart.valAxisMajorUnit);
  if (isPercent && isLinear && !isUnit(majorUnit)) {
    const low = widensLow ? smoothedLow : dataLow;
    const high = widensHigh ? smoothedHigh : dataHigh;
    majorUnit = automaticPercentUnit(low, high, orientation, axisLenPt);
  }
  const unit = isLinear && isUnit(majorUnit) ? majorUnit : undefined;
  const dataMin = widensLow && unit ? Math.floor(smoothedLow / unit) * unit : dataLow;
  const dataMax = widensHigh && unit ? Math.ceil(smoothedHigh / unit) * unit : dataHigh;

  const needsMinorTicks = valAxisMinorTickMark !== undefined && valAxisMinorTickMark !== "none";
  const scale = resolveScale({
    dataMin,
    dataMax,
    explicitMin: inAxisUnits(chart.valMin) ?? (isPercent ? dataMin : undefined),
    explicitMax: inAxisUnits(chart.valMax) ?? (isPercent ? dataMax : undefined),
    ticksOnMultiples: chart.valMin === undefined,
    axisLenPt,
    axisOrientation: orientation,
    majorUnit,
    minorUnit: inAxisUnits(chart.valAxisMinorUnit),
    needMinor: valAxisMinorGridlines === true || needsMinorTicks,
    logBase,
    mayLeaveZero,
    reversed: chart.valAxisReversed === true,
  });
  return {
    min: scale.min,
    max: scale.max,
    step: scale.majorUnit,
    majorLines: scale.majorTicks,
    minorLines: valAxisMinorGridlines === true ? scale.minorTicks : [],
    minorTicks: scale.minorTicks,
    frac: scale.fraction,
  };
}

function isUnit(value: number | undefined): value is number {
  return value !== undefined && Number.isFinite(value) && value > 0;
}
