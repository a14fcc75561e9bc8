// Equations on a line are objects of known size. Where one cannot be typeset, its
// text stands in.

import { colorToCss } from "@orvane/core/drawingml/colours";
import type { SlideMath } from "@orvane/core/models/slide";
import { englishWords } from "@orvane/core/painted-words";
import type { TextBodyRun } from "@orvane/core/text/body/pieces";
import { type EquationBox, laidOutEquation } from "./slide-equations.ts";
import { type ParagraphLook, type TextSetting, textPixels } from "./text-setting.ts";
import type { TextStyle } from "./text-style.ts";

const sides = { left: "l", center: "ctr", right: "r" } as const;

export function equationItem(
  run: SlideMath,
  look: ParagraphLook,
  setting: TextSetting,
): TextBodyRun<TextStyle, EquationBox> {
  const sizePx = run.fontSize === undefined ? look.sizePx : textPixels(run.fontSize, setting);
  const font = `${sizePx}px sans-serif`;
  const extent = laidOutEquation(run.nodes);
  const { fallbackText } = run;
  const { unavailableEquation } = setting.paint.words ?? englishWords;
  const width = extent
    ? extent.widthEm * sizePx
    : setting.ruler.width(fallbackText || unavailableEquation, font);
  return {
    type: "object",
    width,
    display: run.display,
    payload: {
      nodes: run.nodes,
      width,
      ascent: (extent?.ascentEm ?? 1) * sizePx,
      descent: (extent?.descentEm ?? 0) * sizePx,
      alignment: run.display ? sides[run.side ?? "center"] : undefined,
      isUnavailable: extent === undefined,
      fallbackText,
      unavailableText: unavailableEquation,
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
