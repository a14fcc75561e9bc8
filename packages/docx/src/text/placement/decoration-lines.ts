// Lines under and through text. Where the font's own measures are known they decide;
// otherwise lines lie where the font draws "_", "-" and "=". Points; y grows downwards.

import type { Point } from "../rects.ts";
import type { DecorationLine, RetainedTypography, TypographyProbe } from "./placement-records.ts";

export interface DecorationRequest extends Omit<RetainedTypography, "emphasis"> {
  /** The text begins here, on its baseline. */
  readonly origin: Point;
  readonly advancePt: number;
  /** The colour of the text. */
  readonly color: string | undefined;
}

const UNDERLINE_SHARE = 0.12;
const STRIKE_SHARE = -0.3;

interface Bar {
  readonly centrePt: number;
  readonly widthPt: number;
}

export function planDecorationLines(request: DecorationRequest): DecorationLine[] {
  const { origin, advancePt, color, underline, strike } = request;
  const lines: DecorationLine[] = [];
  const spanAt = (yPt: number) => ({
    from: { xPt: origin.xPt, yPt },
    to: { xPt: origin.xPt + advancePt, yPt },
  });
  if (underline) {
    const { authoredStyle } = underline;
    const { centrePt, widthPt } = underlineBar(request, underline);
    const style = underlineStyle(authoredStyle);
    const common = { kind: "underline", authoredStyle, color: underline.color, widthPt } as const;
    const y = origin.yPt + centrePt;
    if (style === "double") {
      for (const yPt of [y, y + 2 * widthPt]) {
        lines.push({ ...common, style: "solid", ...spanAt(yPt) });
      }
    } else {
      const line = { ...common, style, ...spanAt(y), dashPatternPt: dashPattern(style, widthPt) };
      lines.push(withWavePath(line));
    }
  }
  if (strike) {
    for (const { centrePt, widthPt } of strikeBars(request, strike)) {
      lines.push({
        kind: "strikethrough",
        color: strike.color ?? color,
        widthPt,
        style: "solid",
        ...spanAt(origin.yPt + centrePt),
      });
    }
  }
  return lines;
}

function underlineBar(
  { base, fontRule }: DecorationRequest,
  { authoredStyle, probe }: NonNullable<RetainedTypography["underline"]>,
): Bar {
  if (!fontRule) {
    const { topPt, bottomPt } = barOf(probe, UNDERLINE_SHARE);
    const widthPt = bottomPt - topPt;
    const belowText = (base.inkBounds?.descentPt ?? 0) + widthPt / 2;
    return { centrePt: Math.max((topPt + bottomPt) / 2, belowText), widthPt };
  }
  const topPt = fontRule.geometry.underlineTopEm * fontRule.sizePt;
  const thicknessPt = fontRule.geometry.underlineThicknessEm * fontRule.sizePt;
  if (authoredStyle !== "thick") return { centrePt: topPt + thicknessPt / 2, widthPt: thicknessPt };
  const bottomPt = topPt + thicknessPt / 2;
  return { centrePt: (topPt / 2 + bottomPt) / 2, widthPt: bottomPt - topPt / 2 };
}

function strikeBars(
  { fontRule }: DecorationRequest,
  { probe, doubleProbe }: NonNullable<RetainedTypography["strike"]>,
): Bar[] {
  if (fontRule) {
    const widthPt = fontRule.geometry.strikeThicknessEm * fontRule.sizePt;
    const centrePt = fontRule.geometry.strikeTopEm * fontRule.sizePt + widthPt / 2;
    if (!doubleProbe) return [{ centrePt, widthPt }];
    return [centrePt - widthPt, centrePt + widthPt].map((at) => ({ centrePt: at, widthPt }));
  }
  const { topPt, bottomPt } = barOf(probe, STRIKE_SHARE);
  const widthPt = bottomPt - topPt;
  if (!doubleProbe) return [{ centrePt: (topPt + bottomPt) / 2, widthPt }];
  const pair = barOf(doubleProbe, STRIKE_SHARE);
  return [pair.topPt + widthPt / 2, pair.bottomPt - widthPt / 2].map((centrePt) => ({
    centrePt,
    widthPt,
  }));
}

/**
 * The bar's edges count from the baseline. Without known ink the centre lies at a share of
 * the font's ascent.
 */
function barOf({ inkBounds, ascentPt, descentPt }: TypographyProbe, centreShare: number) {
  if (inkBounds) return { topPt: -inkBounds.ascentPt, bottomPt: inkBounds.descentPt };
  const halfPt = (ascentPt + descentPt) / 40;
  return { topPt: ascentPt * centreShare - halfPt, bottomPt: ascentPt * centreShare + halfPt };
}

function underlineStyle(authored: string | undefined): DecorationLine["style"] | "double" {
  const name = authored?.toLowerCase() ?? "";
  if (name.includes("wav")) return "wavy";
  if (name === "double") return "double";
  if (name.includes("dash")) return "dashed";
  return name.startsWith("dot") ? "dotted" : "solid";
}

function dashPattern(style: DecorationLine["style"], widthPt: number): number[] | undefined {
  if (style === "dotted") return [widthPt, 2 * widthPt];
  return style === "dashed" ? [4 * widthPt, 3 * widthPt] : undefined;
}

/** Called for a line that is new, or has new ends. */
export function withWavePath(line: DecorationLine): DecorationLine {
  if (line.style !== "wavy") return line;
  const { from, to, widthPt } = line;
  const stepPt = Math.max(widthPt * 2, 0.5);
  const path = [from];
  for (let at = from.xPt + stepPt, side = 1; at < to.xPt; at += stepPt, side = -side) {
    path.push({ xPt: at, yPt: from.yPt + side * widthPt });
  }
  return { ...line, path: [...path, to] };
}
