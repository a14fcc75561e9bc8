// Text that is bent into a shape. It is laid out as ever, only without wrapping; what was
// laid out is the plane that the shape then bends.

import type { Affine, Point } from "@orvane/core/canvas/affine";
import type { Rect } from "@orvane/core/drawingml/drawing-records";
import { alignLineStart, type TextAlignment } from "@orvane/core/text/body/body-geometry";
import type { LetterDrawing } from "./draw-text.ts";
import type { PlacedLine, PlacedText } from "./line-placement.ts";
import type { TextRuler } from "./text-ruler.ts";
import type { TextWarp, WarpBand, WarpEdge, WarpPath } from "./warp-presets.ts";
import { type Bend, type BentText, warpedLetters } from "./warped-letters.ts";

/** Draws the texts of `lines` as they look when they are bent into the box. */
export function bendText(
  warp: TextWarp,
  lines: readonly PlacedLine[],
  box: Rect,
  alignment: TextAlignment | undefined,
  ruler: TextRuler,
): LetterDrawing {
  const bentTexts = new Map<PlacedText, BentText>();
  const texts = lines.map(({ pieces }) => pieces.filter((piece) => piece.kind === "text"));
  const bend = (own: readonly PlacedText[], ink: Rect, how: Bend) => {
    const keepsCharacters = warp.kind === "paths";
    const bent = { bend: how, top: ink.y, bottom: ink.y + ink.h, keepsCharacters };
    for (const text of own) bentTexts.set(text, bent);
  };
  if (warp.kind === "bands") {
    for (const [band, group] of shareOut(texts, warp.bands)) {
      const ink = inkOf(group.flat(), ruler);
      if (ink) bend(group.flat(), ink, bendIntoBand(band, ink, box));
    }
  } else {
    for (const [path, group] of shareOut(texts, warp.paths)) {
      const all = inkOf(group.flat(), ruler);
      for (const own of group) {
        const ink = inkOf(own, ruler);
        if (all && ink) bend(own, ink, bendAlongPath(path, ink, all, box, alignment));
      }
    }
  }
  return warpedLetters(box, (piece) => bentTexts.get(piece));
}

/** A line for each of the shapes, and all that are left for the last one. */
function shareOut<Shape, Line>(
  lines: readonly Line[],
  shapes: readonly Shape[],
): [Shape, readonly Line[]][] {
  return shapes.map((shape, index) => [
    shape,
    lines.slice(index, index < shapes.length - 1 ? index + 1 : undefined),
  ]);
}

/** From the first letter to the last, and from the highest ink to the lowest. */
function inkOf(texts: readonly PlacedText[], ruler: TextRuler): Rect | undefined {
  let [left, top, right, bottom] = [Infinity, Infinity, -Infinity, -Infinity];
  for (const { text, style, x, width, baseline } of texts) {
    const ink = ruler.measure(text, style.font);
    left = Math.min(left, x);
    right = Math.max(right, x + width);
    top = Math.min(top, baseline - ink.actualBoundingBoxAscent);
    bottom = Math.max(bottom, baseline + ink.actualBoundingBoxDescent);
  }
  const [w, h] = [right - left, bottom - top];
  return w > 0 && h > 0 ? { x: left, y: top, w, h } : undefined;
}

function pointIn(box: Rect, { x, y }: Point): Point {
  return { x: box.x + x * box.w, y: box.y + y * box.h };
}

/** Where `origin` goes to `target`, and the axes in the directions given. */
function frameAt(origin: Point, target: Point, right: Point, down: Point): Affine {
  return {
    a: right.x,
    b: right.y,
    c: down.x,
    d: down.y,
    e: target.x - right.x * origin.x - down.x * origin.y,
    f: target.y - right.y * origin.x - down.y * origin.y,
  };
}

/** Of the text's width; directions are read off over twice as much. */
const smallStep = 1e-3;
/** The canvas moves text that is quite level to whole pixels, which would tear slices apart. */
const leastSlant = 2e-3;

function bendIntoBand({ top, bottom }: WarpBand, ink: Rect, box: Rect): Bend {
  const middleAt = (along: number): Point => {
    const [upper, lower] = [pointIn(box, top(along)), pointIn(box, bottom(along))];
    return { x: (upper.x + lower.x) / 2, y: (upper.y + lower.y) / 2 };
  };
  return (x) => {
    const along = (x - ink.x) / ink.w;
    const [upper, lower] = [pointIn(box, top(along)), pointIn(box, bottom(along))];
    const [before, after] = [middleAt(along - smallStep), middleAt(along + smallStep)];
    const length = 2 * smallStep * ink.w;
    const slant = (after.y - before.y) / length;
    return frameAt(
      { x, y: ink.y + ink.h / 2 },
      middleAt(along),
      { x: (after.x - before.x) / length, y: Math.abs(slant) < leastSlant ? leastSlant : slant },
      { x: (lower.x - upper.x) / ink.h, y: (lower.y - upper.y) / ink.h },
    );
  };
}

/** The lines of a text run beside each other: the first, or the last, upon the path itself. */
function bendAlongPath(
  { edge, standsOnPath }: WarpPath,
  ink: Rect,
  all: Rect,
  box: Rect,
  alignment: TextAlignment | undefined,
): Bend {
  const y = standsOnPath ? ink.y + ink.h : ink.y;
  const distance = y - (standsOnPath ? all.y + all.h : all.y);
  const { pointAt, length } = measurePath(edge, box, distance);
  const scale = Math.min(1, length / ink.w);
  const start = alignLineStart(alignment, 0, length, scale * ink.w);
  return (x) => {
    const at = start + scale * (x - ink.x);
    const [before, after] = [pointAt(at - 0.5), pointAt(at + 0.5)];
    const angle = Math.atan2(after.y - before.y, after.x - before.x);
    const [cos, sin] = [scale * Math.cos(angle), scale * Math.sin(angle)];
    return frameAt({ x, y }, pointAt(at), { x: cos, y: sin }, { x: -sin, y: cos });
  };
}

const pathSteps = 256;

interface MeasuredPath {
  readonly length: number;
  /** By the distance from the path's start; beyond its ends it goes on straight. */
  readonly pointAt: (at: number) => Point;
}

/** The line that runs below the path at a distance, as text has it below. */
function measurePath(edge: WarpEdge, box: Rect, distance: number): MeasuredPath {
  const points = Array.from({ length: pathSteps + 1 }, (_, index) => {
    const along = index / pathSteps;
    const [before, point, after] = [along - smallStep, along, along + smallStep].map((at) =>
      pointIn(box, edge(at)),
    );
    const [dx, dy] = [after!.x - before!.x, after!.y - before!.y];
    const share = distance / (Math.hypot(dx, dy) || 1);
    return { x: point!.x - dy * share, y: point!.y + dx * share };
  });
  const lengths = [0];
  for (let index = 1; index <= pathSteps; index++) {
    const [from, to] = [points[index - 1]!, points[index]!];
    lengths.push(lengths[index - 1]! + Math.hypot(to.x - from.x, to.y - from.y));
  }
  const pointAt = (at: number): Point => {
    const next = lengths.findIndex((length) => length > at);
    const index = Math.max(1, next < 0 ? pathSteps : next);
    const [from, to] = [points[index - 1]!, points[index]!];
    const [start, end] = [lengths[index - 1]!, lengths[index]!];
    const share = end > start ? (at - start) / (end - start) : 0;
    return { x: from.x + share * (to.x - from.x), y: from.y + share * (to.y - from.y) };
  };
  return { length: lengths[pathSteps]!, pointAt };
}
