// The one entry to the text of slides: a text body is laid out in its box and painted,
// or only measured. Shapes and table cells use the same. Lengths are pixels of the
// canvas.

import type { Context2d } from "@orvane/core/canvas/context-2d";
import type { ShapePainting } from "@orvane/core/drawingml/draw-shape";
import type { Rect } from "@orvane/core/drawingml/drawing-records";
import { rectAround } from "@orvane/core/drawingml/rect-bounds";
import type { TextWarp } from "@orvane/core/drawingml/text-warp";
import { textWarpOf } from "@orvane/core/drawingml/text-warp-presets";
import type { SlideTextRun, TextBody } from "@orvane/core/models/slide";
import { radians } from "@orvane/core/radians";
import { textBodyRect } from "@orvane/core/text/body/body-geometry";
import { storedFontScale } from "./autofit.ts";
import { frameColumns } from "./body-columns.ts";
import { type BodyOptions, defaultColor, layOutBody, placeBody } from "./body-layout.ts";
import { contentHeight } from "./body-lines.ts";
import { type LetterDrawing, plainLetters, uprightLetters } from "./draw-text.ts";
import { LetterPictures } from "./letter-pictures.ts";
import { placeFromBelow } from "./line-placement.ts";
import {
  type LetterSetting,
  type LinePainting,
  type PaintedPart,
  paintLines,
} from "./paint-line.ts";
import { paintStackedText } from "./paint-stacked.ts";
import { layOutStackedText } from "./stacked-text.ts";
import { TextRuler } from "./text-ruler.ts";
import { bendText } from "./word-art.ts";

export interface TextBodyPainting extends BodyOptions, Pick<ShapePainting, "pictureOf"> {
  /** The turn of the shape in degrees, which is only handed on to `onTextRun`. */
  readonly rotation?: number | undefined;
  /** Called for every piece of text that is painted. */
  readonly onTextRun?: ((run: PaintedTextRun) => void) | undefined;
}

/** Where a piece of text stands, for selecting and finding it. */
export interface PaintedTextRun extends LetterSetting {
  readonly text: string;
  /** What follows begins on a new line, however wide the box is. */
  readonly endsLine?: boolean | undefined;
  /** The number or sign before a paragraph. */
  readonly isLabel?: boolean;
  /** The place of the paragraph in its body. */
  readonly paragraphIndex: number;
  /** The distance from the corner of the shape's text box, before any rotation. */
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
  /** The turn of the text within the shape, where it runs down or up. */
  readonly textBodyRotation?: 90 | -90;
  readonly hyperlink?: SlideTextRun["hyperlink"];
}

/**
 * How high the box must be. Text that runs down or up needs the length of its longest line,
 * and wraps where that is more than the box is wide.
 */
export function measureTextBody(
  context: Context2d,
  body: TextBody,
  width: number,
  options: BodyOptions,
): number {
  if (body.vert && body.vert !== "horz") {
    return Math.min(width, measureLength(context, body, options));
  }
  context.save();
  const frame = frameColumns(body, width, options.scale);
  const laidOut = layOutBody(body, frame, new TextRuler(context), options)(storedFontScale(body));
  context.restore();
  const { requiredHeight } = laidOut;
  const content = options.paintedLineBox
    ? Math.max(requiredHeight, contentHeight(laidOut))
    : requiredHeight;
  return frame.top + content + frame.bottom;
}

function measureLength(context: Context2d, body: TextBody, options: BodyOptions): number {
  const { scale } = options;
  const ruler = new TextRuler(context);
  const unwrapped: TextBody = { ...body, wrap: "none", numCol: 1 };
  const insets = (body.lIns + body.rIns) * scale;
  context.save();
  const own = { ...options, layouts: undefined };
  const frame = frameColumns(unwrapped, insets, scale);
  const { lines } = layOutBody(unwrapped, frame, ruler, own)(storedFontScale(body));
  context.restore();
  const lengths = lines.map(({ line, left }) =>
    line.segments.reduce((length, { width }) => length + width, left),
  );
  return insets + Math.max(0, ...lengths);
}

export function paintTextBody(
  context: Context2d,
  body: TextBody,
  box: Rect,
  painting: TextBodyPainting,
): void {
  context.save();
  context.textAlign = "left";
  context.textBaseline = "alphabetic";
  paintInDirection(context, body, box, painting);
  context.restore();
}

function paintInDirection(
  context: Context2d,
  body: TextBody,
  box: Rect,
  painting: TextBodyPainting,
): void {
  switch (body.vert) {
    case "wordArtVert":
      // Older word art fills its shape. Stacked, its letters would run out of a wide one.
      if (body.textWarp?.growsWithShape && box.w > box.h) {
        paintAcross(context, body, box, painting, plainLetters);
      } else {
        paintStacked(context, body, box, painting);
      }
      return;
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
      paintAcross(context, body, box, painting, plainLetters);
  }
}

