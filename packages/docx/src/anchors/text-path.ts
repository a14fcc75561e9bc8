// Text that fills a shape, as watermarks do: shaped once, at any size, and stretched when
// it is painted.

import type { ShapeRun } from "@orvane/core/models/word-drawings";
import type { ParagraphShapeRun } from "../text/paragraph-run.ts";
import { noFonts } from "../text/shape-request.ts";
import type { TextLayoutService } from "../text/shaping-records.ts";
import type { WatermarkTextCommand } from "./drawing-command.ts";
import { type ShapePlace, shadowPasses, turnOfShape } from "./shape-paint.ts";

const stretchedSizePt = 36;

/** A shape may carry a text path that is switched off; then it is drawn itself. */
export function showsTextPath({ textPath }: Pick<ShapeRun, "textPath">): boolean {
  return textPath?.on === true && textPath.textPathOk === true;
}

export function planTextPath(
  shape: ParagraphShapeRun,
  place: ShapePlace,
  service: TextLayoutService,
): readonly WatermarkTextCommand[] {
  const { textPath, fill, fillOpacity = 1 } = shape;
  if (!textPath?.string.trim() || !fill || fill.fillType === "image") return [];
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
  const command: WatermarkTextCommand = {
    kind: "watermark-text",
    rect: place.rect,
    turn: turnOfShape(shape, place),
    fill,
    opacity: fillOpacity,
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
    ({ rect, color, opacity }): WatermarkTextCommand => ({
      ...command,
      rect,
      fill: { fillType: "solid", color },
      opacity,
    }),
  );
  return [...shadows, command];
}
