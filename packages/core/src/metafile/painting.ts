// Fills and strokes outlines with what is selected.

import { patternBrush } from "../drawingml/pattern-brush.ts";
import { applyClip } from "./clip.ts";
import type { DeviceContext } from "./device-context.ts";
import { meanScale } from "./mapping.ts";
import { COPY_PEN, drawMixed, findMix } from "./mix.ts";
import { type Brush, brushColor } from "./objects.ts";
import { type Coordinates, type Outline, rectanglesOutline } from "./outline.ts";

const TRANSPARENT_BACKGROUND = 1;
/** Hatches don't grow with a picture: their dots are pixels of a screen, in those of the canvas. */
const HATCH_DOT = 1.5;

export function fillOutline(
  dc: DeviceContext,
  outline: Outline,
  brush: Brush | undefined = dc.now.brush,
  mixCode = dc.now.mix,
): void {
  const { ctx, now } = dc;
  const mix = findMix(mixCode);
  const color = brush && brushColor(brush, now.textColor, now.backColor);
  // A mix with a colour of its own, such as 6 or 16, fills even where the brush has none.
  if (!mix || (color ?? mix.color) === undefined) return;
  applyClip(dc);
  // With any other mix, a hatched brush fills as if it were solid, in its plain colour.
  const hatching = mixCode === COPY_PEN && brush ? hatchingOf(dc, brush) : undefined;
  // Charged before the first pixel, since this throws once the budget is used up. Hatching costs
  // as much as a mix.
  dc.paintBudget.fill(outline, hatching !== undefined || mix.composite !== undefined);
  const fill = (style: string | CanvasPattern) => {
    ctx.fillStyle = style;
    if (outline.path instanceof Path2D) ctx.fill(outline.path, now.fillRule);
    else ctx.fill(now.fillRule);
  };
  if (hatching) fill(hatching);
  else drawMixed(ctx, mix, color, fill);
  dc.drew = true;
}

/** The gaps have the background's colour, unless that is transparent. */
function hatchingOf({ ctx, now }: DeviceContext, { hatch, color }: Brush) {
  if (!hatch || !color) return undefined;
  // Eight digits, the last two for an alpha of zero; the other colours lose their "#".
  const bg = now.backMode === TRANSPARENT_BACKGROUND ? "00000000" : now.backColor.slice(1);
  const pattern = { fillType: "pattern", preset: hatch, fg: color.slice(1), bg } as const;
  return patternBrush(pattern, ctx, HATCH_DOT);
}

/** Rectangles are given in logical units. */
export function fillRectangles(
  dc: DeviceContext,
  rectangles: Coordinates,
  brush?: Brush,
  mixCode?: number,
): void {
  // An omitted brush or mix arrives as undefined, so the defaults of `fillOutline` take what is
  // selected.
  fillOutline(dc, rectanglesOutline(rectangles, dc.now.toCanvas), brush, mixCode);
}

export function strokeOutline(dc: DeviceContext, outline: Outline): void {
  const { ctx, now } = dc;
  const { pen } = now;
  const mix = findMix(now.mix);
  if (pen?.color === undefined || !mix) return;
  applyClip(dc);
  // The thinnest line is a pixel wide.
  const scale = meanScale(dc);
  // At a scale of 0.5, a pen of width 3 gives 1.5 pixels; widths 1 and 0 are both raised to 1.
  const width = Math.max(1, pen.width * scale);
  dc.paintBudget.stroke(outline, width, mix.composite !== undefined);
  ctx.lineWidth = width;
  ctx.lineCap = pen.cap;
  ctx.lineJoin = pen.join;
  // A pen's own dashes scale like its width, each at least a pixel long. Those of a style count in
  // pen widths, taken as 3 pixels or more: [3, 1] on a line one pixel wide becomes 9 and 3.
  const dashes =
    pen.ownDashes?.map((length) => Math.max(1, length * scale)) ??
    pen.dashes?.map((length) => length * Math.max(width, 3));
  if (dashes) ctx.setLineDash(dashes);
  // Runs twice for a mix with a composite: first in white beneath what is there, then in the pen's
  // style.
  drawMixed(ctx, mix, pen.color, (style) => {
    ctx.strokeStyle = style;
    if (outline.path instanceof Path2D) ctx.stroke(outline.path);
    else ctx.stroke();
  });
  // The context keeps its dashes, and a solid pen sets none, so the next line would be dashed,
  // too.
  if (dashes) ctx.setLineDash([]);
  dc.drew = true;
}
