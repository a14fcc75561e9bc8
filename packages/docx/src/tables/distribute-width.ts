// Shares a table's width out among its columns: each gets at least its minimum, then what
// was authored for it, and what is left goes to the columns that asked for nothing.

import { type ColumnLimits, mostOf, sumOf } from "./column-limits.ts";

const TOLERANCE_PT = 1e-6;

/**
 * The table is as wide as the columns want to be, and endless when shares leave no room for
 * lengths.
 */
export function naturalTableWidth(columns: readonly ColumnLimits[]): number {
  const shares = columns.filter(({ kind }) => kind === "share");
  const fractions = sumOf(shares, ({ fraction }) => fraction);
  const othersPt = sumOf(columns, ({ kind, maxPt }) => (kind === "share" ? 0 : maxPt));
  const sharesPt = mostOf(shares, ({ maxPt, fraction }) => maxPt / fraction);
  if (othersPt === 0 || fractions === 0) return othersPt + sharesPt;
  if (fractions >= 1 - TOLERANCE_PT) return Number.POSITIVE_INFINITY;
  return Math.max(sharesPt, othersPt / (1 - fractions));
}

/** Columns that cannot all have their minimum break their words. */
export function distributeWidth(
  columns: readonly ColumnLimits[],
  wantedPt: number,
  mostPt: number,
): readonly number[] {
  const minimumPt = sumOf(columns, ({ minPt }) => minPt);
  if (minimumPt > mostPt + TOLERANCE_PT) return squeezed(columns, mostPt);
  const targetPt = Math.max(minimumPt, wantedPt);
  const widths = columns.map(({ minPt }) => minPt);
  const ofKind = (kind: ColumnLimits["kind"]) =>
    columns.flatMap((column, at) => (column.kind === kind ? [at] : []));
  const [shares, lengths, contents] = [ofKind("share"), ofKind("length"), ofKind("content")];
  const others = [...lengths, ...contents];
  const minOf = (at: number) => columns[at]?.minPt ?? 0;
  const maxOf = (at: number) => columns[at]?.maxPt ?? 0;

  const sharedPt = shareOut(columns, shares, targetPt, others.length === 0);
  const roomPt = targetPt - sumOf(others, minOf);
  const wanted = columns.map(({ minPt }, at) => Math.max(minPt, sharedPt[at] ?? 0));
  interpolate(widths, shares, minOf, (at) => wanted[at] ?? 0, roomPt);
  if (others.length === 0) return widths;

  const restPt = targetPt - sumOf(shares, (at) => widths[at] ?? 0);
  const surplusPt = restPt - sumOf(others, maxOf);
  if (surplusPt >= 0) {
    for (const at of others) widths[at] = maxOf(at);
    const growing = contents.length > 0 ? contents : lengths;
    const weightsPt = sumOf(growing, maxOf);
    for (const at of growing) {
      const share = weightsPt > TOLERANCE_PT ? maxOf(at) / weightsPt : 1 / growing.length;
      widths[at] = maxOf(at) + surplusPt * share;
    }
    return widths;
  }
  const besideLengthsPt = restPt - sumOf(lengths, maxOf);
  if (besideLengthsPt >= sumOf(contents, minOf)) {
    for (const at of lengths) widths[at] = maxOf(at);
    interpolate(widths, contents, minOf, maxOf, besideLengthsPt);
  } else interpolate(widths, lengths, minOf, maxOf, restPt - sumOf(contents, minOf));
  return widths;
}

function shareOut(
  columns: readonly ColumnLimits[],
  shares: readonly number[],
  targetPt: number,
  fillsTable: boolean,
): readonly number[] {
  const fractions = sumOf(columns, ({ fraction }) => fraction);
  const scale = fillsTable && fractions > 0 && fractions < 1 ? 1 / fractions : 1;
  let leftPt = targetPt;
  const widths = columns.map(() => 0);
  for (const at of shares) {
    const widthPt = Math.min(leftPt, targetPt * (columns[at]?.fraction ?? 0) * scale);
    widths[at] = widthPt;
    leftPt -= widthPt;
  }
  return widths;
}

/** Sets the widths as far between their two limits as the room allows. */
function interpolate(
  widths: number[],
  columns: readonly number[],
  lowOf: (at: number) => number,
  highOf: (at: number) => number,
  roomPt: number,
): void {
  const lowPt = sumOf(columns, lowOf);
  const spanPt = sumOf(columns, highOf) - lowPt;
  const part = spanPt > TOLERANCE_PT ? Math.min(1, Math.max(0, (roomPt - lowPt) / spanPt)) : 0;
  for (const at of columns) widths[at] = lowOf(at) + part * (highOf(at) - lowOf(at));
}

/** Cell margins stay as long as there is room for anything else. */
function squeezed(columns: readonly ColumnLimits[], mostPt: number): readonly number[] {
  const marginOf = ({ insetPt, minPt }: ColumnLimits) => Math.min(insetPt, minPt);
  const marginsPt = sumOf(columns, marginOf);
  const minimumPt = sumOf(columns, ({ minPt }) => minPt);
  const textPt = minimumPt - marginsPt;
  if (textPt <= TOLERANCE_PT || mostPt <= marginsPt)
    return columns.map(({ minPt }) => (minPt * mostPt) / minimumPt);
  const part = (mostPt - marginsPt) / textPt;
  return columns.map((column) => marginOf(column) + (column.minPt - marginOf(column)) * part);
}
