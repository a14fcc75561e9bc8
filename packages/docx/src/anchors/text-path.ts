// Text that fills a shape, as watermarks do: shaped once, at any size, and stretched when
// it is painted.

import type { ShapeRun } from "@orvane/core/models/word-drawings";
import type { ParagraphShapeRun } from "../text/runs/paragraph-run.ts";
import { noFonts } from "../text/shaping/shape-request.ts";
import type { TextLayoutService } from "../text/shaping/shaping-records.ts";
import type { WatermarkTextCommand } from "./drawing-command.ts";
import { type ShapePlace, shadowPasses, turnOfShape } from "./shape-place.ts";
import { textPathWarp } from "./text-path-warp.ts";

const stretchedSizePt = 36;

/** A shape may carry a text path that is switched off; then it is drawn itself. */
export function showsTextPath({ textPath }: Pick<ShapeRun, "textPath">): boolean {
  return textPath !== undefined && textPath.on !== false && textPath.textPathOk !== false;
}

export function planTextPath(
  shape: ParagraphShapeRun,
  place: ShapePlace,
  service: TextLayoutService,
): readonly WatermarkTextCommand[] {
  const { textPath, fillOpacity = 1, stroke, strokeWidth = 0.75 } = shape;
  const { fill } = shape;
  if (!textPath?.string.trim() || !(fill || stroke)) return [];
  const { string: text, fitShape = false, fontFamily: font, bold, italic, trim } = textPath;
  // The size of text that is stretched says nothing, and is often a single point.
  const fontSizePt = fitShape ? stretchedSizePt : (textPath.fontSizePt ?? stretchedSizePt);
  const { spans, inkBounds, advancePt, ascentPt, descentPt } = service.shape({
    text,
    fontSizePt,
    fonts: font ? { ascii: font, highAnsi: font, eastAsia: font, complexScript: font } : noFonts,
    weight: bold ? 700 : 400,
    style: italic ? "italic" : "normal",
  });
  const ink = (trim && inkBounds) || { xMinPt: 0, xMaxPt: advancePt, ascentPt, descentPt };
  const sourceBounds = {
    xPt: ink.xMinPt,
    yPt: -ink.ascentPt,
    widthPt: ink.xMaxPt - ink.xMinPt,
    heightPt: ink.ascentPt + ink.descentPt,
  };
  if (!(sourceBounds.widthPt > 0 && sourceBounds.heightPt > 0)) return [];
  const warp = textPathWarp(shape);
  const command: WatermarkTextCommand = {
    kind: "watermark-text",
    rect: place.rect,
    turn: turnOfShape(shape, place),
    ...(fill && { fill }),
    ...(stroke && { outline: { color: stroke, widthPt: strokeWidth } }),
    opacity: fillOpacity,
    ...(warp && { warp }),
    fitShape,
    fontSizePt,
    sourceBounds,
    spans: spans.map(({ text, advancePt, fontRoute, font: { weight, style } }) => ({
      text,
      advancePt,
      fontRoute,
      fontWeight: weight,
      fontStyle: style,
    })),
  };
  const shadows = shadowPasses(shape, place.rect).map(
    ({ rect, color, opacity, cast }): WatermarkTextCommand => ({
      ...command,
      rect,
      outline: undefined,
      fill: { fillType: "solid", color },
      opacity,
      ...(cast && { cast }),
    }),
  );
  return [...shadows, command];
}
