// Borders as lines to paint, and the room that their styles take.

import type { Border } from "@orvane/core/models/word-text";
import type { Point } from "../text/placement-records.ts";
import type { BorderLine } from "./paragraph-node.ts";

/** Two or three lines with gaps as wide as themselves, or nearly so. */
const timesWidth = new Map([
  ["double", 3],
  ["triple", 5],
  ["thinThickSmallGap", 3],
  ["thickThinSmallGap", 3],
  ["thinThickThinSmallGap", 5],
  ["thinThickMediumGap", 4],
  ["thickThinMediumGap", 4],
  ["thinThickThinMediumGap", 6],
  ["thinThickLargeGap", 5],
  ["thickThinLargeGap", 5],
  ["thinThickThinLargeGap", 8],
]);

export function borderWidthByStyle(style: string, widthPt: number): number {
  if (style === "none" || style === "nil") return 0;
  if (style === "wave" || style === "doubleWave") return widthPt >= 1.5 ? 3.75 : 3;
  return widthPt * (timesWidth.get(style) ?? 1);
}

/** Undefined for a border that is not drawn. */
export function borderLineOf(
  { style, width, color = "000000" }: Border,
  from: Point,
  to: Point,
  edge?: BorderLine["edge"],
): BorderLine | undefined {
  if (style === "none" || style === "nil" || !(width > 0)) return undefined;
  const isWave = style === "wave" || style === "doubleWave";
  return {
    ...(edge && { edge }),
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
  if (timesWidth.has(style)) return "compound";
  if (style.startsWith("dot") && !style.includes("Dash")) return "dotted";
  return /dash/i.test(style) ? "dashed" : "solid";
}
