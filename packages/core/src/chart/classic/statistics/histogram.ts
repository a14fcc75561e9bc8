// Counts values into bins and names these by their edges. Bins are closed on one side:
// an edge that two of them share belongs to one.

import { countFirst } from "../../../count-first.ts";
import { formatNumberWithCode } from "../../../excel-number-format/format-number.ts";
import {
  asFormatted,
  type FormattedText,
  joinFormattedText,
} from "../../../excel-number-format/formatted-text.ts";
import { isGeneralCode } from "../../../excel-number-format/general-section.ts";
import { numberSeparators } from "../../../number-symbols/separators.ts";
import { resolveRegionalFormat } from "../../../regional-format.ts";
import type { ChartModel } from "../../chart-model.ts";
import type { ChartSeries } from "../../series-model.ts";
import { setCategorySideData } from "./category-side-data.ts";

export type HistogramBinning = NonNullable<ChartModel["chartexHistogramBinning"]>;

/**
 * Callers must look at the kind first, as too long a list is reported here and not thrown. In
 * "bins", a category and its count share the same index.
 */
export type HistogramResult =
  | {
      readonly kind: "bins";
      readonly categories: readonly string[];
      readonly counts: readonly number[];
    }
  | { readonly kind: "tooManyInputPoints" };

const MOST_POINTS = 1_048_576;
const MOST_BINS = 512;
/** Histograms with more bins than this keep the rounding errors of their widths. */
const MOST_CORRECTED_BINS = 2048;

export function binHistogram(
  values: ChartSeries["values"],
  binning: HistogramBinning,
  valFormatCode?: string,
  date1904 = false,
  regionalFormat?: string,
): HistogramResult {
  // The whole length counts, blanks and values that are not finite included, since these are
  // filtered out further down.
  if (values.length > MOST_POINTS) return { kind: "tooManyInputPoints" };
  const isRightClosed = binning.intervalClosed === "r";
  const { underflow, overflow } = thresholds(binning);
  const finite = values.filter((value): value is number => Number.isFinite(value));
  // Without a finite value there are no bins at all, not even those for the thresholds.
  if (finite.length === 0) return { kind: "bins", categories: [], counts: [] };

  // The closed side decides who gets a value that equals a threshold. With an underflow of 5, a 5
  // falls under "≤ 5" when bins are closed on the right, and otherwise into the first regular bin,
  // "[5, …".
  const isUnder = (value: number) =>
    underflow !== undefined && (isRightClosed ? value <= underflow : value < underflow);
  const isOver = (value: number) =>
    overflow !== undefined && (isRightClosed ? value > overflow : value >= overflow);
  const regular = finite.filter((value) => !isUnder(value) && !isOver(value));

  const format = edgeFormatter(valFormatCode, date1904, regionalFormat);
  const labels: FormattedText[] = [];
  const counts: number[] = [];
  if (underflow !== undefined) {
    labels.push(joinFormattedText([isRightClosed ? "≤ " : "< ", format(underflow)]));
    counts.push(finite.filter(isUnder).length);
  }
  // When all values lie beyond the thresholds, the outer bins stand alone. Without this check the
  // extent of an empty list would be infinite.
  if (regular.length > 0) {
    const [lowest, highest] = extentOf(regular);
    // The width is derived from all finite values, those beyond the thresholds too. The regular
    // ones merely give the start or the end where a threshold is missing.
    const edges = binEdges(finite, binning, underflow ?? lowest, overflow ?? highest, overflow);
    counts.push(...countInto(edges, regular, isRightClosed));
    const last = edges.length - 2;
    for (let bin = 0; bin <= last; bin++) {
      // The outermost edge is closed as well, unless a threshold bin lies beyond it. Otherwise the
      // label would shut out the lowest or the highest value, which countInto does put into that
      // bin.
      const isOpenBelow = isRightClosed && (underflow !== undefined || bin > 0);
      const isOpenAbove = !isRightClosed && (bin < last || overflow !== undefined);
      labels.push(
        joinFormattedText([
          isOpenBelow ? "(" : "[",
          format(edges[bin]!),
          ", ",
          format(edges[bin + 1]!),
          isOpenAbove ? ")" : "]",
        ]),
      );
    }
  }
  if (overflow !== undefined) {
    labels.push(joinFormattedText([isRightClosed ? "> " : "≥ ", format(overflow)]));
    counts.push(finite.filter(isOver).length);
  }
  const categories = labels.map(({ text }) => text);
  if (labels.some(({ heldBreaks }) => heldBreaks.length > 0)) {
    // The side data hangs on this very array, so the same array must be returned; a plain copy
    // would lose the held breaks.
    setCategorySideData(categories, { heldBreaks: labels.map(({ heldBreaks }) => heldBreaks) });
  }
  return { kind: "bins", categories, counts };
}

