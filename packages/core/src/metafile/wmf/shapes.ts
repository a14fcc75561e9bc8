// The records of a Windows metafile that draw lines, polygons and bitmaps. Shapes are
// drawn only while the pen replaces what is below it; other mixes draw nothing.

import type { Point } from "../../canvas/affine.ts";
import { paintDeviceBitmap } from "../bitmap-painter.ts";
import { decodePackedBitmap } from "../device-bitmap.ts";
import { emfBoxArc } from "../emf/arcs.ts";
import { copyPen, type WmfDeviceContext, type WmfRecordHandler } from "./device-context.ts";
import { horizontalScale, mapWmfPoint } from "./mapping.ts";
import { type WmfCursor, WmfRecordType } from "./records.ts";

export const shapeRecords: Readonly<Record<number, WmfRecordHandler>> = {
  [WmfRecordType.MOVETO]: (state, parameters) => {
    const to = readPosition(state, parameters);
    if (to) moveTo(state, to);
  },
  [WmfRecordType.LINETO]: lineTo,
  [WmfRecordType.POLYLINE]: (state, parameters) => {
    const points = readPoints(state, parameters, parameters.i16());
    // The line stays open, and a single point draws nothing. The stroke is checked before a path
    // is begun.
    if (state.rop2 !== copyPen || points.length < 2 || !state.curPen?.stroke) return;
    state.ctx.beginPath();
    addFigure(state, points);
    strokeShape(state);
  },
  [WmfRecordType.POLYGON]: (state, parameters) => {
    drawPolygons(state, [readPoints(state, parameters, parameters.i16())]);
  },
  [WmfRecordType.POLYPOLYGON]: (state, parameters) => {
    if (state.rop2 !== copyPen) return;
    const figureCount = parameters.u16();
    // Makes sure that the counts are really there before a list of that length is made.
    if (parameters.remaining < figureCount * 2) return;
    const counts = Array.from({ length: figureCount }, () => parameters.u16());
    drawPolygons(
      state,
      counts.map((count) => readPoints(state, parameters, count)),
    );
  },
  [WmfRecordType.RECTANGLE]: (state, parameters) => {
    const [left, top, right, bottom] = readBox(parameters);
    const corners = [
      [left, top],
      [right, top],
      [right, bottom],
      [left, bottom],
    ] as const;
    // The corners are mapped one by one and go the way of any polygon, so fill, outline and the
    // check of the mix are shared.
    drawPolygons(state, [corners.map(([x, y]) => mapWmfPoint(state, x, y))]);
  },
  [WmfRecordType.ROUNDRECT]: drawRoundRectangle,
  [WmfRecordType.ELLIPSE]: (state, parameters) => {
    const box = readBox(parameters);
    // Both rays pass through the middle of the right side, so the arc ends where it starts. For a
    // box from 0, 0 to 8, 4 that point is 8, 2.
    const side = { x: box[2], y: (box[1] + box[3]) / 2 };
    drawRound(state, box, side, side, "area");
  },
  [WmfRecordType.ARC]: (state, parameters) => drawArc(state, parameters, "line"),
  [WmfRecordType.PIE]: (state, parameters) => drawArc(state, parameters, "pie"),
  [WmfRecordType.CHORD]: (state, parameters) => drawArc(state, parameters, "area"),
  [WmfRecordType.STRETCHDIBITS]: (state, parameters) => {
    const operation = parameters.u32();
    // Ten bytes are five words between the operation and the place of the bitmap. The other bitmap
    // records have fewer or more words to pass, but `drawBitmap` needs the cursor at the height in
    // all of them.
    parameters.skip(10);
    drawBitmap(state, parameters, operation);
  },
  [WmfRecordType.DIBSTRETCHBLT]: (state, parameters) => {
    const operation = parameters.u32();
    parameters.skip(8);
    drawBitmap(state, parameters, operation);
  },
  [WmfRecordType.DIBBITBLT]: (state, parameters) => {
    const operation = parameters.u32();
    parameters.skip(4);
    drawBitmap(state, parameters, operation);
  },
  [WmfRecordType.SETDIBTODEV]: (state, parameters) => {
    parameters.skip(10);
    // This record has no operation, so `drawBitmap` passes undefined on to the painter.
    drawBitmap(state, parameters);
  },
};

