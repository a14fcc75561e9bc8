// The records of an enhanced metafile that carry bitmaps: pictures, which are drawn
// whole whatever part of them is asked for, and patterns, which become one colour.

import { isOoxmlDecodedImageLimitError } from "../../errors/coded-errors.ts";
import { paintDeviceBitmap } from "../bitmap-painter.ts";
import { type DeviceBitmap, decodeDeviceBitmap } from "../device-bitmap.ts";
import { mapEmfPoint } from "./mapping.ts";
import { brushFill } from "./objects.ts";
import type { EmfPlaybackState, EmfRecordHandlers } from "./playback-state.ts";
import { addLine, addMove } from "./poly-records.ts";
import type { EmfRecordCursor } from "./record-cursor.ts";

interface LogicalBox {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

/** Where a record keeps its bitmap, from the record's start. */
interface BitmapPlace {
  /**
   * Offsets and sizes are kept as they were read. Zero sizes are left to the callers to judge, and
   * readEmfDib checks the offsets.
   */
  readonly infoAt: number;
  readonly infoSize: number;
  readonly bitsAt: number;
  readonly bitsSize: number;
}

/**
 * Records 76 and 77 agree in all the fields that bitBlt reads; what 77 has beyond them is not
 * needed, as pictures are drawn whole.
 */
export const bitmapRecords: EmfRecordHandlers = {
  76: bitBlt,
  77: bitBlt,
  80: placeBitmap,
  81: stretchBitmap,
  93: createMonoBrush,
  94: createPatternBrush,
};

function readPlace(cursor: EmfRecordCursor): BitmapPlace {
  const [infoAt, infoSize] = [cursor.u32(), cursor.u32()];
  return { infoAt, infoSize, bitsAt: cursor.u32(), bitsSize: cursor.u32() };
}

/** The cursor stands behind the record's fixed fields. */
function readEmfDib(
  state: EmfPlaybackState,
  { view, pos, recordStart }: EmfRecordCursor,
  { infoAt, infoSize, bitsAt, bitsSize }: BitmapPlace,
): DeviceBitmap | undefined {
  // An offset before the cursor would point into the fields that were just read. Callers therefore
  // have to read or skip all of them first, or the check is too lax.
  if (Math.min(infoAt, bitsAt) < pos - recordStart) return undefined;
  return decodeDeviceBitmap(
    view,
    { at: recordStart + infoAt, size: infoSize },
    { at: recordStart + bitsAt, size: bitsSize },
    state.pixelBudget,
  );
}

function drawDib(
  state: EmfPlaybackState,
  cursor: EmfRecordCursor,
  place: BitmapPlace,
  { x, y, width, height }: LogicalBox,
  operation?: number,
): void {
  // A record without a bitmap is passed over silently, while one whose bitmap cannot be read is
  // reported.
  if (place.infoSize === 0 || place.bitsSize === 0) return;
  const bitmap = readEmfDib(state, cursor, place);
  if (!bitmap) {
    state.unsupported.add("EMF bitmap (DIB encoding)");
    return;
  }
  // Both corners are mapped, not the size: with a negative width or a mirroring mapping the second
  // lies left of or above the first, and the painter can tell from that.
  const from = mapEmfPoint(state, x, y);
  const to = mapEmfPoint(state, x + width, y + height);
  // The mark is set only if the painter says that it painted something.
  if (paintDeviceBitmap(state.ctx, bitmap, from, to, operation)) state.drew = true;
}

function bitBlt(state: EmfPlaybackState, cursor: EmfRecordCursor): void {
  cursor.skip(16);
  const [x, y, width, height] = [cursor.i32(), cursor.i32(), cursor.i32(), cursor.i32()];
  const box = { x, y, width, height };
  const operation = cursor.u32();
  // The origin of the source, its transform, its background colour and the usage of its colour
  // table.
  cursor.skip(40);
  const place = readPlace(cursor);
  // Without a bitmap the operation may still paint the box, with the brush or with plain black or
  // white.
  if (place.infoSize > 0 && place.bitsSize > 0) drawDib(state, cursor, place, box, operation);
  else fillBox(state, operation, box);
}

/** Its size is that of the bitmap's part. */
function placeBitmap(state: EmfPlaybackState, cursor: EmfRecordCursor): void {
  cursor.skip(16);
  const [x, y] = [cursor.i32(), cursor.i32()];
  // The origin of the part; only its size is needed, which here is also the size on the picture.
  cursor.skip(8);
  const [width, height] = [cursor.i32(), cursor.i32()];
  const place = readPlace(cursor);
  // Nothing in these bytes is used, but the cursor has to get past them for the offset check in
  // readEmfDib.
  cursor.skip(12);
  drawDib(state, cursor, place, { x, y, width, height });
}

function stretchBitmap(state: EmfPlaybackState, cursor: EmfRecordCursor): void {
  cursor.skip(16);
  const [x, y] = [cursor.i32(), cursor.i32()];
  cursor.skip(16);
  const place = readPlace(cursor);
  cursor.skip(4);
  const operation = cursor.u32();
  // The width stands before the height in the record, and the fields of the literal are read in
  // that order.
  const box = { x, y, width: cursor.i32(), height: cursor.i32() };
  drawDib(state, cursor, place, box, operation);
}

/**
 * Whole 32-bit codes, compared as the record has them.
 */
const keepDestination = 0x00aa0029;
const copyPattern = 0x00f00021;
const blackness = 0x00000042;
const whiteness = 0x00ff0062;

function fillBox(
  state: EmfPlaybackState,
  operation: number,
  { x, y, width, height }: LogicalBox,
): void {
  // Undefined means that there is nothing to paint, because the operation keeps what is there or
  // because it was just reported.
  const color = operationColor(state, operation);
  if (color === undefined) return;
  const { ctx } = state;
  ctx.beginPath();
  // The corners are added one by one as logical points, so the box need not be upright on the
  // canvas.
  addMove(state, ctx, { x, y });
  addLine(state, ctx, { x: x + width, y });
  addLine(state, ctx, { x: x + width, y: y + height });
  addLine(state, ctx, { x, y: y + height });
  ctx.closePath();
  ctx.fillStyle = color;
  ctx.fill("nonzero");
  state.drew = true;
}

function operationColor(state: EmfPlaybackState, operation: number): string | undefined {
  switch (operation) {
    case keepDestination:
      return undefined;
    case copyPattern:
      return brushFill(state);
    case blackness:
      return "#000000";
    case whiteness:
      return "#ffffff";
  }
  state.unsupported.add(`EMR_BITBLT (raster operation 0x${operation.toString(16)})`);
  return undefined;
}

function createPatternBrush(state: EmfPlaybackState, cursor: EmfRecordCursor): void {
  const index = cursor.u32();
  cursor.skip(4);
  // The place is read before readPattern is called, so the cursor already stands behind the fixed
  // fields there.
  const pattern = readPattern(state, cursor, readPlace(cursor));
  // A pattern that cannot be read becomes a middle grey, so that the index still holds a brush for
  // later records to select.
  const fill = pattern ? emfPatternColor(pattern) : "#808080";
  state.objects.set(index, { kind: "brush", fill });
}

function createMonoBrush(state: EmfPlaybackState, cursor: EmfRecordCursor): void {
  const index = cursor.u32();
  cursor.skip(4);
  const pattern = readPattern(state, cursor, readPlace(cursor));
  // Only a share is kept, no colour. If 16 of 64 pixels are white and the others black, the mean
  // is 63.75 and the share 0.25. The red channel is enough where the pixels are black and white.
  // Half stands in for an unreadable pattern.
  const backShare = pattern ? meanColor(pattern)[0] / 255 : 0.5;
  state.objects.set(index, { kind: "brush", backShare });
}

function readPattern(state: EmfPlaybackState, cursor: EmfRecordCursor, place: BitmapPlace) {
  try {
    return readEmfDib(state, cursor, place);
  } catch (error) {
    // Going over a limit has to end the playback; other errors only cost the pattern.
    if (isOoxmlDecodedImageLimitError(error)) throw error;
    return undefined;
  }
}

function emfPatternColor(pattern: DeviceBitmap): string {
  return `rgb(${meanColor(pattern).map(Math.round).join(", ")})`;
}

/** As the pattern looks from afar. */
function meanColor({ width, height, data }: DeviceBitmap): [number, number, number] {
  const sums: [number, number, number] = [0, 0, 0];
  // Four bytes a pixel, of which the last, alpha, is not counted.
  for (let at = 0; at < data.length; at += 4) {
    for (let channel = 0; channel < 3; channel++) sums[channel]! += data[at + channel]!;
  }
  const [red, green, blue] = sums;
  const count = width * height;
  return [red / count, green / count, blue / count];
}
