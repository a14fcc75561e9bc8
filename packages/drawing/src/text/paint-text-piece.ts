// Paints one piece of text: the letters, and the lines that run across them; what lies behind
// them comes first.

import type { Context2d } from "@orvane/core/canvas/context-2d";
import { colorToCss } from "@orvane/core/drawingml/colours";
import type { Rect } from "@orvane/core/drawingml/drawing-records";
import { EMU_PER_POINT } from "@orvane/core/drawingml/emu";
import { type Brush, fillBrush } from "@orvane/core/drawingml/fill-brush";
import { applyResolvedStroke, resolveStroke } from "@orvane/core/drawingml/stroke";
import { castShadow } from "@orvane/core/drawingml/text-shadow";
import { measureText } from "@orvane/core/text/shown-texts";
import { type DecoratedStretch, paintStrike, paintUnderline } from "./decorations.ts";
import { type DrawMode, type LetterDrawing, roomInLine } from "./draw-text.ts";
import type { LetterPictures } from "./letter-pictures.ts";
import { SINGLE_LINE_HEIGHT, USUAL_ASCENT } from "./line-box.ts";
import type { PlacedText } from "./line-placement.ts";
import { textFillStyle } from "./text-fill.ts";
import { compositeThroughMask } from "./text-layer.ts";
import { paintRunReflection } from "./text-reflection.ts";

/** A shadow is faint next to a glow, which is as strong as its colour beside the letters. */
const GLOW_PASSES = 2;

export interface TextPainting {
  readonly pictures?: LetterPictures | undefined;
  readonly context: Context2d;
  /** Pixels to an EMU. */
  readonly scale: number;
  readonly dpr: number;
  readonly letters: LetterDrawing;
}

/**
 * Later steps cover earlier ones: reflection, glow, shadowed fill, outline, then the lines along
 * the text. Each step that changes the shadow or dashes of the context puts them back, as the next
 * would inherit them.
 */
export function paintTextPiece(
  piece: PlacedText,
  spreadBox: Rect | undefined,
  { context, scale, dpr, letters, pictures }: TextPainting,
): void {
  const { style } = piece;
  const { glow, shadow, reflection, outline, noFill } = style;
  const pxPerPt = scale * EMU_PER_POINT;
  const { mask, ink } = letters;
  const room = mask?.roomOf(piece) ?? roomInLine(piece);
  // Made anew for each canvas, since a reflection is drawn on a layer of its own.
  const fillOn = (target: Context2d) =>
    textFillStyle(target, style, { pxPerPt, spreadBox, room, pictures });
  const fill = fillOn(context);
  const draw = (target: Context2d, mode: DrawMode, brush: Brush) => {
    const drawIn = (layer: Context2d, colour: Brush, isMask: boolean) => {
      if (mode === "fill") layer.fillStyle = colour;
      else layer.strokeStyle = colour;
      letters.draw(layer, piece, mode, isMask);
    };
    // Letters drawn one over another would show a translucent brush twice where they overlap, so
    // anything but a plain opaque colour goes through the mask, if there is one. In the mask
    // itself letters are black, and the brush is applied to the whole.
    if (mask && (mask.always || !isOpaqueColor(brush))) {
      compositeThroughMask(target, room, brush, (layer, isMask) =>
        drawIn(layer, isMask ? "#000000" : brush, isMask),
      );
    } else {
      drawIn(target, brush, false);
    }
  };

  if (!noFill) {
    if (reflection) {
      const mirrored = ink ?? inkBox(context, piece);
      paintRunReflection(context, mirrored, reflection, scale, (layer) =>
        draw(layer, "fill", fillOn(layer)),
      );
    }
    if (glow) {
      const { color, alpha, radius: blur } = glow;
      // A glow is a shadow without distance. Two passes strengthen it: where one covers half of
      // what lies behind, two cover 75%.
      castShadow(context, { color, alpha, blur, dist: 0, dir: 0 }, scale);
      for (let pass = 0; pass < GLOW_PASSES; pass += 1) draw(context, "fill", fill);
      context.shadowColor = "transparent";
    }
    if (shadow) castShadow(context, shadow, scale);
    draw(context, "fill", fill);
    if (shadow) context.shadowColor = "transparent";
  }
  // Without a fill, an outline lacking its own fill and colour is skipped, because it would
  // otherwise fall back on the fill that the text must not show.
  if (outline && outline.width > 0 && (!noFill || outline.fill || outline.color)) {
    applyResolvedStroke(context, resolveStroke({ ...outline, lineJoin: "round" }, scale));
    draw(context, "stroke", outlineBrush(context, ink ?? emBox(piece), outline, pxPerPt) ?? fill);
    context.setLineDash([]);
  }
  paintLinesAlong(piece, fill, { context, scale, dpr });
}

