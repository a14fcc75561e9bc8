// Text as outlines, for text that is to be bent, stroked or thrown as a shadow. There is
// no way to the outlines of a font, so the text is drawn large, and the edge around the
// pixels that are at least half covered is followed.

import { createSurface, releaseSurface, type Surface } from "@orvane/core/canvas/surfaces";
import { saveContextWithLang } from "@orvane/core/fonts/probe-context";
import { inFullCells } from "@orvane/core/text/full-cells";
import { routeCanvasFont } from "./font-routes.ts";
import type { GlyphContour, GlyphContourRequest, InkBounds } from "./shaping-records.ts";

const LONGEST_SIDE = 2046;
const FINEST_SCALE = 32;
const MOST_WORK = 2 ** 20;
/** The ink of a text may reach beyond what was measured. */
const ATTEMPTS = 4;

type Point = GlyphContour[number];

/** Undefined when there is nothing to see, or too much to follow. */
export function traceGlyphContours(
  request: GlyphContourRequest,
): readonly GlyphContour[] | undefined {
  let { ink } = request;
  for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
    const width = ink.xMaxPt - ink.xMinPt;
    const height = ink.ascentPt + ink.descentPt;
    if (!(width > 0 && height > 0 && request.maximumScale > 0)) return undefined;
    const scale = Math.min(
      FINEST_SCALE * request.maximumScale,
      LONGEST_SIDE / Math.max(width, height),
    );
    // One pixel of margin on every side.
    const surface = createSurface(Math.ceil(width * scale) + 2, Math.ceil(height * scale) + 2, {
      willReadFrequently: true,
    });
    if (!surface) return undefined;
    try {
      const origin = { x: ink.xMinPt - 1 / scale, y: -ink.ascentPt - 1 / scale };
      drawSpans(surface, request, origin, scale);
      const mask = readMask(surface);
      const grown = growWhereTouched(ink, mask);
      if (!grown) return followEdges(mask, origin, scale, Math.min(request.maximumWork, MOST_WORK));
      ink = grown;
    } finally {
      releaseSurface(surface);
    }
  }
  return undefined;
}

function drawSpans(
  { context }: Surface,
  { spans, fontSizePt }: GlyphContourRequest,
  origin: Point,
  scale: number,
): void {
  context.scale(scale, scale);
  context.translate(-origin.x, -origin.y);
  context.textRendering = "geometricPrecision";
  let penPt = 0;
  for (const { text, advancePt, font, fontRoute } of spans) {
    saveContextWithLang(context, fontRoute.lang);
    context.font = routeCanvasFont(fontRoute, fontSizePt, font.weight, font.style);
    context.fillText(inFullCells(text), penPt, 0);
    context.restore();
    penPt += advancePt;
  }
}

interface Mask {
  readonly width: number;
  readonly height: number;
  /** Nothing outside the canvas is covered. */
  readonly covers: (column: number, row: number) => boolean;
}

function readMask({ canvas, context }: Surface): Mask {
  const { width, height } = canvas;
  const { data } = context.getImageData(0, 0, width, height);
  return {
    width,
    height,
    covers: (column, row) =>
      column >= 0 &&
      row >= 0 &&
      column < width &&
      row < height &&
      data[(row * width + column) * 4 + 3]! >= 128,
  };
}

/** Undefined when no ink touches the edge of the canvas. */
function growWhereTouched(ink: InkBounds, { width, height, covers }: Mask): InkBounds | undefined {
  const column = (at: number) => Array.from({ length: height }).some((_, row) => covers(at, row));
  const row = (at: number) => Array.from({ length: width }).some((_, index) => covers(index, at));
  const [left, right, top, bottom] = [column(0), column(width - 1), row(0), row(height - 1)];
  if (!left && !right && !top && !bottom) return undefined;
  const across = (ink.xMaxPt - ink.xMinPt) / 2;
  const along = (ink.ascentPt + ink.descentPt) / 2;
  return {
    xMinPt: ink.xMinPt - (left ? across : 0),
    xMaxPt: ink.xMaxPt + (right ? across : 0),
    ascentPt: ink.ascentPt + (top ? along : 0),
    descentPt: ink.descentPt + (bottom ? along : 0),
  };
}

