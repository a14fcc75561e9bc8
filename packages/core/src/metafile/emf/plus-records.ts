// EMF+ records travel inside the comments of an enhanced metafile, several to a
// comment. Each gives its type, flags and size, and the size of its data.

import { RecordCursor } from "../record-cursor.ts";

const PLUS_IDENTIFIER = 0x2b464d45;

export const PlusRecordType = {
  HEADER: 0x4001,
  EOF: 0x4002,
  COMMENT: 0x4003,
  GET_DC: 0x4004,
  OBJECT: 0x4008,
  CLEAR: 0x4009,
  FILL_RECTS: 0x400a,
  DRAW_RECTS: 0x400b,
  FILL_POLYGON: 0x400c,
  DRAW_LINES: 0x400d,
  FILL_ELLIPSE: 0x400e,
  DRAW_ELLIPSE: 0x400f,
  FILL_PIE: 0x4010,
  DRAW_PIE: 0x4011,
  DRAW_ARC: 0x4012,
  FILL_REGION: 0x4013,
  FILL_PATH: 0x4014,
  DRAW_PATH: 0x4015,
  FILL_CLOSED_CURVE: 0x4016,
  DRAW_CLOSED_CURVE: 0x4017,
  DRAW_CURVE: 0x4018,
  DRAW_BEZIERS: 0x4019,
  DRAW_IMAGE: 0x401a,
  DRAW_IMAGE_POINTS: 0x401b,
  DRAW_STRING: 0x401c,
  SET_RENDERING_ORIGIN: 0x401d,
  SET_ANTI_ALIAS_MODE: 0x401e,
  SET_TEXT_RENDERING_HINT: 0x401f,
  SET_TEXT_CONTRAST: 0x4020,
  SET_INTERPOLATION_MODE: 0x4021,
  SET_PIXEL_OFFSET_MODE: 0x4022,
  SET_COMPOSITING_MODE: 0x4023,
  SET_COMPOSITING_QUALITY: 0x4024,
  SAVE: 0x4025,
  RESTORE: 0x4026,
  BEGIN_CONTAINER: 0x4027,
  BEGIN_CONTAINER_NO_PARAMS: 0x4028,
  END_CONTAINER: 0x4029,
  SET_WORLD_TRANSFORM: 0x402a,
  RESET_WORLD_TRANSFORM: 0x402b,
  MULTIPLY_WORLD_TRANSFORM: 0x402c,
  TRANSLATE_WORLD_TRANSFORM: 0x402d,
  SCALE_WORLD_TRANSFORM: 0x402e,
  ROTATE_WORLD_TRANSFORM: 0x402f,
  SET_PAGE_TRANSFORM: 0x4030,
  RESET_CLIP: 0x4031,
  SET_CLIP_RECT: 0x4032,
  SET_CLIP_PATH: 0x4033,
  SET_CLIP_REGION: 0x4034,
  OFFSET_CLIP: 0x4035,
  DRAW_DRIVER_STRING: 0x4036,
} as const;

/** A flag of headers: the plain records show the whole picture as well. */
export const DUAL = 1;

/**
 * The data is a view of the metafile's own bytes, not a copy, and covers only what the record
 * declares as data, without any padding after it.
 */
export interface PlusRecord {
  readonly type: number;
  readonly flags: number;
  readonly data: DataView;
}

export function plusName(type: number): string {
  return `EMF+ record 0x${type.toString(16)}`;
}

/**
 * The identifier follows 12 bytes, the last four of which are the size of the data. Checking the
 * length first keeps the read within the comment.
 */
export function isPlusComment(view: DataView, start: number, end: number): boolean {
  return end - start >= 16 && view.getUint32(start + 12, true) === PLUS_IDENTIFIER;
}

/** These records put something on the target, from areas to text. */
export function isPlusDrawing(type: number): boolean {
  // Goes by the numbers from FILL_RECTS to DRAW_STRING, with DRAW_DRIVER_STRING apart from them.
  return (type >= 0x400a && type <= 0x401c) || type === 0x4036;
}

/**
 * The view begins somewhere inside the file, so its offset has to go along; without it the cursor
 * would read from the start of the buffer.
 */
export function cursorOn({ buffer, byteOffset, byteLength }: DataView): RecordCursor {
  return new RecordCursor(new Uint8Array(buffer, byteOffset, byteLength), 0, byteLength);
}

/** What does not fit is reported, and ends the comment. */
export function* emfPlusRecords(
  view: DataView,
  start: number,
  end: number,
  unsupported: Set<string>,
): Generator<PlusRecord, void> {
  // Comments of other kinds are common and no fault, so they end here without a message.
  if (!isPlusComment(view, start, end)) return;
  const dataSize = view.getUint32(start + 8, true);
  // The size counts from the identifier, which is why less than 4 can't be right.
  const dataEnd = start + 12 + dataSize;
  if (dataSize < 4 || dataEnd > end) {
    unsupported.add("EMF+ comment (invalid DataSize)");
    return;
  }
  for (let at = start + 16; at < dataEnd; ) {
    if (dataEnd - at < 12) {
      unsupported.add("EMF+ record (truncated header)");
      return;
    }
    const type = view.getUint16(at, true);
    const size = view.getUint32(at + 4, true);
    const ownDataSize = view.getUint32(at + 8, true);
    // The header takes 12 bytes, so a size of 28 leaves at most 16 for data. A size of 0 would
    // keep the loop in place for ever. After a wrong size nobody knows where the next record
    // begins, so the rest is given up; records already yielded stand.
    if (size < 12 || size > dataEnd - at || ownDataSize > size - 12) {
      unsupported.add(`${plusName(type)} (invalid Size or DataSize)`);
      return;
    }
    // Offsets of a new DataView count from the buffer, not from the view.
    const data = new DataView(view.buffer, view.byteOffset + at + 12, ownDataSize);
    yield { type, flags: view.getUint16(at + 2, true), data };
    // Moves on by the whole size, not by that of the data, which skips padding.
    at += size;
  }
}