/** What runs along a tab. */
export function paintBlank(
  piece: PlacedText,
  spreadBox: Rect | undefined,
  { context, scale, dpr, pictures }: TextPainting,
): void {
  const { style } = piece;
  const setting = { pxPerPt: scale * EMU_PER_POINT, spreadBox, room: roomInLine(piece), pictures };
  paintLinesAlong(piece, textFillStyle(context, style, setting), { context, scale, dpr });
}

function paintLinesAlong(
  piece: PlacedText,
  fill: Brush,
  { context, scale, dpr }: Pick<TextPainting, "context" | "scale" | "dpr">,
): void {
  const { style } = piece;
  // Where the piece has a ruled part, that replaces its x and width, so that lines stop before
  // spaces hanging over the line's end. A piece that hangs entirely has a ruled width of 0 and
  // gets no lines.
  const ruled = { ...piece, ...piece.ruled };
  if (ruled.width <= 0) return;
  const underlined = style.underlineStyle === "words" ? wordsOf(context, piece) : [ruled];
  for (const stretch of underlined) paintUnderline(context, style, stretch, fill, { scale, dpr });
  paintStrike(context, style, ruled, fill, { scale, dpr });
}

/** Underlines of words alone leave out the spaces between them. */
function wordsOf(
  context: Context2d,
  { shown, style, x, baseline, width, gaps, isRtl }: PlacedText,
): DecoratedStretch[] {
  context.font = style.font;
  // Words must be measured with the same spacing that justification gave the letters, or the
  // underlines would drift away from them.
  context.letterSpacing = `${(style.letterSpacingPx ?? 0) + gaps.letterPx}px`;
  context.wordSpacing = `${gaps.wordPx}px`;
  const words: DecoratedStretch[] = [];
  let way = 0;
  for (const [part] of shown.matchAll(/[ \u3000]+|[^ \u3000]+/g)) {
    const own = measureText(context, part).width;
    // The way is counted in reading order, so text from right to left is measured back from its
    // right edge. At x 100 with a width of 60, a first word of 20 starts at 140, or at 100 when
    // read from the left. Spaces add to the way but get no stretch.
    const left = isRtl ? x + width - way - own : x + way;
    if (!/^[ \u3000]/.test(part)) words.push({ x: left, baseline, width: own });
    way += own;
  }
  context.letterSpacing = "0px";
  context.wordSpacing = "0px";
  return words;
}

/** Nothing for an outline without a colour of its own. */
function outlineBrush(
  context: Context2d,
  rect: Rect,
  { fill, color }: NonNullable<PlacedText["style"]["outline"]>,
  pxPerPt: number,
): Brush | undefined {
  // Undefined makes the caller use the text's own fill, whereas a fill that yields no brush
  // becomes transparent and hides the outline.
  if (!fill) return color && colorToCss(color);
  const brush = fillBrush(fill, context, { rect, patternScale: pxPerPt });
  return brush ?? "transparent";
}

export function paintHighlight(
  context: Context2d,
  { x, baseline, width, style }: PlacedText,
): void {
  const { drawSizePx: size, lineMetric, highlight } = style;
  if (!highlight) return;
  const { glyph, share = USUAL_ASCENT } = lineMetric ?? {};
  const height = (glyph ? glyph.ascent + glyph.descent : SINGLE_LINE_HEIGHT) * size;
  // The share is the part of a single line above the baseline: at 0.8, a fifth of it lies below.
  // The bottom doesn't depend on the glyph's metrics, so a different height moves only the top.
  const bottom = baseline + SINGLE_LINE_HEIGHT * size * (1 - share);
  context.fillStyle = highlight;
  context.fillRect(x, bottom - height, width, height);
}

/** Colours with eight digits may let something through. */
function isOpaqueColor(brush: Brush): boolean {
  // "#rrggbb" has seven characters. Gradients and patterns aren't strings, and so count as
  // see-through.
  return typeof brush === "string" && brush.length <= 7;
}

function emBox({ x, baseline, width, style: { drawSizePx: size } }: PlacedText): Rect {
  // One em high above the baseline, and at least a pixel wide, so that the box is never without
  // width.
  return { x, y: baseline - size, w: Math.max(1, width), h: size };
}

/**
 * Only the height comes from the ink; the width is the placed one, gaps included.
 */
function inkBox(context: Context2d, { shown, style, x, baseline, width }: PlacedText): Rect {
  context.font = style.font;
  const { actualBoundingBoxAscent: ascent, actualBoundingBoxDescent: descent } = measureText(
    context,
    shown,
  );
  return { x, y: baseline - ascent, w: width, h: ascent + descent };
}