/** Clockwise: right, down, left, up. */
const steps = [
  [1, 0],
  [0, 1],
  [-1, 0],
  [0, -1],
] as const;

/** Edges lie between pixels and keep the covered one at their right hand. */
function followEdges(
  mask: Mask,
  origin: Point,
  scale: number,
  mostEdges: number,
): readonly GlyphContour[] | undefined {
  const { width, covers } = mask;
  // For each corner of a pixel, the directions in which edges leave it, as bits.
  const leaving = new Map<number, number>();
  let edges = 0;
  const addEdge = (column: number, row: number, direction: number) => {
    const corner = row * (width + 1) + column;
    leaving.set(corner, (leaving.get(corner) ?? 0) | (1 << direction));
    edges += 1;
  };
  for (let row = 0; row < mask.height; row++) {
    for (let column = 0; column < width; column++) {
      if (!covers(column, row)) continue;
      if (!covers(column, row - 1)) addEdge(column, row, 0);
      if (!covers(column + 1, row)) addEdge(column + 1, row, 1);
      if (!covers(column, row + 1)) addEdge(column + 1, row + 1, 2);
      if (!covers(column - 1, row)) addEdge(column, row + 1, 3);
    }
    if (edges > mostEdges) return undefined;
  }

  const toPoint = (corner: number): Point => ({
    x: origin.x + (corner % (width + 1)) / scale,
    y: origin.y + Math.floor(corner / (width + 1)) / scale,
  });
  const contours: GlyphContour[] = [];
  for (const start of leaving.keys()) {
    while (leaving.get(start)) {
      const corners = followLoop(leaving, start, width + 1).map(toPoint);
      contours.push(simplify(corners, Math.SQRT2 / scale));
    }
  }
  return contours.length > 0 ? contours : undefined;
}

/** The corners where the loop turns, the first of them again at the end. */
function followLoop(leaving: Map<number, number>, start: number, rowLength: number): number[] {
  const corners: number[] = [];
  let corner = start;
  let arriving = -1;
  let first = -1;
  do {
    const open = leaving.get(corner)!;
    // Right turns first: pixels that meet only at a corner stay apart.
    const turns = [1, 0, 3].map((turn) => (arriving + turn) % 4);
    const direction =
      arriving < 0 ? Math.log2(open & -open) : turns.find((at) => open & (1 << at))!;
    leaving.set(corner, open & ~(1 << direction));
    if (direction !== arriving && arriving >= 0) corners.push(corner);
    if (first < 0) first = direction;
    const [across, down] = steps[direction]!;
    corner += down * rowLength + across;
    arriving = direction;
  } while (corner !== start);
  if (arriving !== first) corners.unshift(start);
  return [...corners, corners[0]!];
}

/** Leaves out the points that lie within the tolerance of the line between others. */
function simplify(points: readonly Point[], tolerance: number): GlyphContour {
  const keeps = new Uint8Array(points.length);
  keeps[0] = 1;
  keeps[points.length - 1] = 1;
  const open: [number, number][] = [[0, points.length - 1]];
  for (let range = open.pop(); range; range = open.pop()) {
    const [first, last] = range;
    let farthest = tolerance;
    let split = 0;
    for (let at = first + 1; at < last; at++) {
      const distance = distanceToSegment(points[at]!, points[first]!, points[last]!);
      if (distance <= farthest) continue;
      farthest = distance;
      split = at;
    }
    if (split === 0) continue;
    keeps[split] = 1;
    open.push([first, split], [split, last]);
  }
  const kept = points.filter((_, index) => keeps[index]);
  // Specks of a few pixels keep their shape.
  return kept.length > 3 ? kept : points;
}

function distanceToSegment({ x, y }: Point, from: Point, to: Point): number {
  const across = to.x - from.x;
  const down = to.y - from.y;
  const square = across * across + down * down;
  const along = square > 0 ? ((x - from.x) * across + (y - from.y) * down) / square : 0;
  const at = Math.min(1, Math.max(0, along));
  return Math.hypot(x - from.x - at * across, y - from.y - at * down);
}
