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

type EquationItem = TextBodyRun<TextStyle, EquationBox>;

/** One for each part that may stand on a line of its own. */
export function equationItems(
  run: SlideMath,
  look: ParagraphLook,
  setting: TextSetting,
): readonly EquationItem[] {
  // A size of the equation's own is in points and is converted; the paragraph's `sizePx` is in
  // pixels already.
  const sizePx = run.fontSize === undefined ? look.sizePx : textPixels(run.fontSize, setting);
  const font = `${sizePx}px sans-serif`;
  const { nodes, display, fallbackText } = run;
  const { unavailableEquation } = setting.paint.words ?? englishWords;
  // Shared by all parts. Only display equations get an alignment, centred unless `side` says
  // otherwise.
  const box = {
    alignment: display ? sides[run.side ?? "center"] : undefined,
    fallbackText,
    unavailableText: unavailableEquation,
  };
  const style = {
    font,
    sizePx,
    drawSizePx: sizePx,
    color: run.color ? colorToCss(run.color) : look.color,
    faceFamily: "sans-serif",
    faceFamilyLatin: "sans-serif",
  };
  const drawn = laidOutEquation(nodes);
  if (!drawn) {
    const width = setting.ruler.width(fallbackText || unavailableEquation, font);
    const payload = { ...box, nodes, width, ascent: sizePx, descent: 0, isUnavailable: true };
    return [{ type: "object", width, display, payload, style }];
  }
  // Layout comes in ems, so a part 2.5 em wide at 20 pixels takes 50.
  return drawn.map(({ nodes: part, widthEm, ascentEm, descentEm }, index): EquationItem => {
    const width = widthEm * sizePx;
    const size = { width, ascent: ascentEm * sizePx, descent: descentEm * sizePx };
    const [begins, ends] = [index === 0, index === drawn.length - 1];
    // Three display parts give "begins", undefined and "ends"; a lone part gives true. An inline
    // equation keeps its falsy `display` whatever the place.
    const place = begins && ends ? true : begins ? "begins" : ends ? "ends" : undefined;
    return {
      type: "object",
      width,
      display: display && place,
      payload: { ...box, ...size, nodes: part, isUnavailable: false },
      style,
    };
  });
}
