// The records of an enhanced metafile that create pens, brushes and fonts.

import { isOoxmlDecodedImageLimitError } from "../../errors/coded-errors.ts";
import { meanColor, patternColor } from "../bitmaps.ts";
import { cssColorRef } from "../color-ref.ts";
import type { DeviceBitmap } from "../device-bitmap.ts";
import type { DeviceContext } from "../device-context.ts";
import { createBrush, createPen, type Pen, solidBrush } from "../objects.ts";
import type { RecordCursor } from "../record-cursor.ts";
import type { LogicalFont } from "../text/logical-font.ts";
import { readBitmap, readPlace } from "./bitmap-records.ts";
import type { EmfHandlers } from "./handlers.ts";

/**
 * Objects are kept under the index that the file gives them; a later record with the same index
 * replaces the earlier entry.
 */
export const objectRecords: EmfHandlers = {
  CREATEPEN: ({ objects }, record) => {
    const [index, style, width] = [record.u32(), record.u32(), record.i32()];
    // The width is stored as a point, of which x alone counts.
    record.skip(4);
    objects.set(index, createPen(style, width, cssColorRef(record.u32())));
  },
  EXTCREATEPEN: ({ objects }, record) => {
    const index = record.u32();
    // Passes over the offsets and sizes of a bitmap, which this pen does not use.
    record.skip(16);
    const [style, width] = [record.u32(), record.u32()];
    record.skip(4);
    const pen = createPen(style, width, cssColorRef(record.u32()));
    // The file's own dashes are spread last so that they replace what createPen chose; an empty
    // result changes nothing.
    objects.set(index, { ...pen, ...readOwnDashes(style, record) });
  },
  CREATEBRUSHINDIRECT: ({ objects }, record) => {
    const [index, style] = [record.u32(), record.u32()];
    const color = cssColorRef(record.u32());
    objects.set(index, createBrush(style, color, record.u32()));
  },
  CREATEDIBPATTERNBRUSHPT: (dc, record) => {
    const index = record.u32();
    dc.objects.set(index, solidBrush(patternColor(readPattern(dc, record))));
  },
  CREATEMONOBRUSH: (dc, record) => {
    const index = record.u32();
    const pattern = readPattern(dc, record);
    // The first channel's mean, over 255, is the share of white, which stands for the background:
    // a mean of 51 gives 0.2. Without a readable pattern the two colours share equally.
    const backShare = pattern ? meanColor(pattern)[0] / 255 : 0.5;
    dc.objects.set(index, { kind: "brush", backShare });
  },
  EXTCREATEFONTINDIRECTW: ({ objects }, record) => {
    const { index, font } = readFont(record);
    objects.set(index, font);
  },
};

const OWN_DASHES = 7;
const GEOMETRIC = 0x10000;
const MOST_DASHES = 16;

/**
 * Expects the cursor right after the pen's colour. The low byte of the style tells the dash kind,
 * so 0x10007 has its own dashes and is geometric as well.
 */
function readOwnDashes(style: number, record: RecordCursor): Pick<Pen, "dashes" | "ownDashes"> {
  if ((style & 0xff) !== OWN_DASHES) return {};
  record.skip(4);
  // The count is read before the lengths, as arguments are evaluated first. The cap keeps a
  // damaged count from asking for a huge list.
  const lengths = [...record.numbers(Math.min(record.u32(), MOST_DASHES), 32)];
  if (lengths.length === 0) return {};
  // Other pens count pixels of a screen, of which the thinnest line's dots take two.
  return style & GEOMETRIC
    ? { ownDashes: lengths }
    : { dashes: lengths.map((length) => length / 2) };
}

const LONGEST_FACE = 32;

/**
 * Follows the order of GDI's LOGFONTW. The skips pass over the orientation and, later, over the
 * output precision, clip precision and quality.
 */
export function readFont(record: RecordCursor): { index: number; font: LogicalFont } {
  const index = record.u32();
  const [height, width, escapement] = [record.i32(), record.i32(), record.i32()];
  record.skip(4);
  const weight = record.i32();
  const [italic, underline, strikeout, charset = 0] = record.bytes(4);
  record.skip(3);
  const [pitchAndFamily = 0] = record.bytes(1);
  // The name ends at the first zero character, and what follows it in the field is dropped. A
  // record cut short gives the whole characters it still has: 20 bytes left allow 10.
  const [face = ""] = record.text(Math.min(LONGEST_FACE, record.remaining >> 1)).split("\0");
  const style = { italic: italic !== 0, underline: underline !== 0, strikeout: strikeout !== 0 };
  const size = { height, width, escapement, weight };
  return { index, font: { kind: "font", ...size, ...style, charset, pitchAndFamily, face } };
}

/** A damaged pattern is no reason to go without a brush. */
function readPattern(dc: DeviceContext, record: RecordCursor): DeviceBitmap | undefined {
  // Passes over the colour usage, which stands between the index and the bitmap's place.
  record.skip(4);
  const place = readPlace(record);
  try {
    return place && readBitmap(dc, record, place);
  } catch (error) {
    // Running into the limit on decoded images has to stop the caller; other errors cost just the
    // pattern.
    if (isOoxmlDecodedImageLimitError(error)) throw error;
    return undefined;
  }
}
