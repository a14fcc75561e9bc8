// A run's look as its record has it. What is off or plain is left out.

import type { FontFacts, RunFormat, TextRun } from "@orvane/core/models/word-text";
import { fontFacts, type ThemeFonts } from "./font-facts.ts";
import type { RunLook } from "./run-look.ts";
import { plainColor } from "./word-colours.ts";

type Format = FontFacts &
  RunFormat &
  Pick<
    TextRun,
    | "fitTextVal"
    | "fitTextId"
    | "eastAsianVert"
    | "eastAsianVertCompress"
    | "eastAsianCombine"
    | "__typographyAcquisition"
  >;

export function runFormat(look: RunLook, fonts: ThemeFonts): Format {
  const { underline, highlight, shading, border, fitText, eastAsianLayout, emphasisMark } = look;
  const isUnderlined = underline !== undefined && underline !== "none";
  const isVertical = eastAsianLayout === "vert" || eastAsianLayout === "vertCompress";
  return {
    ...fontFacts(look, fonts),
    color: plainColor(look.color),
    colorAuto: look.color === "auto" || look.color === undefined || undefined,
    background: shading?.color,
    highlight: highlight === "none" ? undefined : highlight,
    ...(isUnderlined && {
      underline: true,
      underlineStyle: underline,
      underlineColor: look.underlineColor,
    }),
    strikethrough: look.strikethrough || undefined,
    doubleStrikethrough: look.doubleStrikethrough || undefined,
    allCaps: look.allCaps || undefined,
    smallCaps: look.smallCaps || undefined,
    vertAlign: look.vertAlign === "baseline" ? undefined : look.vertAlign,
    position: look.position || undefined,
    charSpacing: look.charSpacing || undefined,
    charScale: look.charScale === 1 ? undefined : look.charScale,
    snapToGrid: look.snapToGrid === false ? false : undefined,
    emphasisMark: emphasisMark === "none" ? undefined : emphasisMark,
    border: border && border.style !== "none" && border.style !== "nil" ? border : undefined,
    ...(fitText &&
      fitText.widthTwips > 0 && {
        fitTextVal: fitText.widthTwips,
        fitTextId: fitText.id,
      }),
    ...(isVertical && { eastAsianVert: true }),
    ...(eastAsianLayout === "vertCompress" && { eastAsianVertCompress: true }),
    ...(eastAsianLayout === "combine" && { eastAsianCombine: true }),
    ...(shading?.isAutomatic && { __typographyAcquisition: { autoFillShading: true } }),
  };
}
