// The one entry to the text of slides: a text body is laid out in its box and painted,
// or only measured. Shapes and table cells use the same. Lengths are pixels of the
// canvas.

import type { Context2d } from "@orvane/core/canvas/context-2d";
import type { Rect } from "@orvane/core/drawingml/drawing-records";
import type { DrawableImage } from "@orvane/core/image/content-frame";
import type { SlideTextRun, TextBody } from "@orvane/core/models/slide";
import type { SlidePaintContext } from "../slide-paint-context.ts";
import { type LayOut, layOutFitting, storedFontScale } from "./autofit.ts";
import {
  availableHeight,
  type ColumnFrame,
  distributeLines,
  frameColumns,
} from "./body-columns.ts";
import { type BodyLayout, buildTextBodyLines, contentHeight } from "./body-lines.ts";
import { placeLine } from "./line-placement.ts";
import { type LinePainting, paintLine } from "./paint-line.ts";
import { paintStackedText } from "./paint-stacked.ts";
import { ParagraphLayouts, type SharedParagraphLayouts } from "./paragraph-layouts.ts";
import { layOutStackedText } from "./stacked-text.ts";
import { TextRuler } from "./text-ruler.ts";
import type { TextStyle } from "./text-style.ts";

export interface TextBodyOptions {
  /** Pixels to an EMU. */
  readonly scale: number;
  readonly paint: SlidePaintContext;
  /** CSS; for text that has no colour of its own. */
  readonly color?: string | undefined;
  /** Shown by fields. */
  readonly slideNumber?: number | undefined;
  /** Where lines are kept that several calls need. */
  readonly layouts?: SharedParagraphLayouts | undefined;
  /** Lines keep to the heights with which the body was measured. */
  readonly paintedLineBox?: boolean | undefined;
}

export interface TextBodyPainting extends TextBodyOptions {
  /** Of the shape, in degrees; only handed on to `onTextRun`. */
  readonly rotation?: number | undefined;
  /** Told of every piece of text that is painted. */
  readonly onTextRun?: ((run: PaintedTextRun) => void) | undefined;
  /** The picture of a bullet; without it there are none. */
  readonly bulletImage?: ((imagePath: string) => DrawableImage | undefined) | undefined;
}

/** Where a piece of text stands, for selecting and finding it. */
export interface PaintedTextRun {
  readonly text: string;
  /** From the corner of the shape's text box, before any rotation. */
  readonly inShapeX: number;
  readonly inShapeY: number;
  readonly w: number;
  readonly h: number;
  readonly fontSize: number;
  readonly font: string;
  readonly shapeX: number;
  readonly shapeY: number;
  readonly shapeW: number;
  readonly shapeH: number;
  readonly rotation: number;
  /** Of the text within the shape, where it runs down or up. */
  readonly textBodyRotation?: 90 | -90;
  readonly hyperlink?: SlideTextRun["hyperlink"];
}

const defaultColor = "#000000";

export interface TextBodyMeasuring extends TextBodyOptions {
  /** Lines count with the size of their text, without the room between them. */
  readonly sizeOnly?: boolean | undefined;
}

/** How high the box must be. Text that runs down or up always fits the width that it is given. */
export function measureTextBody(
  context: Context2d,
  body: TextBody,
  width: number,
  options: TextBodyMeasuring,
): number {
  if (body.vert && body.vert !== "horz") return width;
  context.save();
  const frame = frameColumns(body, width, options.scale);
  const laidOut = startLayout(body, frame, new TextRuler(context), options)(storedFontScale(body));
  context.restore();
  const { requiredHeight } = laidOut;
  const content = options.paintedLineBox
    ? Math.max(requiredHeight, contentHeight(laidOut))
    : requiredHeight;
  return frame.top + content + frame.bottom;
}

export function paintTextBody(
  context: Context2d,
  body: TextBody,
  box: Rect,
  painting: TextBodyPainting,
): void {
  switch (body.vert) {
    case "wordArtVert":
    case "wordArtVertRtl":
      paintStacked(context, body, box, painting);
      return;
    case "vert270":
      paintTurned(context, body, box, painting, -90);
      return;
    case "vert":
    case "eaVert":
    case "mongolianVert":
      paintTurned(context, body, box, painting, 90);
      return;
    default:
      paintHorizontal(context, body, box, painting);
  }
}