function readPosition(state: WmfDeviceContext, parameters: WmfCursor): Point | undefined {
  // A position is exactly two words. With any other size the current position counts as unknown,
  // and LINETO draws nothing until a valid record sets it again.
  if (parameters.size !== 4) {
    state.extTextSafe = false;
    state.currentPositionKnown = false;
    return undefined;
  }
  // y is stored before x, so it has to be read first.
  const y = parameters.i16();
  return { x: parameters.i16(), y };
}

function moveTo(state: WmfDeviceContext, { x, y }: Point): void {
  state.currentX = x;
  state.currentY = y;
  state.currentPositionKnown = true;
}

function lineTo(state: WmfDeviceContext, parameters: WmfCursor): void {
  const to = readPosition(state, parameters);
  if (!to) return;
  // The flag is copied before `moveTo` sets it to true. Read later, it would let a line start from
  // an unknown position.
  const { ctx, curPen: pen, currentPositionKnown } = state;
  const start = mapWmfPoint(state, state.currentX, state.currentY);
  // Moves on even if the line is not drawn, so that the next one starts at the right place.
  moveTo(state, to);
  const isMapped = state.haveExt && state.extTextMappingSafe && state.width > 0 && state.height > 0;
  if (!currentPositionKnown || !isMapped || !state.lineStateSafe) return;
  if (state.rop2 !== copyPen || !pen?.lineEligible || !pen.stroke) return;
  const end = mapWmfPoint(state, to.x, to.y);
  ctx.beginPath();
  ctx.moveTo(start.x, start.y);
  ctx.lineTo(end.x, end.y);
  ctx.strokeStyle = pen.stroke;
  // Width 0 means one pixel. Other widths follow the horizontal scale, whose sign is dropped
  // because a mirrored picture makes it negative. They may fall below a pixel here, unlike in
  // `strokeShape`: width 2 at a scale of 0.25 gives 0.5.
  ctx.lineWidth = pen.lineWidth === 0 ? 1 : Math.abs(pen.lineWidth * horizontalScale(state));
  ctx.stroke();
  state.drew = true;
}

/** As many as the record holds, in device pixels. */
function readPoints(state: WmfDeviceContext, parameters: WmfCursor, count: number): Point[] {
  const points: Point[] = [];
  // A negative count gives an empty list, and a point cut off by the end of the record is left
  // out.
  while (points.length < count && parameters.remaining >= 4) {
    // In lists of points x comes first, the reverse of single positions.
    const x = parameters.i16();
    points.push(mapWmfPoint(state, x, parameters.i16()));
  }
  return points;
}

/** All of them are one shape: where they overlap, the fill rule decides. */
function drawPolygons(state: WmfDeviceContext, polygons: readonly (readonly Point[])[]): void {
  const figures = polygons.filter((points) => points.length >= 2);
  if (state.rop2 !== copyPen || figures.length === 0) return;
  const { ctx } = state;
  // One path for all figures is what lets the fill rule see their overlaps. A path for each would
  // fill the holes.
  ctx.beginPath();
  for (const points of figures) {
    addFigure(state, points);
    ctx.closePath();
  }
  paintArea(state);
}

/** In logical units: left, top, right and bottom, which records hold the other way round. */
function readBox(parameters: WmfCursor): readonly [number, number, number, number] {
  // The words 4, 6, 0, 2 are read as bottom 4, right 6, top 0, left 2 and returned as 2, 0, 6, 4.
  const [bottom, right, top] = [parameters.i16(), parameters.i16(), parameters.i16()];
  return [parameters.i16(), top, right, bottom];
}

function drawRoundRectangle(state: WmfDeviceContext, parameters: WmfCursor): void {
  const [height, width] = [parameters.i16(), parameters.i16()];
  const [left, top, right, bottom] = readBox(parameters);
  if (state.rop2 !== copyPen) return;
  const from = mapWmfPoint(state, left, top);
  const to = mapWmfPoint(state, right, bottom);
  // The record gives the full size of the corner ellipse, so half of it is the radius. It is
  // mapped as a point and measured from the mapped corner of the box: a width of 8 becomes 4
  // units, scaled like the box. The absolute value covers mirrored axes.
  const corner = mapWmfPoint(state, left + width / 2, top + height / 2);
  const radius = { x: Math.abs(corner.x - from.x), y: Math.abs(corner.y - from.y) };
  state.ctx.beginPath();
  state.ctx.roundRect(from.x, from.y, to.x - from.x, to.y - from.y, radius);
  paintArea(state);
}

