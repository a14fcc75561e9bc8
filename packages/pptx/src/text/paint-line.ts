// Paints one line that is already placed: the bullet, then piece by piece what lies
// behind the letters, the letters, and the lines across them.

import { determinant, identity } from "@orvane/core/canvas/affine";
import { type Context2d, currentTransform } from "@orvane/core/canvas/context-2d";
import { colorToCss } from "@orvane/core/drawingml/colours";
import type { Shadow } from "@orvane/core/drawingml/effect-records";
import { type Brush, fillBrush } from "@orvane/core/drawingml/fill-brush";
import type { DrawableImage } from "@orvane/core/image/content-frame";
import { paintStrike, paintUnderline } from "./decorations.ts";
import { drawPieceText } from "./draw-text.ts";
import { singleLineHeight, usualAscent } from "./line-box.ts";
import type { PlacedBullet, PlacedLine, PlacedPiece } from "./line-placement.ts";
import { drawEquation } from "./slide-equations.ts";
import { textFillStyle } from "./text-fill.ts";
import { emuPerPoint } from "./text-setting.ts";

/**
 * What holds for all lines of a text, apart from the places in `PlacedLine`. Lengths in records,
 * such as outlines and shadows, are in EMU until `scale` is applied.
 */
export interface LinePainting {
  readonly context: Context2d;
  /** Pixels to an EMU. */
  readonly scale: number;
  readonly dpr: number;
  /** East Asian characters stand upright in a body that is turned. */
  readonly isUpright: boolean;
  /** Picture bullets stay away without it. */
  readonly bulletImage?: ((imagePath: string) => DrawableImage | undefined) | undefined;
  /**
   * Called after a piece of text is painted, but not for equations or empty pieces.
   */
  readonly report?: ((piece: PlacedPiece, line: PlacedLine) => void) | undefined;
}

export function paintLine(line: PlacedLine, painting: LinePainting): void {
  const { context, report } = painting;
  if (line.bullet) paintBullet(line.bullet, line, painting);
  for (const piece of line.pieces) {
    const { segment, x, baseline } = piece;
    if (segment.kind === "equation") {
      // Equations are drawn from their top edge: with the baseline at 100 and an ascent of 30,
      // that is 70.
      drawEquation(context, segment.equation, segment.style, x, baseline - segment.equation.ascent);
    } else if (segment.text !== "") {
      paintText(piece, line, painting);
      report?.(piece, line);
    }
  }
  // Bullets and pieces set the direction to their own; it is put back for whatever is drawn next.
  context.direction = "ltr";
}

function paintBullet(
  { look, x, baseline, isRtl }: PlacedBullet,
  { pieces, gradientBox }: PlacedLine,
  { context, scale, bulletImage }: LinePainting,
): void {
  if (look.kind === "picture") {
    const image = bulletImage?.(look.imagePath);
    if (!image) return;
    // The height is always `sizePx` and the width follows the picture: one of 20 by 10 at 12 px
    // becomes 24 wide. Without a height it is made square, which avoids dividing by zero.
    const width = image.height > 0 ? (look.sizePx * image.width) / image.height : look.sizePx;
    // From right to left, the right edge keeps its place and a wide picture grows leftwards: 24
    // wide at x 100 and 12 px begins at 88.
    const left = isRtl ? x + look.sizePx - width : x;
    context.drawImage(image, left, baseline - look.sizePx, width, look.sizePx);
    return;
  }
  // The first piece of text lends the bullet its pattern or gradient. On a line without text, or
  // with a plain fill, the bullet's own colour is used.
  const style = pieces.find(({ segment }) => segment.kind === "text")?.segment.style;
  const takesFill = look.followsText && (style?.patternFill ?? style?.gradientFill);
  context.font = look.font;
  context.direction = isRtl ? "rtl" : "ltr";
  context.fillStyle =
    style && takesFill
      ? textFillStyle(context, style, { pxPerPt: scale * emuPerPoint, gradientBox })
      : look.color;
  context.fillText(look.text, x, baseline);
}

