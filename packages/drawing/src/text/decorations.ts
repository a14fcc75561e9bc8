// The lines that run under and through text.

import type { Context2d } from "@orvane/core/canvas/context-2d";
import { colorToCss } from "@orvane/core/drawingml/colours";
import type { Fill } from "@orvane/core/drawingml/drawing-records";
import { EMU_PER_POINT } from "@orvane/core/drawingml/emu";
import { type Brush, fillBrush } from "@orvane/core/drawingml/fill-brush";
import {
  alignLineToPixels,
  decorationThicknessRatio,
  paintTextDecoration,
  strikeoutPositionRatio,
} from "@orvane/core/drawingml/underline";
import type { TextStyle } from "./text-style.ts";

/** A stretch of text on its baseline. */
export interface DecoratedStretch {
  readonly x: number;
  readonly baseline: number;
  readonly width: number;
}

export interface DecorationFrame {
  readonly scale: number;
  readonly dpr: number;
}

/**
 * Stands in when a fill yields no brush: the underline is then painted invisibly and doesn't fall
 * back to the text's colour.
 */
const unseen = "rgba(0,0,0,0)";

export function paintUnderline(
  context: Context2d,
  style: TextStyle,
  { x, baseline, width }: DecoratedStretch,
  color: Brush,
  { scale, dpr }: DecorationFrame,
): void {
  const { underlineFill, underlineColor, underlineLine, drawSizePx: size } = style;
  const hasOwnColor = underlineFill ?? underlineColor ?? underlineLine?.fill;
  // Text without a fill still gets its underline if that has a fill or colour of its own. An
  // underline whose line is set to no fill is dropped whatever else is given.
  if (!style.underline || style.underlineLineNoFill || (style.noFill && !hasOwnColor)) return;
  const rect = { x, y: baseline, w: width, h: size * decorationThicknessRatio };
  const brushOf = (fill: Fill) =>
    fillBrush(fill, context, { rect, patternScale: scale * EMU_PER_POINT }) ?? unseen;
  // Order of choice: `underlineFill`, the fill of the line, `underlineColor`, then the brush of
  // the text. The first two are spread over `rect`, a band as wide as the stretch that starts at
  // the baseline.
  const ownFill = underlineFill ?? underlineLine?.fill;
  const ownColor = underlineColor ? colorToCss(underlineColor) : color;
  const face = style.lineMetric?.decoration;
  const metrics = face && {
    topPx: face.underlineTopEm * size,
    thicknessPx: face.underlineThicknessEm * size,
  };
  paintTextDecoration(
    context,
    { x, baseline, width, size },
    {
      brush: ownFill ? brushOf(ownFill) : ownColor,
      style: style.underlineStyle,
      devicePixelRatio: dpr,
      lineWidth: underlineLine && underlineLine.width * scale,
      metrics,
    },
  );
}

export function paintStrike(
  context: Context2d,
  style: TextStyle,
  { x, baseline, width }: DecoratedStretch,
  color: Brush,
  { dpr }: DecorationFrame,
): void {
  if (!style.strikethrough || style.noFill) return;
  const size = style.drawSizePx;
  const face = style.lineMetric?.decoration;
  // Without metrics of the face, small text still gets a line at least one unit thick.
  const thickness = face
    ? face.strikeThicknessEm * size
    : Math.max(1, size * decorationThicknessRatio);
  // A canvas stroke is centred on its path, so half the thickness is added to the top edge. With a
  // baseline of 100, a size of 20, a top of -0.3 em and a thickness of 0.05 em, the centre is
  // 94.5.
  const centre = face
    ? baseline + face.strikeTopEm * size + thickness / 2
    : baseline - size * strikeoutPositionRatio;
  // Half the distance between the centres of a double strike. A thickness of 2 from the face puts
  // them 4 apart, leaving 2 clear; without a face they are 3.6 apart.
  const gap = face ? thickness : 0.9 * thickness;
  context.strokeStyle = color;
  context.lineWidth = thickness;
  context.setLineDash([]);
  context.beginPath();
  for (const line of style.strikeDouble ? [centre - gap, centre + gap] : [centre]) {
    // Each line is aligned by its own position, since the two of a double strike may lie
    // differently on the pixel grid.
    const y = line + alignLineToPixels(line, thickness, dpr);
    context.moveTo(x, y);
    context.lineTo(x + width, y);
  }
  context.stroke();
}
