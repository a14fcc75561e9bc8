// Equations on a line are objects of known size. Where one cannot be typeset, a text
// stands in: that of a whole range of runs, or the equation's own.

import { colorToCss } from "@orvane/core/drawingml/colours";
import type { SlideMath, SlideParagraph } from "@orvane/core/models/slide";
import type { TextBodyRun } from "@orvane/core/text/body/pieces";
import { type EquationBox, laidOutEquation } from "./slide-equations.ts";
import { type ParagraphLook, type TextSetting, textPixels } from "./text-setting.ts";
import type { TextStyle } from "./text-style.ts";

const placeholderText = "Equation unavailable";

type MathFallback = NonNullable<SlideParagraph["mathFallbacks"]>[number];

/** By the index of the run at which a range begins; the longest range wins. */
export function findMathFallbacks({
  runs,
  mathFallbacks = [],
}: SlideParagraph): ReadonlyMap<number, MathFallback> {
  const found = new Map<number, MathFallback>();
  for (const fallback of mathFallbacks) {
    const { start, end } = fallback;
    const isMissed = runs
      .slice(start, end)
      .some((run) => run.type === "math" && !laidOutEquation(run.nodes));
    if (isMissed && runs[start]?.type === "math" && end <= runs.length) {
      if (end >= (found.get(start)?.end ?? 0)) found.set(start, fallback);
    }
  }
  return found;
}

export function equationItem(
  run: SlideMath,
  look: ParagraphLook,
  setting: TextSetting,
  rangeText?: string,
): TextBodyRun<TextStyle, EquationBox> {
  const sizePx = run.fontSize === undefined ? look.sizePx : textPixels(run.fontSize, setting);
  const font = `${sizePx}px sans-serif`;
  const extent = rangeText === undefined ? laidOutEquation(run.nodes) : undefined;
  const fallbackText = rangeText ?? run.fallbackText;
  const width = extent
    ? extent.widthEm * sizePx
    : setting.ruler.width(fallbackText || placeholderText, font);
  return {
    type: "object",
    width,
    display: run.display,
    payload: {
      nodes: run.nodes,
      width,
      ascent: (extent?.ascentEm ?? 1) * sizePx,
      descent: (extent?.descentEm ?? 0) * sizePx,
      isUnavailable: extent === undefined,
      fallbackText,
    },
    style: {
      font,
      sizePx,
      drawSizePx: sizePx,
      color: run.color ? colorToCss(run.color) : look.color,
      faceFamily: "sans-serif",
      faceFamilyLatin: "sans-serif",
    },
  };
}