/** Thresholds that leave nothing between them do not count. */
function thresholds({ underflow, overflow }: HistogramBinning) {
  const [low, high] = [underflow, overflow].map((value) =>
    Number.isFinite(value) ? value : undefined,
  );
  // Both thresholds go, not just one, when they meet or cross: 5 and 5 bin the values as if
  // neither were set.
  return low !== undefined && high !== undefined && low >= high
    ? { underflow: undefined, overflow: undefined }
    : { underflow: low, overflow: high };
}

function extentOf(values: readonly number[]): [low: number, high: number] {
  let [low, high] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY];
  // A loop, because spreading up to a million values into Math.min could exceed the number of
  // arguments an engine takes.
  for (const value of values) {
    low = Math.min(low, value);
    high = Math.max(high, value);
  }
  return [low, high];
}

function edgeFormatter(
  code: string | undefined,
  date1904: boolean,
  regionalFormat = resolveRegionalFormat(),
): (edge: number) => FormattedText {
  if (!isGeneralCode(code)) {
    return (edge) => formatNumberWithCode(edge, code, date1904, regionalFormat);
  }
  const { decimal } = numberSeparators(regionalFormat);
  return (edge) => asFormatted(String(edge === 0 ? 0 : edge).replace(".", decimal));
}

/** One more than there are bins. */
function binEdges(
  values: readonly number[],
  { binSize, binCount }: HistogramBinning,
  start: number,
  end: number,
  overflow: number | undefined,
): number[] {
  const span = end - start;
  // Both ends are finite, so the span is infinite only when the subtraction overflows. One bin
  // then holds everything.
  if (!Number.isFinite(span)) return [start, end];
  const isPositive = (value: number | undefined): value is number =>
    value !== undefined && Number.isFinite(value) && value > 0;
  // A usable width wins over a count. If neither is usable, the width comes from the data.
  const isCounted = !isPositive(binSize) && isPositive(binCount);
  const width = isPositive(binSize) ? binSize : histogramBinWidth(values);
  const round = edgeRounder(Math.max(decimalPlaces(width), decimalPlaces(start)));
  const wanted = isCounted
    ? Math.max(1, Math.floor(binCount))
    : binsOfWidth(span, start, end, width, round);
  const bins = span > 0 ? Math.min(MOST_BINS, wanted) : 1;
  // More than 512 wanted bins give up the width, and the span is shared out evenly instead: a span
  // of 1000 with width 1 wants 1000 bins and gets 512, each 1.953125 wide.
  const isByWidth = !isCounted && wanted <= MOST_BINS;
  const roundShare = edgeRounder(Number.POSITIVE_INFINITY);
  return Array.from({ length: bins + 1 }, (_, at) => {
    const edge = isByWidth ? round(start + at * width) : roundShare(start + (span * at) / bins);
    // The last edge must not pass the overflow threshold. From 5 to an overflow of 10 in widths of
    // 3, the edges 5, 8, 11 become 5, 8, 10.
    return overflow === undefined ? edge : Math.min(edge, overflow);
  });
}

