// Where the points of a chart stand along their axis, whether it names categories, shows
// dates or, below scatter charts, counts. All places are fractions of the plot from its
// left, or from its top where bars lie on their side.

import { asFormatted, type FormattedText } from "../../../excel-number-format/formatted-text.ts";
import type { DateAxis } from "../../axis-model.ts";
import { type CurvePlaces, type DateTick, dateAxisPlacement } from "./date-axis.ts";
import { resolveScale, type ScaleRequest } from "./resolve-scale.ts";

export interface CategoryScale {
  /** What a point without an x of its own has: 1, 2, 3 … or its date. */
  readonly xOf: (index: number) => number;
  readonly fractionOf: (x: number) => number;
  /** Where an axis stands that crosses at a point: before the point unless it is on a tick. */
  readonly crossingAt: (x: number) => number;
  /** The room of one point. */
  readonly bandOf: (index: number) => number;
  readonly count: number;
  readonly label: (index: number) => AxisLabel;
  readonly tickCount: number;
  readonly tick: (index: number) => number;
  readonly minorTicks: () => readonly number[];
  /** Where curves are sampled; at even distances where this is absent. */
  readonly curvePlaces?: CurvePlaces | undefined;
  /** The first point is at the right, or at the bottom. */
  readonly isFlipped: boolean;
  /** Whether a few labels say as much as all of them, as with dates and numbers. */
  readonly isContinuous: boolean;
}

export interface AxisLabel {
  readonly fraction: number;
  readonly text: FormattedText;
}

export interface CategoryScaleOptions {
  readonly isFlipped: boolean;
  /** Points stand on the ticks, the first and last of them on the plot's edges. */
  readonly isMidCategory?: boolean | undefined;
  /** So many places behind the last point are left free. */
  readonly freePlaces?: number | undefined;
}

export function categoryScale(
  pointCount: number,
  textOf: (index: number) => FormattedText,
  { isFlipped, isMidCategory = false, freePlaces = 0 }: CategoryScaleOptions,
  isContinuous = false,
): CategoryScale {
  const count = pointCount + freePlaces;
  const turned = (fraction: number) => (isFlipped ? 1 - fraction : fraction);
  const onTicks = isMidCategory && count > 1;
  const fractionOf = (x: number) => turned(onTicks ? (x - 1) / (count - 1) : (x - 0.5) / count);
  const band = 1 / (onTicks ? count - 1 : count);
  return {
    xOf: (index) => index + 1,
    fractionOf,
    crossingAt: (x) => turned((x - 1) * band),
    bandOf: () => band,
    count,
    label: (index) => ({
      fraction: fractionOf(index + 1),
      text: index < pointCount ? textOf(index) : asFormatted(""),
    }),
    tickCount: onTicks ? count : count + 1,
    tick: (index) => turned(index * band),
    minorTicks: () =>
      Array.from({ length: onTicks ? count - 1 : count }, (_, index) =>
        turned((index + 0.5) * band),
      ),
    isFlipped,
    isContinuous,
  };
}

export function dateScale(
  serials: readonly number[],
  textOf: (serial: number) => FormattedText,
  axis: DateAxis,
  mostLabels: number,
  date1904: boolean | undefined,
  { isFlipped, isMidCategory, freePlaces }: CategoryScaleOptions,
): CategoryScale | undefined {
  const options = { date1904, isMidCategory, freePlaces };
  const placement = dateAxisPlacement(serials, axis, mostLabels, options);
  if (!placement) return undefined;
  const { majorTicks, minorTicks, fractionOf, bandFraction, curvePlaces } = placement;
  const turned = (fraction: number) => (isFlipped ? 1 - fraction : fraction);
  const labelOf = ({ serial, fraction }: DateTick) => ({
    fraction: turned(fraction),
    text: textOf(serial),
  });
  return {
    // All hours of a day have one place.
    xOf: (index) => Math.floor(serials[index] ?? Number.NaN),
    fractionOf: (serial) => turned(fractionOf(serial)),
    crossingAt: (serial) => turned(fractionOf(serial) - (isMidCategory ? 0 : bandFraction / 2)),
    bandOf: () => bandFraction,
    count: majorTicks.length,
    label: (index) => labelOf(majorTicks[index]!),
    tickCount: majorTicks.length,
    tick: (index) => turned(majorTicks[index]!.start),
    minorTicks: () => minorTicks.map(({ start }) => turned(start)),
    curvePlaces,
    isFlipped,
    isContinuous: true,
  };
}

/** The x axis of a scatter chart. */
export function numericScale(
  request: ScaleRequest,
  textOf: (value: number) => string,
): CategoryScale {
  const { majorTicks, minorTicks, fraction } = resolveScale(request);
  return {
    xOf: (index) => index + 1,
    fractionOf: fraction,
    crossingAt: fraction,
    bandOf: () => 0,
    count: majorTicks.length,
    label: (index) => ({
      fraction: fraction(majorTicks[index]!),
      text: asFormatted(textOf(majorTicks[index]!)),
    }),
    tickCount: majorTicks.length,
    tick: (index) => fraction(majorTicks[index]!),
    minorTicks: () => minorTicks.map(fraction),
    isFlipped: request.reversed,
    isContinuous: true,
  };
}
