// Borders of several lines, in whole device pixels: every line and every gap is as wide on
// one side of a box as on the other, and none vanishes on small pages.

import { type BorderLine, borderWidthByStyle } from "../text/placement/border-lines.ts";

/** Across the border: downwards or to the right. */
export interface Rail {
  readonly low: number;
  readonly high: number;
}

interface Profile {
  /**
   * Where each rail begins and ends, from the top or from the left, in parts of the whole
   * width.
   */
  readonly rails: readonly number[];
  readonly gap: number;
}

const profiles = new Map<string, Profile>([
  ["double", { rails: [1, 1], gap: 1 }],
  ["triple", { rails: [1, 1, 1], gap: 1 }],
  ["thinThickSmallGap", { rails: [1, 2], gap: 1 }],
  ["thinThickMediumGap", { rails: [1, 2], gap: 2 }],
  ["thinThickLargeGap", { rails: [1, 2], gap: 3 }],
  ["thickThinSmallGap", { rails: [2, 1], gap: 1 }],
  ["thickThinMediumGap", { rails: [2, 1], gap: 2 }],
  ["thickThinLargeGap", { rails: [2, 1], gap: 3 }],
  ["thinThickThinSmallGap", { rails: [1, 2, 1], gap: 1 }],
  ["thinThickThinMediumGap", { rails: [1, 2, 1], gap: 2 }],
  ["thinThickThinLargeGap", { rails: [1, 2, 1], gap: 3 }],
]);
const plain: Profile = { rails: [1], gap: 0 };

/** `middle` is the border's place in device pixels. */
export function borderRails(
  { authoredStyle, widthPt }: Pick<BorderLine, "authoredStyle" | "widthPt">,
  middle: number,
  pixelsPerPt: number,
): readonly Rail[] {
  const { rails, gap } = profiles.get(authoredStyle) ?? plain;
  const parts = rails.reduce((sum, part) => sum + part, gap * (rails.length - 1));
  const unit = (borderWidthByStyle(authoredStyle, widthPt) * pixelsPerPt) / parts;
  const pixels = (part: number) => Math.max(1, Math.round(unit * part));
  const gapWidth = rails.length > 1 ? pixels(gap) : 0;
  const span = rails.reduce((sum, part) => sum + pixels(part), gapWidth * (rails.length - 1));
  let low = Math.round(middle - span / 2);
  return rails.map((part) => {
    const rail = { low, high: low + pixels(part) };
    low = rail.high + gapWidth;
    return rail;
  });
}