function binsOfWidth(
  span: number,
  start: number,
  end: number,
  width: number,
  round: (edge: number) => number,
): number {
  if (span <= 0) return 1;
  let count = Math.max(1, Math.ceil(span / width));
  if (count > MOST_CORRECTED_BINS) return count;
  // Undoes errors of the division. From 0.1 to 0.4 by 0.1 the quotient is a hair above 3 and is
  // rounded up to 4, but the rounded edge after three bins already reaches 0.4, so 3 remain. The
  // next loop adds bins where the last edge falls short.
  while (count > 1 && round(start + (count - 1) * width) >= end) count--;
  while (count <= MOST_CORRECTED_BINS && round(start + count * width) < end) count++;
  return count;
}

function countInto(
  edges: readonly number[],
  values: readonly number[],
  isRightClosed: boolean,
): number[] {
  const bins = edges.length - 1;
  const counts = new Array<number>(bins).fill(0);
  const [start, end] = [edges[0]!, edges[bins]!];
  // Rounding, the cap at the overflow or an empty span can make neighbouring edges equal. Values
  // are then placed by their share of the span instead of by comparing edges.
  const isRising = edges.every((edge, at) => at === 0 || edge > edges[at - 1]!);
  for (const value of values) {
    let bin: number;
    if (isRising) {
      // With edges 1, 3, 5 the value 3 has two edges at or below it and goes to bin 1. Closed on
      // the right, only the edge 1 is below it, which makes bin 0.
      bin = countFirst(edges, (edge) => (isRightClosed ? edge < value : edge <= value)) - 1;
    } else {
      const position = ((value - start) / (end - start)) * bins;
      bin = isRightClosed ? Math.ceil(position) - 1 : Math.floor(position);
    }
    // Brings the outermost values back inside: 5 on the edges 1, 3, 5 would be bin 2 and goes to
    // bin 1. When start and end are equal, the position can be NaN, which counts as bin 0.
    counts[Math.min(bins - 1, Math.max(0, bin || 0))]!++;
  }
  return counts;
}

const FALLBACK_WIDTH = 5;

/** Scott's rule finds a width that suits data around one peak. */
function histogramBinWidth(values: readonly number[]): number {
  let [count, mean, squares] = [0, 0, 0];
  for (const value of values) {
    if (!Number.isFinite(value)) continue;
    count++;
    // The distance is taken before the mean moves and used again after it. This order yields the
    // sum of squared deviations in one pass, without squaring large values themselves.
    const distance = value - mean;
    mean += distance / count;
    squares += distance * (value - mean);
  }
  const deviation = count > 1 ? Math.sqrt(squares / (count - 1)) : 0;
  // For 1, 2, 3, 4 the deviation is about 1.29, and 3.5 × 1.29 / ∛4 is about 2.85, which becomes
  // 2.8 at two digits. Values that are all alike have no deviation and take the fallback.
  const width = Number(((3.5 * deviation) / Math.cbrt(count || 1)).toPrecision(2));
  return deviation > 0 && width > 0 ? width : FALLBACK_WIDTH;
}

/** Keeps the noise of binary fractions out of the labels. */
function edgeRounder(decimals: number): (value: number) => number {
  return (value) => {
    if (value === 0 || !Number.isFinite(value)) return value === 0 ? 0 : value;
    // Up to about 9e15 a double holds whole numbers exactly, so fixed decimals make sense below
    // that. Beyond it, or with infinitely many decimals, 15 significant digits are kept.
    const isExact = decimals <= 15 && Math.abs(value) * 10 ** decimals < 9e15;
    return isExact ? Number(value.toFixed(decimals)) : Number(value.toPrecision(15));
  };
}

function decimalPlaces(value: number): number {
  const text = String(Math.abs(value));
  // Text such as "1e-7" does not show its decimals after a point. Infinity makes edgeRounder use
  // significant digits instead.
  if (text.includes("e")) return Number.POSITIVE_INFINITY;
  return text.split(".")[1]?.length ?? 0;
}
