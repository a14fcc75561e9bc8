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
  switch (style) {
    case "none":
    case "nil":
      return 0;
    case "double":
    case "thinThickThinMediumGap":
      return 3 * width;
    case "triple":
      return 5 * width;
    case "thinThickSmallGap":
    case "thickThinSmallGap":
      return width + 1.5;
    case "thinThickThinSmallGap":
      return width + 3;
    case "thinThickMediumGap":
    case "thickThinMediumGap":
      return 2 * width;
    case "thinThickLargeGap":
    case "thickThinLargeGap":
      return width + 2.25;
    case "thinThickThinLargeGap":
      return 2 * width + 3;
    case "threeDEmboss":
    case "threeDEngrave":
      return width + 2 * Math.min(1.5, Math.max(0.75, width / 2));
    case "wave":
      return width === 1.5 ? 3.75 : 3;
    case "doubleWave":
      return 5.25;
    default:
      return width;
  }
}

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
  if (style === "triple" || /^thi(n|ck)Thi/.test(style)) return "compound";
  if (style.startsWith("dot") && !style.includes("Dash")) return "dotted";
  return /dash/i.test(style) ? "dashed" : "solid";
}
