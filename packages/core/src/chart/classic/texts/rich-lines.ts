// Texts whose pieces have fonts and colours of their own, laid out into lines.

import type { Context2d } from "../../../canvas/context-2d.ts";
import { colorToCss } from "../../../drawingml/colours.ts";
import { beginsRtl, partsFromLeft } from "../../../text/bidi/parts-from-left.ts";
import { layoutTextLines } from "../../../text/body/line-layout.ts";
import { wholeCharacters } from "../../../text/grapheme-clusters.ts";
import { measureText } from "../../../text/shown-texts.ts";
import type { ChartModel } from "../../chart-model.ts";
import type { RichRun } from "../../look-model.ts";
import { chartFontFamily, type FontRole, fontText } from "../chart-fonts.ts";
import { fontSizeToUnits } from "../chart-units.ts";
import { textWidth } from "./text-width.ts";

/**
 * Fractions of the font's size: how high a line is, and how far below its top the baseline
 * lies.
 */
export const LINE_HEIGHT_RATIO = 1.2;
const BASELINE_RATIO = 0.9;
/** Raised and lowered letters have this share of the others' size. */
const SMALL_LETTERS = 0.65;

/** No chart has room for more, even in a note that covers all of it. */
const MOST_LETTERS = 10_000;

interface RichPiece {
  readonly text: string;
  readonly font: string;
  readonly color: string;
  /** How far it stands above the baseline. */
  readonly raised: number;
}

export interface RichLine {
  readonly pieces: readonly RichPiece[];
  /** The whole text begins with Hebrew or Arabic, whatever this line holds. */
  readonly isRtl: boolean;
  readonly width: number;
  /** The largest font's size. */
  readonly size: number;
}

/** What a run has where it says nothing. */
export interface RichDefaults {
  /** The size is counted in canvas units. */
  readonly size: number;
  readonly role: FontRole;
  readonly face?: string | undefined;
  readonly bold?: boolean | undefined;
  readonly italic?: boolean | undefined;
  /** A colour as the canvas takes it. */
  readonly color: string;
  /** A word that is longer than its line stays whole. */
  readonly keepsWords?: boolean;
}

interface RunStyle {
  readonly font: string;
  readonly color: string;
  readonly size: number;
  readonly raised: number;
}

/** `scale` is canvas units to a point. */
export function layoutRichLines(
  chart: ChartModel,
  runs: readonly RichRun[],
  maxWidth: number,
  scale: number,
  defaults: RichDefaults,
): RichLine[] {
  let left = MOST_LETTERS;
  const shown = runs.map(({ text }) => {
    const part = text.slice(0, left);
    left -= part.length;
    return part.replace(/\r\n?/g, "\n");
  });
  const texts = wholeCharacters(shown);
  const styled = runs.map((run, index) => {
    const size =
      run.fontSizeHpt === undefined ? defaults.size : fontSizeToUnits(run.fontSizeHpt, scale);
    const { baseline = 0 } = run;
    const style: RunStyle = {
      size,
      raised: baseline * size,
      font: fontText({
        size: baseline === 0 ? size : size * SMALL_LETTERS,
        family: chartFontFamily(chart, run.fontFace ?? defaults.face, defaults.role),
        bold: run.bold ?? defaults.bold,
        italic: run.italic ?? defaults.italic,
      }),
      color: run.color ? colorToCss(run.color) : defaults.color,
    };
    return { type: "text", text: texts[index]!, style } as const;
  });
  const lines = layoutTextLines(styled, {
    maxWidth,
    keepsWords: defaults.keepsWords,
    measureText: (text, style) => textWidth(text, style.font),
  });
  const isRtl = beginsRtl(texts.join(""));
  let lastSize = styled[0]?.style.size ?? defaults.size;
  return lines.map(({ segments, width }) => {
    const sizes = segments.map(({ style }) => style.size);
    // An empty line is as high as the text before it.
    const size = sizes.length > 0 ? Math.max(...sizes) : lastSize;
    lastSize = sizes.at(-1) ?? lastSize;
    return {
      width,
      size,
      isRtl,
      pieces: segments.map((segment) => ({
        text: segment.type === "text" ? segment.text : "",
        font: segment.style.font,
        color: segment.style.color,
        raised: segment.style.raised,
      })),
    };
  });
}

/** One line from `x` on, hanging from `top`; raised and lowered pieces beside its baseline. */
export function paintRichLine(
  context: Context2d,
  { pieces, isRtl: isRtlText, size }: RichLine,
  x: number,
  top: number,
): void {
  context.textAlign = "left";
  context.textBaseline = "alphabetic";
  let pen = x;
  for (const { part, shown, isRtl } of partsFromLeft(pieces, isRtlText)) {
    context.font = part.font;
    context.fillStyle = part.color;
    context.direction = isRtl ? "rtl" : "ltr";
    context.fillText(shown, pen, top + size * BASELINE_RATIO - part.raised);
    pen += measureText(context, shown).width;
  }
  context.direction = "ltr";
}
