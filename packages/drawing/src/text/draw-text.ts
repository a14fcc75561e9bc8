// Puts the letters of one piece on the canvas, filled or outlined, with their spacing.
// Bodies of East Asian vertical text are turned as a whole, so their upright characters
// are turned back one by one.

import type { Context2d } from "@orvane/core/canvas/context-2d";
import type { Rect } from "@orvane/core/drawingml/drawing-records";
import { inFullCells } from "@orvane/core/text/full-cells";
import { graphemeClusterOffsets } from "@orvane/core/text/grapheme-clusters";
import { measureText } from "@orvane/core/text/shown-texts";
import { verticalOrientationOf } from "@orvane/core/text/unicode/character-properties";
import { verticalShiftOf } from "@orvane/core/text/unicode/vertical-forms";
import type { PlacedText } from "./line-placement.ts";

export type DrawMode = "fill" | "stroke";

/** One way of putting the letters of a piece on the canvas. */
export interface LetterDrawing {
  /** On a mask, what is drawn twice may add up. */
  draw(context: Context2d, piece: PlacedText, mode: DrawMode, isMask?: boolean): void;
  /**
   * Letters that do not all stand in the frame of the canvas would turn a gradient with
   * them, so it is laid over them afterwards.
   */
  readonly mask?: {
    /** All that the letters can reach. */
    readonly roomOf: (piece: PlacedText) => Rect;
    /** Opaque colours need the mask too. */
    readonly always: boolean;
  };
  /** What the letters cover, where it is not what they cover in a line. */
  readonly ink?: Rect;
  /** Letters that fill cells, whatever their ink. Heights are parts of the em. */
  readonly cell?: { readonly above: number; readonly below: number };
}

export function roomInLine({ x, baseline, width, style: { drawSizePx: size } }: PlacedText): Rect {
  return { x: x - size, y: baseline - 2 * size, w: width + 2 * size, h: 3 * size };
}

export const plainLetters: LetterDrawing = {
  draw(context, { shown, style, x, baseline, gaps, isRtl }, mode) {
    context.font = style.font;
    context.direction = isRtl ? "rtl" : "ltr";
    context.letterSpacing = `${(style.letterSpacingPx ?? 0) + gaps.letterPx}px`;
    context.wordSpacing = `${gaps.wordPx}px`;
    drawText(context, shown, x, baseline, mode);
    context.letterSpacing = "0px";
    context.wordSpacing = "0px";
  },
};

function drawText(context: Context2d, text: string, x: number, y: number, mode: DrawMode): void {
  if (mode === "fill") context.fillText(text, x, y);
  else context.strokeText(text, x, y);
}

/** The middle of an ideograph above its baseline, per em. */
const IDEOGRAPH_MIDDLE = 0.38;

export const uprightLetters: LetterDrawing = {
  draw: drawUprightText,
  mask: { always: false, roomOf: roomInLine },
  cell: { above: IDEOGRAPH_MIDDLE + 0.5, below: 0.5 - IDEOGRAPH_MIDDLE },
};

function drawUprightText(
  context: Context2d,
  { text, style, x, baseline, gaps }: PlacedText,
  mode: DrawMode,
): void {
  const { drawSizePx: size, letterSpacingPx = 0 } = style;
  const letterSpacing = letterSpacingPx + gaps.letterPx;
  context.font = style.font;
  const offsets = graphemeClusterOffsets(text);
  const middle = IDEOGRAPH_MIDDLE * size;
  let pen = x;
  let sideways = "";
  const flush = () => {
    if (sideways === "") return;
    context.letterSpacing = `${letterSpacing}px`;
    drawText(context, inFullCells(sideways), pen, baseline, mode);
    pen += measureText(context, sideways).width;
    context.letterSpacing = "0px";
    sideways = "";
  };
  for (const [index, start] of [0, ...offsets].entries()) {
    const cluster = text.slice(start, offsets[index]);
    const orientation = verticalOrientationOf(cluster.codePointAt(0)!);
    if (orientation !== "U" && orientation !== "Tu") {
      sideways += cluster;
      continue;
    }
    flush();
    const width = context.measureText(cluster).width;
    const shift = verticalShiftOf(context, cluster) * size;
    context.save();
    context.translate(pen + width / 2, baseline - middle);
    context.rotate(-Math.PI / 2);
    drawText(context, cluster, shift - width / 2, middle - shift, mode);
    context.restore();
    pen += width + letterSpacing;
  }
  flush();
}
