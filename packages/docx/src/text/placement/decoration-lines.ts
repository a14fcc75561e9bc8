// Lines under and through text. Where the font's own measures are known they decide;
// otherwise lines lie where the font draws "_", "-" and "=". Points; y grows downwards.

import { underlineDashes } from "@orvane/core/drawingml/underline";
import type { PointPt } from "../rects.ts";
import type { DecorationLine, RetainedTypography, TypographyProbe } from "./placement-records.ts";

export interface DecorationRequest extends Omit<RetainedTypography, "emphasis"> {
  /** The text begins here, on its baseline. */
  readonly origin: PointPt;
  readonly advancePt: number;
  /** The colour of the text. */
  readonly color: string | undefined;
}

const UNDERLINE_SHARE = 0.12;
const STRIKE_SHARE = -0.3;
/** Heavy lines are so many times as thick, where the font doesn't tell. */
const HEAVY = 2;
/** From one line of a pair to the other, in widths of the line. */
const doubleGap = { solid: 2, dashed: 2, dotted: 2, wavy: 3 };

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
    const { authoredStyle, yields } = underline;
    const { centrePt, widthPt } = underlineBar(request, underline);
    const style = underlineStyle(authoredStyle);
    const common = { kind: "underline", authoredStyle, color: underline.color, widthPt } as const;
    const dashPatternPt = dashPattern(authoredStyle)?.map((share) => share * widthPt);
    const y = origin.yPt + centrePt;
    for (const yPt of isDouble(authoredStyle) ? [y, y + doubleGap[style] * widthPt] : [y]) {
      lines.push(withWavePath({ ...common, style, ...spanAt(yPt), dashPatternPt, yields }));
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
    const widthPt = (bottomPt - topPt) * (isHeavy(authoredStyle) ? HEAVY : 1);
    const belowText = (base.inkBounds?.descentPt ?? 0) + widthPt / 2;
    return { centrePt: Math.max((topPt + bottomPt) / 2, belowText), widthPt };
  }
  const topPt = fontRule.geometry.underlineTopEm * fontRule.sizePt;
  const thicknessPt = fontRule.geometry.underlineThicknessEm * fontRule.sizePt;
  if (!isHeavy(authoredStyle)) return { centrePt: topPt + thicknessPt / 2, widthPt: thicknessPt };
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

function underlineStyle(authored: string | undefined): DecorationLine["style"] {
  const name = authored?.toLowerCase() ?? "";
  if (name.includes("wav")) return "wavy";
  if (name.includes("dash")) return "dashed";
  return name.startsWith("dot") ? "dotted" : "solid";
}

function isHeavy(authored: string | undefined): boolean {
  return authored === "thick" || authored?.endsWith("Heavy") === true;
}

function isDouble(authored: string | undefined): boolean {
  return authored === "double" || authored === "wavyDouble";
}

/** Heavy lines go by other names than the light ones of their kind. */
const lightNames: ReadonlyMap<string, string> = new Map([
  ["dashed", "dash"],
  ["dashDot", "dotDash"],
  ["dashDotDot", "dotDotDash"],
]);

function dashPattern(authored = ""): readonly number[] | undefined {
  const name = authored.replace("Heavy", "");
  return underlineDashes.get(lightNames.get(name) ?? name);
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
