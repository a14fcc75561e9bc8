// Who plays which record. Records that would have drawn, but cannot be drawn here, are
// reported by name; all others are passed over.

import { arcRecords } from "./arcs.ts";
import { bitmapRecords } from "./bitmaps.ts";
import { clipRecords } from "./clip-chain.ts";
import { mappingRecords } from "./mapping.ts";
import { objectRecords } from "./objects.ts";
import { pathRecords } from "./path-records.ts";
import type { EmfPlaybackState, EmfRecordHandler, EmfRecordHandlers } from "./playback-state.ts";
import { polyRecords } from "./poly-records.ts";
import type { EmfRecordCursor } from "./record-cursor.ts";
import { savedContextRecords } from "./saved-contexts.ts";
import { shapeRecords } from "./shapes.ts";
import { textRecords } from "./text.ts";

/**
 * Names the key of the header's entry in the table below, which is played like any other record.
 */
export const headerRecord = 1;

/**
 * Where two tables hold the same record number, the one spread later wins without notice, so a new
 * handler must not reuse a number that another table already has.
 */
const handlers: EmfRecordHandlers = {
  [headerRecord]: readHeader,
  // In GDI, fill mode 1 is alternate filling, the canvas's even-odd rule; other values are taken
  // as winding.
  19: (state, cursor) => {
    state.fillRule = cursor.u32() === 1 ? "evenodd" : "nonzero";
  },
  ...mappingRecords,
  ...savedContextRecords,
  ...objectRecords,
  ...polyRecords,
  ...arcRecords,
  ...shapeRecords,
  ...pathRecords,
  ...clipRecords,
  ...textRecords,
  ...bitmapRecords,
};

/**
 * Object.entries turns the numeric keys into strings, so they are made numbers again to match the
 * type read from a record.
 */
const handlersByType = new Map<number, EmfRecordHandler>(
  Object.entries(handlers).map(([type, handler]) => [Number(type), handler]),
);

const unsupportedNames = new Map([
  [15, "EMR_SETPIXELV"],
  [53, "EMR_EXTFLOODFILL"],
  [56, "EMR_POLYDRAW"],
  [71, "EMR_FILLRGN"],
  [72, "EMR_FRAMERGN"],
  [73, "EMR_INVERTRGN"],
  [74, "EMR_PAINTRGN"],
  [78, "EMR_MASKBLT"],
  [79, "EMR_PLGBLT"],
  [83, "EMR_EXTTEXTOUTA"],
  [92, "EMR_POLYDRAW16"],
  [96, "EMR_POLYTEXTOUTA"],
  [97, "EMR_POLYTEXTOUTW"],
  [108, "EMR_SMALLTEXTOUT"],
  [114, "EMR_ALPHABLEND"],
  [116, "EMR_TRANSPARENTBLT"],
  [118, "EMR_GRADIENTFILL"],
]);

/**
 * The names are consulted only when no handler is found, so a type that stood in both tables would
 * be played and not reported. What a handler throws passes on to the caller. The names go into a
 * set, so a record that comes up a thousand times is reported once.
 */
export function dispatchEmfRecord(
  state: EmfPlaybackState,
  type: number,
  cursor: EmfRecordCursor,
): void {
  const handler = handlersByType.get(type);
  if (handler) {
    handler(state, cursor);
    return;
  }
  const name = unsupportedNames.get(type);
  if (name) state.unsupported.add(name);
}

/** The frame in hundredths of a millimetre goes before the bounds of what is drawn. */
function readHeader(state: EmfPlaybackState, cursor: EmfRecordCursor): void {
  // The bounds are stored first as a fallback: they stay in force if one of the two checks below
  // ends the function early.
  const [left, top, right, bottom] = [cursor.i32(), cursor.i32(), cursor.i32(), cursor.i32()];
  state.left = left;
  state.top = top;
  // At least 1, because mapDevicePoint divides by these sizes.
  state.boundsW = Math.max(1, right - left);
  state.boundsH = Math.max(1, bottom - top);
  const { view, recordStart, end } = cursor;
  // The last field read below starts at byte 84 and takes four bytes, so a shorter header has no
  // complete device size.
  if (end - recordStart < 88) return;
  // Offsets count from the start of the record, with its type and size included, and do not move
  // the cursor.
  const field = (at: number) => view.getInt32(recordStart + at, true);
  const [frameLeft, frameTop] = [field(24), field(28)];
  const [frameWidth, frameHeight] = [field(32) - frameLeft, field(36) - frameTop];
  const [widthPx, heightPx, widthMm, heightMm] = [field(72), field(76), field(80), field(84)];
  // A single zero or negative size keeps the bounds and leaves the densities alone, which also
  // rules out dividing by zero millimetres.
  if (!(Math.min(frameWidth, frameHeight, widthPx, heightPx, widthMm, heightMm) > 0)) return;
  state.devPxPerMmX = widthPx / widthMm;
  state.devPxPerMmY = heightPx / heightMm;
  // A device of 1920 pixels over 508 mm has about 3.78 pixels per millimetre, so a frame 10000
  // units wide (100 mm) becomes about 378 pixels.
  const [perUnitX, perUnitY] = [state.devPxPerMmX / 100, state.devPxPerMmY / 100];
  state.left = frameLeft * perUnitX;
  state.top = frameTop * perUnitY;
  state.boundsW = Math.max(1, frameWidth * perUnitX);
  state.boundsH = Math.max(1, frameHeight * perUnitY);
}
