// The small rules by which every text body places its lines. Lengths are in the caller's
// unit; spacing in points is turned into it with `pxPerPt`.

/** Points, or thousandths of a percent. */
export interface TextSpacing {
  readonly type: "pts" | "pct";
  readonly val: number;
}

export interface TextInsets {
  readonly lIns: number;
  readonly rIns: number;
  readonly tIns: number;
  readonly bIns: number;
}

export interface TextRect {
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
}

export interface LineBox {
  readonly ascent: number;
  readonly descent: number;
}

/** Absent counts as "l". */
export type TextAlignment = "l" | "ctr" | "r" | "just" | "justLow" | "dist" | "thaiDist";

export function textBodyRect(
  width: number,
  height: number,
  { lIns, rIns, tIns, bIns }: TextInsets,
  scale: number,
): TextRect {
  const left = lIns * scale;
  const top = tIns * scale;
  return {
    left,
    top,
    width: Math.max(0, width - left - rIns * scale),
    height: Math.max(0, height - top - bIns * scale),
  };
}

/** `reduction` is the fraction that autofit takes off; spacing in points keeps its own. */
export function spacedLineExtent(
  extent: number,
  spacing: TextSpacing | undefined,
  pxPerPt: number,
  reduction = 0,
): number {
  if (spacing?.type === "pts") return spacing.val * pxPerPt;
  const share = spacing ? spacing.val / 100_000 : 1;
  return extent * share * (1 - reduction);
}

/**
 * Spacing goes above the baseline, but for a quarter of the new height, which the line
 * keeps below it.
 */
export function spacedLineMetrics(
  { ascent, descent }: LineBox,
  spacing: TextSpacing | undefined,
  pxPerPt: number,
  reduction = 0,
): LineBox {
  const height = ascent + descent;
  const spaced = spacedLineExtent(height, spacing, pxPerPt, reduction);
  if (spaced === height) return { ascent, descent };
  const quarter = spaced / 4;
  const wanted = quarter + Math.max(0, descent - height / 4);
  const grown = quarter <= descent ? descent : wanted;
  const spacedDescent = spaced < height ? Math.min(descent, wanted) : grown;
  return { ascent: spaced - spacedDescent, descent: spacedDescent };
}

export function paragraphSpacing(
  spacing: TextSpacing | undefined,
  thickness: number,
  pxPerPt: number,
): number {
  return spacing ? spacedLineExtent(thickness, spacing, pxPerPt) : 0;
}

/** Centred text that is too high sticks out on both sides; other text only below. */
export function anchorTop(
  anchor: string | undefined,
  { top, height }: Pick<TextRect, "top" | "height">,
  contentHeight: number,
): number {
  const free = height - contentHeight;
  if (anchor === "ctr") return top + free / 2;
  return anchor === "b" ? top + Math.max(0, free) : top;
}

export function alignLineStart(
  alignment: TextAlignment | undefined,
  start: number,
  available: number,
  width: number,
  rtl = false,
  overflowAllowed = false,
): number {
  const free = available - width;
  const slack = overflowAllowed ? free : Math.max(0, free);
  if (alignment === "ctr") return start + slack / 2;
  const isAtEnd = alignment === "r" || (rtl && (alignment === "l" || alignment === undefined));
  return isAtEnd ? start + slack : start;
}

export function isJustifiedLine(
  alignment: TextAlignment | undefined,
  isLastOfParagraph: boolean,
  endsWithBreak: boolean,
): boolean {
  if (alignment === "dist" || alignment === "thaiDist") return true;
  return (alignment === "just" || alignment === "justLow") && !isLastOfParagraph && !endsWithBreak;
}
