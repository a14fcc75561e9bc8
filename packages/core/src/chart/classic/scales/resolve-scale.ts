// Chooses the bounds and units of a value axis. Automatic bounds hold zero, unless the axis
// may leave it, and some air beyond the data; units are 1, 2 or 5 times a power of ten, as
// small as the labels have room for.

import { axisTicks } from "./axis-ticks.ts";

export type AxisOrientation = "vertical" | "horizontal";

export interface ScaleRequest {
  readonly dataMin: number;
  readonly dataMax: number;
  /** Absent bounds and units are chosen here. */
  readonly explicitMin?: number | undefined;
  readonly explicitMax?: number | undefined;
  /** Ticks stand on multiples of their unit, even where the axis begins between two. */
  readonly ticksOnMultiples?: boolean | undefined;
  /** Points; absent when the axis is not laid out. */
  readonly axisLenPt?: number | undefined;
  readonly axisOrientation: AxisOrientation;
  readonly majorUnit?: number | undefined;
  readonly minorUnit?: number | undefined;
  readonly needMinor: boolean;
  /** Lets an axis begin near its data when that lies far from zero, as years do. */
  readonly mayLeaveZero?: boolean | undefined;
  /** The base that the chart names. An axis with a base below 2 is linear. */
  readonly logBase?: number | undefined;
  readonly reversed: boolean;
}

export interface ResolvedScale {
  readonly min: number;
  readonly max: number;
  readonly majorUnit: number;
  readonly majorTicks: readonly number[];
  readonly minorTicks: readonly number[];
  /** Where a value stands, from 0 at the axis's start to 1 at its end. */
  readonly fraction: (value: number) => number;
}

const MOST_INTERVALS = 10;
/** Points that a label needs along the axis. */
const labelRoom = { vertical: 15, horizontal: 36 };
/** This share of the data's span stays free beyond it. */
const AIR = 0.05;
const MINOR_TICKS_PER_MAJOR = 5;
/** An axis leaves zero out only if its data spans at most this share of the way to zero. */
const NEAR_SHARE = 1 / 6;

export function isLogarithmic(logBase: number | undefined): logBase is number {
  return logBase !== undefined && Number.isFinite(logBase) && logBase >= 2;
}

export function resolveScale(request: ScaleRequest): ResolvedScale {
  return isLogarithmic(request.logBase)
    ? logarithmicScale(request, request.logBase)
    : linearScale(request);
}

/** The smallest round unit that cuts the span into no more pieces than there is room for. */
function roundUnit(span: number, orientation: AxisOrientation, axisLenPt = Infinity): number {
  const fitting = Math.floor(axisLenPt / labelRoom[orientation]);
  const smallest = span / Math.min(MOST_INTERVALS, Math.max(1, fitting));
  const power = 10 ** Math.floor(Math.log10(smallest));
  const digit = [1, 2, 5].find((candidate) => candidate * power >= smallest * (1 - 1e-9)) ?? 10;
  return withoutNoise(digit * power);
}

/** Percent axes end where their data ends, so nothing is added to the span. */
export function automaticPercentUnit(
  low: number,
  high: number,
  orientation: AxisOrientation,
  axisLenPt?: number,
): number {
  return roundUnit(high - low || 100, orientation, axisLenPt);
}

function linearScale(request: ScaleRequest): ResolvedScale {
  const { explicitMin, explicitMax, axisOrientation, axisLenPt, needMinor } = request;
  const [low, high] = automaticExtent(request);
  const padding = Math.max(0, (explicitMax ?? high) - (explicitMin ?? low)) * AIR;
  const paddedMin = explicitMin ?? (low === 0 ? 0 : low - padding);
  const paddedMax = explicitMax ?? (high === 0 ? 0 : high + padding);
  const span = paddedMax > paddedMin ? paddedMax - paddedMin : Math.abs(paddedMin) || 1;
  const majorUnit =
    request.majorUnit && request.majorUnit > 0
      ? request.majorUnit
      : roundUnit(span, axisOrientation, axisLenPt);
  const min = explicitMin ?? withoutNoise(Math.floor(paddedMin / majorUnit) * majorUnit);
  const wantedMax = explicitMax ?? withoutNoise(Math.ceil(paddedMax / majorUnit) * majorUnit);
  const max = wantedMax > min ? wantedMax : min + majorUnit;
  const minorUnit =
    request.minorUnit && request.minorUnit > 0
      ? request.minorUnit
      : majorUnit / MINOR_TICKS_PER_MAJOR;
  const firstTick = request.ticksOnMultiples ? Math.floor(min / majorUnit) * majorUnit : min;
  const isOnAxis = (tick: number) => tick >= min - majorUnit * 1e-9;
  // What is left of a sum that should be zero would be read out as a tiny number.
  const cleaned = (tick: number) => (Math.abs(tick) < majorUnit * 1e-9 ? 0 : withoutNoise(tick));
  const minorTicks = needMinor ? axisTicks(firstTick, max, minorUnit, "skip", majorUnit) : [];
  return {
    min,
    max,
    majorUnit,
    majorTicks: axisTicks(firstTick, max, majorUnit).filter(isOnAxis).map(cleaned),
    minorTicks: minorTicks.filter(isOnAxis),
    fraction: directed((value) => (value - min) / (max - min), request),
  };
}

function automaticExtent({ dataMin, dataMax, mayLeaveZero }: ScaleRequest): [number, number] {
  const farthest = Math.max(Math.abs(dataMin), Math.abs(dataMax));
  const span = dataMax - dataMin;
  // What is the same everywhere has no span that could tell the unit.
  const isFar = dataMin * dataMax > 0 && span > 0 && span < farthest * NEAR_SHARE;
  return mayLeaveZero && isFar ? [dataMin, dataMax] : [Math.min(0, dataMin), Math.max(0, dataMax)];
}

function logarithmicScale(request: ScaleRequest, base: number): ResolvedScale {
  const { dataMin, dataMax, explicitMin, explicitMax } = request;
  const exponent = (value: number) => withoutNoise(Math.log(value) / Math.log(base));
  const power = (value: number) => withoutNoise(base ** value);
  const largest = dataMax > 0 ? dataMax : base;
  // Zero has no place here; without a smallest value the axis begins at 1.
  const smallest = dataMin > 0 ? dataMin : Math.min(1, largest);
  const min = explicitMin && explicitMin > 0 ? explicitMin : power(Math.floor(exponent(smallest)));
  const wantedMax =
    explicitMax && explicitMax > 0 ? explicitMax : power(Math.ceil(exponent(largest)));
  const max = wantedMax > min ? wantedMax : min * base;
  const [first, last] = [exponent(min), exponent(max)];
  const majorTicks = axisTicks(first, last, 1).map(power);
  const minorTicks = request.needMinor
    ? majorTicks.flatMap((tick) => axisTicks(2, base - 1, 1, "skip").map((times) => times * tick))
    : [];
  return {
    min,
    max,
    majorUnit: base,
    majorTicks,
    minorTicks: minorTicks.filter((tick) => tick < max),
    fraction: directed(
      (value) => (value > 0 ? (exponent(value) - first) / (last - first) : 0),
      request,
    ),
  };
}

function directed(
  fraction: (value: number) => number,
  { reversed }: ScaleRequest,
): (value: number) => number {
  return reversed ? (value) => 1 - fraction(value) : fraction;
}

/** 0.1 + 0.2 is 0.3 on an axis. */
export function withoutNoise(value: number): number {
  return Number(value.toPrecision(15));
}
