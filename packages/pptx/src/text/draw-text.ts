// Puts the letters of one piece on the canvas, filled or outlined, with their spacing.
// Bodies of East Asian vertical text are turned as a whole, so their upright characters
// are turned back one by one.

import type { Context2d } from "@orvane/core/canvas/context-2d";
import { graphemeClusterOffsets } from "@orvane/core/text/sea-break";
import { verticalOrientationOf } from "@orvane/core/text/unicode/character-properties";
import type { PlacedText } from "./line-placement.ts";

export type DrawMode = "fill" | "stroke";

export function drawRunGlyphs(
  context: Context2d,
  { text, style, x, baseline, gaps, isRtl }: PlacedText,
  mode: DrawMode,
  isUpright: boolean,
): void {
  const { font, letterSpacingPx = 0, drawSizePx } = style;
  context.font = font;
  context.direction = isRtl ? "rtl" : "ltr";
  if (isUpright) {
    const spacing = letterSpacingPx + gaps.letterPx;
    drawUprightText(context, text, x, baseline, drawSizePx, spacing, mode);
    return;
  }
  context.letterSpacing = `${letterSpacingPx + gaps.letterPx}px`;
  context.wordSpacing = `${gaps.wordPx}px`;
  drawText(context, text, x, baseline, mode);
  context.letterSpacing = "0px";
  context.wordSpacing = "0px";
}

function drawText(context: Context2d, text: string, x: number, y: number, mode: DrawMode): void {
  if (mode === "fill") context.fillText(text, x, y);
  else context.strokeText(text, x, y);
}

/** The middle of an ideograph above its baseline, per em. */
const ideographMiddle = 0.38;
/** In vertical text they stand in the other corner of their cell. */
const cornerMarks = new Set("、。，．");
const cornerShift = 0.6;

function drawUprightText(
  context: Context2d,
  text: string,
  x: number,
  y: number,
  size: number,
  letterSpacing: number,
  mode: DrawMode,
): void {
  const offsets = graphemeClusterOffsets(text);
  const middle = ideographMiddle * size;
  let pen = x;
  let sideways = "";
  const flush = () => {
    if (sideways === "") return;
    context.letterSpacing = `${letterSpacing}px`;
    drawText(context, sideways, pen, y, mode);
    pen += context.measureText(sideways).width;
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
    const corner = cornerMarks.has(cluster) ? cornerShift * size : 0;
    context.save();
    context.translate(pen + width / 2, y - middle);
    context.rotate(-Math.PI / 2);
    drawText(context, cluster, corner - width / 2, middle - corner, mode);
    context.restore();
    pen += width + letterSpacing;
  }
  flush();
}
