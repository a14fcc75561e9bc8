// Paints text that is stretched over a rectangle.

import type { Context2d } from "@orvane/core/canvas/context-2d";
import { applyShapeTransform } from "@orvane/core/drawingml/draw-shape";
import { fillBrush } from "@orvane/core/drawingml/fill-brush";
import type { WatermarkTextCommand } from "../anchors/drawing-command.ts";
import { routeCanvasFont } from "../text/shaping/font-routes.ts";

export function paintWatermarkText(context: Context2d, command: WatermarkTextCommand): void {
  const { rect, turn, fill, outline, opacity, fitShape, fontSizePt, sourceBounds, spans } = command;
  const { xPt: x, yPt: y, widthPt: w, heightPt: h } = sourceBounds;
  const frame = { x: rect.xPt, y: rect.yPt, w: rect.widthPt, h: rect.heightPt };
  applyShapeTransform(context, { rect: frame, transform: turn }, () => {
    context.translate(frame.x, frame.y);
    if (fitShape) context.scale(frame.w / w, frame.h / h);
    context.translate(-x, -y);
    const brush = fill && fillBrush(fill, context, x, y, w, h, turn.rotationDeg);
    context.globalAlpha *= opacity;
    Object.assign(context, { textAlign: "left", textBaseline: "alphabetic", lineJoin: "round" });
    if (brush) context.fillStyle = brush;
    if (outline) {
      // The pen is stretched with the letters.
      const stretch = fitShape ? Math.sqrt((frame.w * frame.h) / (w * h)) : 1;
      context.strokeStyle = `#${outline.color}`;
      context.lineWidth = outline.widthPt / stretch;
    }
    let pen = 0;
    for (const { text, advancePt, fontRoute, fontWeight, fontStyle } of spans) {
      context.font = routeCanvasFont(fontRoute, fontSizePt, fontWeight, fontStyle);
      if (brush) context.fillText(text, pen, 0);
      if (outline) context.strokeText(text, pen, 0);
      pen += advancePt;
    }
  });
}