/**
 * The order is that of the layers: highlight, letters, outline, then the lines below and across,
 * each covering what came before.
 */
function paintText(piece: PlacedPiece, line: PlacedLine, painting: LinePainting): void {
  const { context, scale, dpr, isUpright } = painting;
  const { x, baseline, width } = piece;
  const { style } = piece.segment;
  const { sizePx, drawSizePx, highlight, shadow, outline, noFill } = style;
  const pxPerPt = scale * emuPerPoint;
  // 100,000 is the full font size, and up is negative on a canvas: 30,000 at 20 px lifts the text
  // by 6 px.
  const shift = (-(style.baseline ?? 0) / 100_000) * sizePx;
  const stretch = { x, baseline: baseline + shift, width };

  if (highlight) {
    const { glyph, share = usualAscent } = style.lineMetric ?? {};
    const height = (glyph ? glyph.ascent + glyph.descent : singleLineHeight) * drawSizePx;
    // The bottom is measured with the usual line height even if the font has a `glyph` metric, so
    // a taller metric makes the band grow upwards only.
    const bottom = stretch.baseline + singleLineHeight * drawSizePx * (1 - share);
    context.fillStyle = highlight;
    context.fillRect(x, bottom - height, width, height);
  }
  // The gradient spans the box of the line and so runs on from piece to piece. It is worked out
  // even for `noFill`, as the underline and the strike use it too.
  const fill = textFillStyle(context, style, { pxPerPt, gradientBox: line.gradientBox });
  if (!noFill) {
    context.fillStyle = fill;
    if (shadow) castShadow(context, shadow, scale);
    drawPieceText(context, piece, "fill", isUpright, shift);
    // A transparent colour is enough to switch shadows off, so the outline and the lines cast
    // none, although blur and offsets stay set.
    if (shadow) context.shadowColor = "transparent";
  }
  // Letters without a fill are outlined only if the outline has a paint of its own; it would
  // otherwise borrow the very fill that they are not to show.
  if (outline && outline.width > 0 && (!noFill || outline.fill || outline.color)) {
    const top = stretch.baseline - drawSizePx;
    const brush: Brush | undefined = outline.fill
      ? fillBrush(outline.fill, context, x, top, Math.max(1, width), drawSizePx, 0, pxPerPt)
      : outline.color
        ? colorToCss(outline.color)
        : fill;
    context.strokeStyle = brush ?? "transparent";
    // Thin outlines are kept at half a pixel: 3,175 EMU at 1/9,525 px each would be only a third.
    context.lineWidth = Math.max(0.5, outline.width * scale);
    // Mitred joins would throw spikes from the sharp corners of letters.
    context.lineJoin = "round";
    drawPieceText(context, piece, "stroke", isUpright, shift);
  }
  paintUnderline(context, style, stretch, fill, { scale, dpr });
  paintStrike(context, style, stretch, fill, { scale, dpr });
}

/** Shadows know nothing of the canvas's transform, so its scale is put into their lengths. */
function castShadow(context: Context2d, { color, alpha, blur, dist, dir }: Shadow, scale: number) {
  const transform = currentTransform(context) ?? identity;
  // The root of the determinant is the mean scale: 2 for a canvas doubled both ways, and 1 for one
  // that is only turned. The absolute value allows for mirroring, and a collapsed transform counts
  // as 1.
  const devicePx = scale * (Math.sqrt(Math.abs(determinant(transform))) || 1);
  const angle = (dir * Math.PI) / 180;
  context.shadowColor = colorToCss(color, alpha);
  context.shadowBlur = blur * devicePx;
  // The angle is in degrees and runs clockwise, as y points down: at 90 the shadow lies straight
  // below.
  context.shadowOffsetX = Math.cos(angle) * dist * devicePx;
  context.shadowOffsetY = Math.sin(angle) * dist * devicePx;
}