function paintAcross(
  context: Context2d,
  body: TextBody,
  box: Rect,
  painting: TextBodyPainting,
  letters: LetterDrawing,
): void {
  const warp = body.textWarp && textWarpOf(body.textWarp.preset, body.textWarp.adj);
  if (warp) {
    paintWordArt(context, body, warp, box, painting, letters);
    return;
  }
  const placed = placeBody(body, box, new TextRuler(context), painting);
  // Turned, the first line stands on the left.
  const lines = body.vert === "mongolianVert" ? placeFromBelow(placed, box) : placed;
  const linePainting = { ...linePaintingOf(context, box, painting), letters };
  paintLines(lines, linePainting);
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
  context.translate(x + w / 2, y + h / 2);
  context.rotate(radians(textBodyRotation));
  const turnedBox = { x: -h / 2, y: -w / 2, w: h, h: w };
  const turned = { ...painting, onTextRun: onTextRun && report, layouts: undefined };
  const isEastAsian = body.vert === "eaVert" || body.vert === "mongolianVert";
  paintAcross(context, body, turnedBox, turned, isEastAsian ? uprightLetters : plainLetters);
}

function paintStacked(
  context: Context2d,
  body: TextBody,
  box: Rect,
  painting: TextBodyPainting,
): void {
  const setting = { ...painting, ruler: new TextRuler(context) };
  const laidOut = layOutStackedText(body, box, painting.color ?? defaultColor, setting);
  paintStackedText(laidOut, linePaintingOf(context, box, painting));
}

/** Bent text fills its box, whatever its size. Lines beside the letters would not follow. */
function paintWordArt(
  context: Context2d,
  body: TextBody,
  warp: TextWarp,
  box: Rect,
  painting: TextBodyPainting,
  unbent: LetterDrawing,
): void {
  const { left, top, width: w, height: h } = textBodyRect(box.w, box.h, body, painting.scale);
  const room = { x: box.x + left, y: box.y + top, w, h };
  const ruler = new TextRuler(context);
  const unwrapped: TextBody = { ...body, wrap: "none", numCol: 1, autoFit: undefined };
  const lines = placeBody(unwrapped, box, ruler, painting).map((line) => ({
    ...line,
    bullet: undefined,
    spreadBox: room,
    pieces: line.pieces.map((piece) => {
      const bare = { highlight: undefined, underline: false, strikethrough: false };
      return { ...piece, style: { ...piece.style, ...bare } };
    }),
  }));
  const { report, ...linePainting } = linePaintingOf(context, box, painting);
  const alignment = body.paragraphs[0]?.alignment;
  const growsWithShape = body.textWarp?.growsWithShape;
  const letters = bendText(warp, lines, room, alignment, ruler, unbent, growsWithShape);
  const told: { readonly part: PaintedPart; readonly box: Rect }[] = [];
  const collect: LinePainting["report"] = (part, own) => told.push({ part, box: own });
  paintLines(lines, { ...linePainting, letters, report: collect });
  if (!report || told.length === 0) return;
  // Bent letters are spread over the room. Each text has the part of it that it takes of all.
  const all = told.map((one) => one.box).reduce(rectAround);
  const [wider, higher] = [room.w / (all.w || 1), room.h / (all.h || 1)];
  for (const { part, box: own } of told) {
    const w = own.w * wider;
    const letterSpacingPx = (part.letterSpacingPx ?? 0) + (w - own.w) / part.text.length;
    const [x, y] = [room.x + (own.x - all.x) * wider, room.y + (own.y - all.y) * higher];
    report({ ...part, letterSpacingPx }, { x, y, w, h: own.h * higher });
  }
}

function linePaintingOf(
  context: Context2d,
  box: Rect,
  painting: TextBodyPainting,
): Omit<LinePainting, "letters"> {
  const { scale, paint, pictureOf, onTextRun, rotation = 0 } = painting;
  const report: LinePainting["report"] = (part, { x, y, w, h }) => {
    const { text, style, endsLine, paragraphIndex, letterSpacingPx, wordSpacingPx, isRtl } = part;
    onTextRun?.({
      ...(part.isLabel && { isLabel: true }),
      text,
      endsLine,
      paragraphIndex,
      letterSpacingPx,
      wordSpacingPx,
      isRtl,
      inShapeX: x - box.x,
      inShapeY: y - box.y,
      w,
      h,
      fontSize: style.drawSizePx,
      font: style.font,
      ...shapeBox(box),
      rotation,
      hyperlink: style.hyperlink,
    });
  };
  const pictures = new LetterPictures(pictureOf);
  return { context, scale, dpr: paint.dpr, pictures, report };
}

function shapeBox({ x, y, w, h }: Rect) {
  return { shapeX: x, shapeY: y, shapeW: w, shapeH: h };
}
