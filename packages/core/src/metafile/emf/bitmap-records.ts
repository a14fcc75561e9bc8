// The records of an enhanced metafile that carry a bitmap. All of them name the place on the
// picture; the bitmap's header and its pixels stand somewhere behind the fixed fields.

import { COPY_BITMAP, drawBitmap, fillBox, storedPart } from "../bitmaps.ts";
import { type ByteRange, type DeviceBitmap, decodeDeviceBitmap } from "../device-bitmap.ts";
import type { DeviceContext } from "../device-context.ts";
import type { RecordCursor } from "../record-cursor.ts";
import { BOUNDS_BYTES, type EmfHandler, type EmfHandlers } from "./handlers.ts";
import { RECORD_HEADER_BYTES } from "./records.ts";

export const bitmapRecords: EmfHandlers = {
  BITBLT: copyArea("BITBLT"),
  STRETCHBLT: copyArea("STRETCHBLT"),
  ALPHABLEND: copyArea("ALPHABLEND"),
  TRANSPARENTBLT: copyArea("TRANSPARENTBLT"),
  SETDIBITSTODEVICE: (dc, record) => {
    record.skip(BOUNDS_BYTES);
    const [x, y, left, top] = [record.i32(), record.i32(), record.i32(), record.i32()];
    // One size serves both the part and the place on the picture, so this record never asks for
    // stretching.
    const [width, height] = [record.i32(), record.i32()];
    const place = readPlace(record);
    record.skip(12);
    // Without a place the bitmap stays undefined, and drawBitmap is called all the same;
    // STRETCHDIBITS stops early instead.
    const bitmap = place && readBitmap(dc, record, place);
    const part = storedPart({ left, top, width, height }, bitmap);
    drawBitmap(dc, { x, y, width, height }, { record: "SETDIBITSTODEVICE", bitmap, part });
  },
  STRETCHDIBITS: (dc, record) => {
    record.skip(BOUNDS_BYTES);
    const [x, y, left, top] = [record.i32(), record.i32(), record.i32(), record.i32()];
    const [partWidth, partHeight] = [record.i32(), record.i32()];
    const place = readPlace(record);
    record.skip(4);
    const [operation, width, height] = [record.u32(), record.i32(), record.i32()];
    if (!place) return;
    const bitmap = readBitmap(dc, record, place);
    const part = storedPart({ left, top, width: partWidth, height: partHeight }, bitmap);
    drawBitmap(dc, { x, y, width, height }, { record: "STRETCHDIBITS", bitmap, part, operation });
  },
};

type AreaRecord = "BITBLT" | "STRETCHBLT" | "ALPHABLEND" | "TRANSPARENTBLT";

/** They differ in how the bitmap mixes with what is below, which one number says. */
function copyArea(record: AreaRecord): EmfHandler {
  return (dc, cursor) => {
    cursor.skip(BOUNDS_BYTES);
    const [x, y, width, height] = [cursor.i32(), cursor.i32(), cursor.i32(), cursor.i32()];
    const box = { x, y, width, height };
    // The one number that the four records read differently: a raster operation for BITBLT and
    // STRETCHBLT, opacity and alpha format for ALPHABLEND, the colour to leave out for
    // TRANSPARENTBLT.
    const mixing = cursor.u32();
    const [left, top] = [cursor.i32(), cursor.i32()];
    // The transform of the source, its background colour and the usage of its colour table.
    cursor.skip(32);
    const place = readPlace(cursor);
    const isWhole = record === "BITBLT";
    // BITBLT has no fields for the size of the source. In the others they stand behind the
    // bitmap's place, so they can only be read now, and must be, before readBitmap compares
    // offsets with the cursor.
    const part = isWhole ? undefined : { left, top, width: cursor.i32(), height: cursor.i32() };
    const isOperation = isWhole || record === "STRETCHBLT";
    if (!place) {
      // A raster operation can paint the box without a bitmap; the other two records have nothing
      // to mix then.
      if (isOperation) fillBox(dc, box, mixing, record);
      return;
    }
    // The top byte is the alpha format, and the byte below it the opacity for the whole bitmap.
    // 0x01800000 uses the alpha of the pixels and an opacity of 128 / 255, about 0.5.
    const hasAlpha = record === "ALPHABLEND" && mixing >>> 24 === 1;
    const bitmap = readBitmap(dc, cursor, place, hasAlpha);
    // This changes the decoded pixels themselves, so it has to come before drawing.
    if (bitmap && record === "TRANSPARENTBLT") clearColor(bitmap, mixing);
    drawBitmap(dc, box, {
      record,
      bitmap,
      part,
      operation: isOperation ? mixing : COPY_BITMAP,
      opacity: record === "ALPHABLEND" ? ((mixing >>> 16) & 0xff) / 255 : 1,
    });
  };
}

/** Pixels of the colour become transparent. */
function clearColor({ data }: DeviceBitmap, colorRef: number): void {
  // One number per pixel, over the whole buffer. Where the low byte comes first, red is lowest, as
  // it is in a colour of the record.
  const pixels = new Uint32Array(data.buffer);
  for (let at = 0; at < pixels.length; at++) {
    // The mask leaves alpha out of the comparison. An opaque red pixel, 0xff0000ff, differs from
    // the colour 0x0000ff only in the top byte, so it matches and is cleared.
    if (((pixels[at]! ^ colorRef) & 0xffffff) === 0) pixels[at] = 0;
  }
}

/** Where a record keeps its bitmap: the header, and the pixels. */
interface BitmapPlace {
  /**
   * Both offsets count from the start of the record, its header included; readBitmap turns them
   * into places in the file.
   */
  readonly info: ByteRange;
  readonly bits: ByteRange;
}

/** Undefined for records without a bitmap. */
export function readPlace(record: RecordCursor): BitmapPlace | undefined {
  const [infoAt, infoSize, bitsAt, bitsSize] = [
    record.u32(),
    record.u32(),
    record.u32(),
    record.u32(),
  ];
  // All four fields are read by now, so the cursor stands behind them in either case.
  if (infoSize === 0 || bitsSize === 0) return undefined;
  return { info: { at: infoAt, size: infoSize }, bits: { at: bitsAt, size: bitsSize } };
}

/** The cursor stands behind the fixed fields, in which no bitmap can be. */
export function readBitmap(
  { pixelBudget }: DeviceContext,
  record: RecordCursor,
  { info, bits }: BitmapPlace,
  hasAlpha = false,
): DeviceBitmap | undefined {
  // The cursor's start lies behind the record's header, but the offsets count from before it.
  const recordStart = record.start - RECORD_HEADER_BYTES;
  if (recordStart + Math.min(info.at, bits.at) < record.position) return undefined;
  return decodeDeviceBitmap(
    record.view,
    { at: recordStart + info.at, size: info.size },
    { at: recordStart + bits.at, size: bits.size },
    pixelBudget,
    hasAlpha,
  );
}