/**
 * "line" is only stroked, "pie" is closed through the centre, and "area" is closed by a straight
 * line between the ends.
 */
type RoundForm = "line" | "pie" | "area";

function drawArc(state: WmfDeviceContext, parameters: WmfCursor, form: RoundForm): void {
  const readPoint = () => {
    const y = parameters.i16();
    return { x: parameters.i16(), y };
  };
  // The end of the arc is stored before its start, and both before the box.
  const [to, from] = [readPoint(), readPoint()];
  drawRound(state, readBox(parameters), from, to, form);
}

/** A part of the ellipse in a box, between two rays from its centre. */
function drawRound(
  state: WmfDeviceContext,
  [left, top, right, bottom]: readonly [number, number, number, number],
  from: Point,
  to: Point,
  form: RoundForm,
): void {
  const mapped = ({ x, y }: Point) => mapWmfPoint(state, x, y);
  const [start, end] = [mapWmfPoint(state, left, top), mapWmfPoint(state, right, bottom)];
  const counterclockwise = 1;
  const box = [start.x, start.y, end.x, end.y] as const;
  const arc = emfBoxArc(box, mapped(from), mapped(to), counterclockwise);
  if (!arc || state.rop2 !== copyPen) return;
  const { ctx } = state;
  ctx.beginPath();
  // Starting at the centre makes `ellipse` draw a line from there to the start of the arc, and
  // `closePath` adds the way back.
  if (form === "pie") ctx.moveTo(arc.cx, arc.cy);
  ctx.ellipse(arc.cx, arc.cy, arc.rx, arc.ry, 0, arc.start, arc.start + arc.sweep, true);
  // An open arc is neither closed nor filled.
  if (form === "line") {
    strokeShape(state);
    return;
  }
  ctx.closePath();
  paintArea(state);
}

function paintArea(state: WmfDeviceContext): void {
  const { ctx, curBrush, curPen, fillRule } = state;
  // The fill goes first so that the outline lies on top of it. The mix is not checked here;
  // callers have to do that before they build the path.
  if (curBrush?.fill) {
    ctx.fillStyle = curBrush.fill;
    ctx.fill(fillRule);
    state.drew = true;
  }
  if (curPen?.stroke) strokeShape(state);
}

function addFigure({ ctx }: WmfDeviceContext, points: readonly Point[]): void {
  // Begins and closes no path, which is left to the caller. The `moveTo` for the first point keeps
  // a figure from being joined to the one before.
  points.forEach(({ x, y }, index) => {
    if (index === 0) ctx.moveTo(x, y);
    else ctx.lineTo(x, y);
  });
}

function strokeShape(state: WmfDeviceContext): void {
  const { ctx, curPen } = state;
  if (!curPen?.stroke) return;
  ctx.strokeStyle = curPen.stroke;
  // At least one pixel, so thin pens stay visible in a picture that is scaled down: width 2 at a
  // scale of 0.25 is drawn as 1, not 0.5.
  ctx.lineWidth = Math.max(1, curPen.width * Math.abs(horizontalScale(state)));
  ctx.stroke();
  state.drew = true;
}

/** The whole bitmap, whatever part of it the record asks for. Its place comes first. */
function drawBitmap(state: WmfDeviceContext, parameters: WmfCursor, operation?: number): void {
  const height = parameters.i16();
  const width = parameters.i16();
  const y = parameters.i16();
  const x = parameters.i16();
  // The bitmap is everything after the four words of the place, so it can only be taken once they
  // are read.
  const packed = parameters.rest();
  const range = { at: 0, size: packed.byteLength };
  // The budget belongs to the state, so all bitmaps of a picture draw on the same one.
  const bitmap = decodePackedBitmap(packed, range, state.pixelBudget);
  if (!bitmap) return;
  const from = mapWmfPoint(state, x, y);
  // The far corner is mapped as a point of its own. With a negative width or height it lies on the
  // other side of `from`.
  const to = mapWmfPoint(state, x + width, y + height);
  // Counts as drawn only if the painter says that it painted.
  if (paintDeviceBitmap(state.ctx, bitmap, from, to, operation)) state.drew = true;
}
