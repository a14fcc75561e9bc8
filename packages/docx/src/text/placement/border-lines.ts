// Borders as lines to paint, and the room that their styles take.

import type { Border } from "@orvane/core/models/word-text";
import type { PointPt } from "../rects.ts";

/** One straight border, painted about its line. */
export interface BorderLine {
  readonly edge?: "top" | "bottom" | "left" | "right" | "between";
  readonly from: PointPt;
  readonly to: PointPt;
  readonly color: string;
  readonly widthPt: number;
  readonly authoredStyle: string;
  readonly style: "solid" | "double" | "compound" | "dotted" | "dashed";
  readonly wave?: true;
}

/** Documents have two words for a border that is not there. */
export function isDrawn({ style }: Pick<Border, "style">): boolean {
  return style !== "none" && style !== "nil";
}

/** All of its lines and gaps together, from the width that the document gives. */
export function borderWidthByStyle(style: string, widthPt: number): number {
  const width = Math.max(0, widthPt);
  if (style === "wave") return width === 1.5 ? 3.75 : 3;
  if (style.startsWith("threeD")) return width + 2 * Math.min(1.5, Math.max(0.75, width / 2));
  const [times, gapsPt] = widths.get(style) ?? [1, 0];
  return times * width + gapsPt;
}

/** How many of the given widths a style takes, and how much room between its lines. */
const widths = new Map(
  Object.entries<readonly [times: number, gapsPt: number]>({
    none: [0, 0],
    nil: [0, 0],
    double: [3, 0],
    triple: [5, 0],
    thinThickSmallGap: [1, 1.5],
    thickThinSmallGap: [1, 1.5],
    thinThickThinSmallGap: [1, 3],
    thinThickMediumGap: [2, 0],
    thickThinMediumGap: [2, 0],
    thinThickThinMediumGap: [3, 0],
    thinThickLargeGap: [1, 2.25],
    thickThinLargeGap: [1, 2.25],
    thinThickThinLargeGap: [2, 3],
    doubleWave: [0, 5.25],
  }),
);

/** Several lines beside each other, which turn into those of the borders that they meet. */
export function hasRails({ style }: Pick<Border, "style">): boolean {
  const painted = lineStyle(style);
  return painted === "double" || painted === "compound";
}

/** Undefined for a border that is not drawn. */
export function borderLineOf(
  border: Border,
  from: PointPt,
  to: PointPt,
  edge?: BorderLine["edge"],
): BorderLine | undefined {
  const { style, width, color = "000000" } = border;
  if (!isDrawn(border) || !(width > 0)) return undefined;
  const isWave = style === "wave" || style === "doubleWave";
  return {
    edge,
    from,
    to,
    color,
    widthPt: width,
    authoredStyle: style,
    style: lineStyle(style),
    ...(isWave && { wave: true }),
  };
}

function lineStyle(style: string): BorderLine["style"] {
  if (style === "double") return "double";
  if (style === "triple" || /^thi(n|ck)Thi/.test(style)) return "compound";
  if (style.startsWith("dot") && !style.includes("Dash")) return "dotted";
  return /dash/i.test(style) ? "dashed" : "solid";
}
