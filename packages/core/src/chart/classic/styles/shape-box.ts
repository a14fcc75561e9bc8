// The box behind a title, a label, the legend or the plot: effects, fill, border.

import type { Context2d } from "../../../canvas/context-2d.ts";
import { colorToCss } from "../../../drawingml/colours.ts";
import type { Fill, Rect } from "../../../drawingml/drawing-records.ts";
import { fillBrush } from "../../../drawingml/fill-brush.ts";
import type { BoxStyle, ShapeStyle } from "../../look-model.ts";
import type { ChartSurface } from "../chart-painting.ts";
import { emuToUnits } from "../chart-units.ts";
import { fillArea, traceRect } from "./area-fill.ts";
import { dashPattern, lineCaps } from "./line-style.ts";
import { paintWithEffects, styleEffects } from "./shape-effects.ts";

const THINNEST_BORDER = 0.25;
const AUTOMATIC_BORDER_PT = 0.75;

/** The style with the effects that the chart's style has for such boxes behind its own. */
export function boxStyleWithRole(
  style: BoxStyle | undefined,
  role: ShapeStyle | undefined,
): BoxStyle | undefined {
  // A fallback that the style already has is kept. A role without a style makes no box.
  return style && role && !style.effectFallbackStyle
    ? { ...style, effectFallbackStyle: role }
    : style;
}

export function paintShapeBox(
  context: Context2d,
  style: BoxStyle | undefined,
  rect: Rect,
  scale: number,
  rotation = 0,
): void {
  if (!style) return;
  const effects = styleEffects(style.style, style.effectFallbackStyle);
  const surface = { context, scale, rotation };
  // This runs once for a glow, once for a shadow and once for the box itself, so it must paint the
  // same each time.
  paintWithEffects(context, effects, scale, () => {
    fillBox(surface, style, rect);
    strokeBox(surface, style, rect);
  });
}

function fillBox(surface: ChartSurface, { fillPaint, fill }: BoxStyle, rect: Rect): void {
  const paint = (area: Fill) =>
    fillArea(surface, area, rect, () => traceRect(surface.context, rect));
  // The plain colour steps in only when the richer fill painted nothing, such as a picture that
  // could not be drawn.
  if (fillPaint && paint(fillPaint)) return;
  if (fill) paint({ fillType: "solid", color: fill });
}

function strokeBox({ context, scale, rotation }: ChartSurface, style: BoxStyle, rect: Rect): void {
  const { borderFill, borderColor, borderWidthEmu } = style;
  const brush =
    (borderFill && fillBrush(borderFill, context, { rect, rotation, patternScale: scale })) ??
    (borderColor && colorToCss(borderColor));
  if (!brush) return;
  // At scale 2 the automatic border is 1.5 wide; at scale 0.2 it would be 0.15 and is raised to
  // 0.25 below.
  const width =
    borderWidthEmu === undefined ? AUTOMATIC_BORDER_PT * scale : emuToUnits(borderWidthEmu, scale);
  // Width, dashes and caps end with the restore, as the title's text is painted on the same
  // context afterwards.
  context.save();
  context.strokeStyle = brush;
  context.lineWidth = Math.max(THINNEST_BORDER, width);
  const { borderDash: dash, borderCustomDash: customDash, borderCap: cap } = style;
  // Dashes are measured by the line width, so the width is set first, with its lower limit
  // applied. A missing dash or cap counts as solid or flat here.
  context.setLineDash(dashPattern({ dash, customDash, cap }, context.lineWidth));
  if (cap) context.lineCap = lineCaps[cap];
  if (style.borderJoin) context.lineJoin = style.borderJoin;
  context.strokeRect(rect.x, rect.y, rect.w, rect.h);
  context.restore();
}