function paintStacked(
  context: Context2d,
  body: TextBody,
  box: Rect,
  painting: TextBodyPainting,
): void {
  const { scale, paint, slideNumber, color = defaultColor, onTextRun, bulletImage } = painting;
  context.save();
  const setting = { ruler: new TextRuler(context), paint, scale, slideNumber };
  paintStackedText(layOutStackedText(body, box, color, setting), {
    context,
    scale,
    dpr: paint.dpr,
    bulletImage,
    report:
      onTextRun &&
      (({ text, style }, own) => onTextRun(describeRun(text, style, own, box, painting))),
  });
  context.restore();
}

/** Turned text is horizontal text in a turned box. */
function paintTurned(
  context: Context2d,
  body: TextBody,
  box: Rect,
  painting: TextBodyPainting,
  textBodyRotation: 90 | -90,
): void {
  const { x, y, w, h } = box;
  const { onTextRun } = painting;
  const report = (run: PaintedTextRun) =>
    onTextRun?.({
      ...run,
      inShapeX: run.inShapeX + (w - h) / 2,
      inShapeY: run.inShapeY + (h - w) / 2,
      ...shapeBox(box),
      textBodyRotation,
    });
  context.save();
  context.translate(x + w / 2, y + h / 2);
  context.rotate((textBodyRotation * Math.PI) / 180);
  const turned = { ...painting, onTextRun: onTextRun && report, layouts: undefined };
  paintHorizontal(context, body, { x: -h / 2, y: -w / 2, w: h, h: w }, turned);
  context.restore();
}

function paintHorizontal(
  context: Context2d,
  body: TextBody,
  box: Rect,
  painting: TextBodyPainting,
): void {
  const { scale, paint, bulletImage, onTextRun, paintedLineBox = false } = painting;
  context.save();
  context.textAlign = "left";
  context.textBaseline = "alphabetic";
  const frame = frameColumns(body, box.w, scale);
  const ruler = new TextRuler(context);
  const layOut = startLayout(body, frame, ruler, painting);
  const laidOut = layOutFitting(body, layOut, availableHeight(box.h, frame));
  const isAnchoredAtTop = (body.verticalAnchor ?? "t") === "t";
  const lines = distributeLines(body, box, frame, laidOut).map(({ line, top, columnLeft }) =>
    placeLine(line, top, {
      ruler,
      scale,
      columnLeft,
      columnWidth: frame.width,
      isAnchoredAtTop,
      paintedLineBox,
    }),
  );
  const linePainting: LinePainting = {
    context,
    scale,
    dpr: paint.dpr,
    isUpright: body.vert === "eaVert" || body.vert === "mongolianVert",
    bulletImage,
    report:
      onTextRun &&
      (({ text, style }, own) => onTextRun(describeRun(text, style, own, box, painting))),
  };
  for (const line of lines) paintLine(line, linePainting);
  context.restore();
}

/** Lines go by the metrics of their faces for as long as those of all faces are known. */
function startLayout(
  body: TextBody,
  { width }: ColumnFrame,
  ruler: TextRuler,
  options: TextBodyMeasuring,
): LayOut {
  const { scale, paint, slideNumber, paintedLineBox = false, sizeOnly = false } = options;
  const layout: BodyLayout = {
    body,
    columnWidth: width,
    wraps: body.wrap !== "none",
    color: options.color ?? defaultColor,
    setting: { ruler, paint, scale, slideNumber },
    layouts: new ParagraphLayouts(options.layouts),
    sizeOnly,
    paintedLineBox,
  };
  let usesMetrics = true;
  return (fontScale, lineSpacingFactor) => {
    const pass = { fontScale, lineSpacingFactor };
    const laidOut = usesMetrics
      ? buildTextBodyLines(layout, { ...pass, usesMetrics: true })
      : undefined;
    usesMetrics = laidOut !== undefined;
    return laidOut ?? buildTextBodyLines(layout, { ...pass, usesMetrics: false })!;
  };
}

function shapeBox({ x, y, w, h }: Rect) {
  return { shapeX: x, shapeY: y, shapeW: w, shapeH: h };
}

function describeRun(
  text: string,
  { font, drawSizePx, hyperlink }: TextStyle,
  { x, y, w, h }: Rect,
  box: Rect,
  { rotation = 0 }: TextBodyPainting,
): PaintedTextRun {
  return {
    text,
    inShapeX: x - box.x,
    inShapeY: y - box.y,
    w,
    h,
    fontSize: drawSizePx,
    font,
    ...shapeBox(box),
    rotation,
    ...(hyperlink && { hyperlink }),
  };
}
