// Borders of paragraphs, tables and pages. Thin lines lie on whole device pixels, so that
// all of a table's are equally dark.

import type { Context2d } from "@orvane/core/canvas/context-2d";
import { borderWidthByStyle } from "../blocks/border-lines.ts";
import type { BorderLine } from "../blocks/paragraph-node.ts";

/** `pixelPt` is the size of a device pixel. */
export function paintBorders(
  context: Context2d,
  borders: readonly BorderLine[],
  pixelPt: number,
): void {
  for (const border of borders) {
    context.strokeStyle = border.color.startsWith("#") ? border.color : `#${border.color}`;
    for (const stripe of stripesOf(border)) paintStripe(context, border, stripe, pixelPt);
  }
}

interface Stripe {
  /** Across the line, from its middle. */
  readonly offsetPt: number;
  readonly widthPt: number;
}

function stripesOf({ style, widthPt, authoredStyle }: BorderLine): readonly Stripe[] {
  if (style !== "double" && style !== "compound") return [{ offsetPt: 0, widthPt }];
  const totalPt = borderWidthByStyle(authoredStyle, widthPt);
  const edgePt = (totalPt - widthPt) / 2;
  const outer = { widthPt };
  const both = [
    { ...outer, offsetPt: -edgePt },
    { ...outer, offsetPt: edgePt },
  ];
  const hasMiddle = authoredStyle === "triple" || authoredStyle.startsWith("thinThickThin");
  return hasMiddle ? [...both, { ...outer, offsetPt: 0 }] : both;
}

function paintStripe(
  context: Context2d,
  { from, to, style }: BorderLine,
  { offsetPt, widthPt }: Stripe,
  pixelPt: number,
): void {
  const width = Math.max(pixelPt, Math.round(widthPt / pixelPt) * pixelPt);
  const isFlat = Math.abs(from.yPt - to.yPt) < Math.abs(from.xPt - to.xPt);
  // The line's edge, not its middle, meets the pixels.
  const snap = (at: number) =>
    Math.round((at + offsetPt - width / 2) / pixelPt) * pixelPt + width / 2;
  context.lineWidth = width;
  context.lineCap = "butt";
  context.setLineDash(
    style === "dotted" ? [width, width] : style === "dashed" ? [width * 4, width * 3] : [],
  );
  context.beginPath();
  if (isFlat) {
    const y = snap(from.yPt);
    context.moveTo(from.xPt - width / 2, y);
    context.lineTo(to.xPt + width / 2, y);
  } else {
    const x = snap(from.xPt);
    context.moveTo(x, from.yPt);
    context.lineTo(x, to.yPt);
  }
  context.stroke();
}
