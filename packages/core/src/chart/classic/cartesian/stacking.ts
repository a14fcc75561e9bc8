// Finds where on its value axis each point begins and ends. Bars pile up away from zero on
// both sides of it; lines and areas add signed values.

import type { ErrorBars } from "../../series-model.ts";
import { type SeriesRole, type SeriesRoles, seriesGroups } from "./series-roles.ts";

export interface PlottedSeries extends SeriesRole {
  /** Zero unless something lies below. */
  readonly starts: readonly number[];
  /** Blank points end where they start; whether one is blank stands in the series. */
  readonly ends: readonly number[];
  /** Each point's share of the whole. Only charts of shares have it. */
  readonly shares?: readonly number[] | undefined;
  readonly errorBars: readonly ErrorBars[];
}

/** `pointCount` is how many places the series has on its category axis. */
export function stackSeries(
  { all, isPercent }: SeriesRoles,
  pointCount: (role: SeriesRole) => number,
): PlottedSeries[] {
  const plotted = new Map<SeriesRole, PlottedSeries>();
  for (const group of seriesGroups(all)) {
    const whole = isPercent[group[0]!.isSecondary ? "secondary" : "primary"] ? 100 : 1;
    for (const { role, series } of stackGroup(group, Math.max(...group.map(pointCount)), whole)) {
      plotted.set(role, series);
    }
  }
  return all.map((role) => plotted.get(role)!);
}

function stackGroup(group: readonly SeriesRole[], count: number, whole: number) {
  const { grouping, kind } = group[0]!;
  const isShare = grouping === "percentStacked";
  const factors = isShare ? shareFactors(group, count, whole) : undefined;
  // One pile grows above zero and one below; lines and areas use the first for both.
  const piles = [new Float64Array(count), new Float64Array(count)] as const;
  return group.map((role) => {
    const starts: number[] = [];
    const ends: number[] = [];
    for (let index = 0; index < count; index++) {
      const value = valueAt(role, index) * (factors?.[index] ?? 1);
      const pile = piles[kind === "bar" && value < 0 ? 1 : 0];
      const start = role.series.starts?.[index] ?? (grouping === "clustered" ? 0 : pile[index]!);
      starts.push(start);
      ends.push(start + value);
      pile[index] = start + value;
    }
    const shares = isShare ? ends.map((end, index) => (end - starts[index]!) / whole) : undefined;
    const errorBars = scaledErrorBars(role, factors);
    return { role, series: { ...role, starts, ends, shares, errorBars } };
  });
}

function valueAt({ series }: SeriesRole, index: number): number {
  const value = series.values[index];
  return Number.isFinite(value) ? value! : 0;
}

function shareFactors(group: readonly SeriesRole[], count: number, whole: number): number[] {
  return Array.from({ length: count }, (_, index) => {
    const sum = group.reduce((total, role) => total + Math.abs(valueAt(role, index)), 0);
    return whole / (sum || 1);
  });
}

function scaledErrorBars(
  { series: { errBars = [] } }: SeriesRole,
  factors: readonly number[] | undefined,
): readonly ErrorBars[] {
  if (!factors) return errBars;
  const scale = (lengths: ErrorBars["plus"]) =>
    lengths.map((length, index) => (length === null ? null : length * (factors[index] ?? 1)));
  return errBars.map((bars) => ({
    ...bars,
    plus: scale(bars.plus),
    minus: scale(bars.minus),
    offsets: bars.offsets && scale(bars.offsets),
  }));
}
