// How long the bar of a number is, and where it stands in its cell. Places and lengths are
// shares of the cell's width, from its left edge on.

import type { BarRule } from "@orvane/core/models/workbook";

export interface DataBar {
  /** Where it begins, and where it ends: further left for one that runs to the left. */
  readonly start: number;
  readonly end: number;
  readonly color: string;
  readonly border?: string;
  readonly isPlain?: boolean;
  readonly axis?: { readonly at: number; readonly color: string | null };
}

/** The rule's ends are known as numbers here. */
export function dataBar(
  rule: BarRule,
  from: number,
  to: number,
  value: number,
): DataBar | undefined {
  // All cells may have the same number, and a rule may have its ends the wrong way round.
  if (!(to >= from)) return undefined;
  const { axis, negative, isPlain, isFromRight, shortest, longest } = rule;
  const shown = Math.min(to, Math.max(from, value));
  const shareOf = (length: number, whole: number) => (whole > 0 ? length / whole : 1);
  const turned = (place: number) => (isFromRight ? 1 - place : place);
  const isNegative = value < 0;
  const look = isNegative && negative ? negative : rule;
  const bar = (start: number, end: number, axisAt?: number): DataBar => ({
    start: turned(start),
    end: turned(end),
    color: look.color,
    ...(look.border && { border: look.border }),
    ...(isPlain && { isPlain }),
    ...(axisAt !== undefined && axis && { axis: { at: turned(axisAt), color: axis.color } }),
  });
  if (!axis || (from >= 0 && !axis.isInMiddle)) {
    const share = shareOf(shown - from, to - from);
    return bar(0, shortest + (longest - shortest) * share);
  }
  const zero = axis.isInMiddle ? 0.5 : to <= 0 ? 1 : -from / (to - from);
  const farthest = axis.isInMiddle ? Math.max(-from, to) : undefined;
  const length = isNegative
    ? zero * shareOf(-shown, farthest ?? -from)
    : (1 - zero) * shareOf(shown, farthest ?? to);
  return bar(zero, isNegative ? zero - length : zero + length, zero);
}
