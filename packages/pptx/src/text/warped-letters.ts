// Draws letters under a bend of the plane. They are cut into upright slices, thin enough
// for a plain transform to bend each of them right. Where text runs along a path, its
// characters stay whole instead.

import {
  type Affine,
  determinant,
  identity,
  type Point,
  transformPoint,
} from "@orvane/core/canvas/affine";
import { type Context2d, currentTransform } from "@orvane/core/canvas/context-2d";
import type { Rect } from "@orvane/core/drawingml/drawing-records";
import { graphemeClusterOffsets } from "@orvane/core/text/sea-break";
import { joinsToNext } from "@orvane/core/text/unicode/character-properties";
import { type DrawMode, type LetterDrawing, plainLetters } from "./draw-text.ts";
import type { PlacedText } from "./line-placement.ts";

/** Where the text's plane goes around `x`, from the text's coordinates to the canvas's. */
export type Bend = (x: number) => Affine;

export interface BentText {
  readonly bend: Bend;
  /** Of the ink, in the text's coordinates. */
  readonly top: number;
  readonly bottom: number;
  /** Characters are turned, but not bent themselves. */
  readonly keepsCharacters: boolean;
}

const fewestSlices = 8;
/** Device pixels. Thinner slices would not be seen. */
const thinnestSlice = 1;
const largestError = 0.2;

/** `box` holds the bent text. */
export function warpedLetters(
  box: Rect,
  bentTextOf: (piece: PlacedText) => BentText | undefined,
): LetterDrawing {
  const margin = Math.max(box.w, box.h) / 4;
  const room = {
    x: box.x - margin,
    y: box.y - margin,
    w: box.w + 2 * margin,
    h: box.h + 2 * margin,
  };
  return {
    mask: { roomOf: () => room, always: true },
    ink: box,
    draw(context, piece, mode, isMask = false) {
      const bent = bentTextOf(piece);
      if (!bent) return;
      context.font = piece.style.font;
      for (const part of charactersOf(context, piece)) {
        if (bent.keepsCharacters) drawWhole(context, part, mode, bent.bend);
        else drawBySlice(context, part, mode, bent, isMask);
      }
    },
  };
}

function enter(context: Context2d, { a, b, c, d, e, f }: Affine): void {
  context.transform(a, b, c, d, e, f);
}

function drawBySlice(
  context: Context2d,
  piece: PlacedText,
  mode: DrawMode,
  bent: BentText,
  isMask: boolean,
): void {
  const ink = context.measureText(piece.text);
  const margin = mode === "stroke" ? context.lineWidth : 1;
  const from = piece.x - ink.actualBoundingBoxLeft - margin;
  const width = ink.actualBoundingBoxLeft + ink.actualBoundingBoxRight + 2 * margin;
  const devicePixels = Math.sqrt(Math.abs(determinant(currentTransform(context) ?? identity)));
  const count = countSlices(bent, from, width, devicePixels);
  for (let index = 0; index < count; index++) {
    const start = from + (index * width) / count;
    const end = from + ((index + 1) * width) / count;
    context.save();
    // Two slices share the pixels between them, and together they fill them.
    if (isMask) context.globalCompositeOperation = "lighter";
    clipToSlice(context, bent, start, end);
    enter(context, bent.bend((start + end) / 2));
    plainLetters.draw(context, piece, mode);
    context.restore();
  }
}

/** What lies between two bent uprights, so that slices leave nothing out. */
function clipToSlice(
  context: Context2d,
  { bend, top, bottom }: BentText,
  start: number,
  end: number,
): void {
  const margin = (bottom - top) / 4;
  const [left, right] = [bend(start), bend(end)];
  context.beginPath();
  for (const { x, y } of [
    transformPoint(left, { x: start, y: top - margin }),
    transformPoint(right, { x: end, y: top - margin }),
    transformPoint(right, { x: end, y: bottom + margin }),
    transformPoint(left, { x: start, y: bottom + margin }),
  ]) {
    context.lineTo(x, y);
  }
  context.clip();
}

/** The fewest in which every point is near enough to its place. */
function countSlices(bent: BentText, from: number, width: number, devicePixels: number): number {
  const { a, b } = bent.bend(from + width / 2);
  const most = Math.ceil((width * Math.hypot(a, b) * devicePixels) / thinnestSlice);
  let count = Math.min(fewestSlices, most);
  while (count < most && worstError(bent, from, width, count) * devicePixels > largestError) {
    count = Math.min(2 * count, most);
  }
  return count;
}

function worstError(
  { bend, top, bottom }: BentText,
  from: number,
  width: number,
  count: number,
): number {
  let worst = 0;
  for (let index = 0; index < count; index++) {
    const x = from + (index * width) / count;
    const [exact, drawn] = [bend(x), bend(x + width / count / 2)];
    for (const y of [top, bottom]) {
      const point = { x, y };
      worst = Math.max(worst, distance(transformPoint(exact, point), transformPoint(drawn, point)));
    }
  }
  return worst;
}

function distance(from: Point, to: Point): number {
  return Math.hypot(to.x - from.x, to.y - from.y);
}

function drawWhole(context: Context2d, piece: PlacedText, mode: DrawMode, bend: Bend): void {
  context.save();
  enter(context, bend(piece.x + piece.width / 2));
  plainLetters.draw(context, piece, mode);
  context.restore();
}

/** Small pieces are drawn faster; only letters that join must stay together. */
function charactersOf(context: Context2d, piece: PlacedText): PlacedText[] {
  const { text, x } = piece;
  if (Array.from(text).some((character) => joinsToNext(character.codePointAt(0)!))) return [piece];
  const offsets = graphemeClusterOffsets(text);
  const stretch = piece.width / (context.measureText(text).width || 1);
  const widthOf = (part: string) => stretch * context.measureText(part).width;
  return [0, ...offsets].map((start, index) => {
    const cluster = text.slice(start, offsets[index]);
    return {
      ...piece,
      text: cluster,
      x: x + widthOf(text.slice(0, start)),
      width: widthOf(cluster),
    };
  });
}
