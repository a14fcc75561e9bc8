// Smoothed lines swing out beyond their points. This tells how far, so that the value
// axis can hold the whole curve.

import { isLogarithmic, withoutNoise } from "./resolve-scale.ts";

/** How much of the way between its neighbours a point sends its curve along. */
const TENSION = 1 / 6;

/** The two control points between the second and the third of four neighbours. */
export function controlPoints(
  before: number,
  start: number,
  end: number,
  after: number,
): [number, number] {
  return [start + (end - before) * TENSION, end - (after - start) * TENSION];
}

/**
 * How far smoothed lines reach, in values of the axis. The runs hold no blanks. Nothing
 * when no run bends.
 */
export function smoothedLineExtent(
  runs: readonly (readonly number[])[],
  logBase?: number,
): [low: number, high: number] | undefined {
  const base = isLogarithmic(logBase) ? logBase : undefined;
  const isUsable = (value: number) => Number.isFinite(value) && (base === undefined || value > 0);
  let [low, high] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY];
  const join = (value: number) => {
    low = Math.min(low, value);
    high = Math.max(high, value);
  };
  for (const run of runs) {
    if (run.length < 3 || !run.every(isUsable)) continue;
    const values = base === undefined ? run : run.map((value) => Math.log(value) / Math.log(base));
    for (let index = 0; index + 1 < values.length; index++) {
      const [start, end] = [values[index]!, values[index + 1]!];
      const [leave, arrive] = controlPoints(
        values[index - 1] ?? start,
        start,
        end,
        values[index + 2] ?? end,
      );
      join(start);
      join(end);
      for (const at of turningPoints(start, leave, arrive, end)) {
        const rest = 1 - at;
        join(
          rest ** 3 * start +
            3 * rest ** 2 * at * leave +
            3 * rest * at ** 2 * arrive +
            at ** 3 * end,
        );
      }
    }
  }
  if (low > high) return undefined;
  return base === undefined ? [low, high] : [withoutNoise(base ** low), withoutNoise(base ** high)];
}

/** Where the curve runs level, between 0 and 1. */
function turningPoints(start: number, leave: number, arrive: number, end: number): number[] {
  let a = -start + 3 * leave - 3 * arrive + end;
  let b = 2 * (start - 2 * leave + arrive);
  let c = leave - start;
  const largest = Math.max(Math.abs(a), Math.abs(b), Math.abs(c));
  if (largest === 0 || !Number.isFinite(largest)) return [];
  [a, b, c] = [a / largest, b / largest, c / largest];
  const isInside = (at: number) => at > 0 && at < 1;
  if (Math.abs(a) <= 1e-12) return Math.abs(b) > 1e-12 ? [-c / b].filter(isInside) : [];
  const discriminant = b ** 2 - 4 * a * c;
  if (discriminant < 0) return [];
  const root = Math.sqrt(discriminant);
  return [(-b - root) / (2 * a), (-b + root) / (2 * a)].filter(isInside);
}
