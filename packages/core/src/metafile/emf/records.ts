// The record stream of an enhanced metafile: each record gives its type and its size in
// bytes, a multiple of 4. One that does not fit is reported and ends the stream.

import { RecordCursor } from "../record-cursor.ts";

/**
 * The names are also the keys of the handler tables, such as those for settings, shapes and texts.
 * Literal values let EmfRecordName be exactly these keys; a record's own type stays a plain
 * number, since a file may hold types the table lacks.
 */
export const EmfRecordType = {
  HEADER: 1,
  POLYBEZIER: 2,
  POLYGON: 3,
  POLYLINE: 4,
  POLYBEZIERTO: 5,
  POLYLINETO: 6,
  POLYPOLYLINE: 7,
  POLYPOLYGON: 8,
  SETWINDOWEXT: 9,
  SETWINDOWORG: 10,
  SETVIEWPORTEXT: 11,
  SETVIEWPORTORG: 12,
  EOF: 14,
  SETPIXELV: 15,
  SETMAPMODE: 17,
  SETBKMODE: 18,
  SETPOLYFILLMODE: 19,
  SETROP2: 20,
  SETTEXTALIGN: 22,
  SETTEXTCOLOR: 24,
  SETBKCOLOR: 25,
  OFFSETCLIPRGN: 26,
  MOVETO: 27,
  EXCLUDECLIPRECT: 29,
  INTERSECTCLIPRECT: 30,
  SCALEVIEWPORTEXT: 31,
  SCALEWINDOWEXT: 32,
  SAVEDC: 33,
  RESTOREDC: 34,
  SETWORLDTRANSFORM: 35,
  MODIFYWORLDTRANSFORM: 36,
  SELECTOBJECT: 37,
  CREATEPEN: 38,
  CREATEBRUSHINDIRECT: 39,
  DELETEOBJECT: 40,
  ANGLEARC: 41,
  ELLIPSE: 42,
  RECTANGLE: 43,
  ROUNDRECT: 44,
  ARC: 45,
  CHORD: 46,
  PIE: 47,
  EXTFLOODFILL: 53,
  LINETO: 54,
  ARCTO: 55,
  POLYDRAW: 56,
  SETARCDIRECTION: 57,
  BEGINPATH: 59,
  ENDPATH: 60,
  CLOSEFIGURE: 61,
  FILLPATH: 62,
  STROKEANDFILLPATH: 63,
  STROKEPATH: 64,
  WIDENPATH: 66,
  SELECTCLIPPATH: 67,
  ABORTPATH: 68,
  COMMENT: 70,
  FILLRGN: 71,
  FRAMERGN: 72,
  INVERTRGN: 73,
  PAINTRGN: 74,
  EXTSELECTCLIPRGN: 75,
  BITBLT: 76,
  STRETCHBLT: 77,
  MASKBLT: 78,
  PLGBLT: 79,
  SETDIBITSTODEVICE: 80,
  STRETCHDIBITS: 81,
  EXTCREATEFONTINDIRECTW: 82,
  EXTTEXTOUTA: 83,
  EXTTEXTOUTW: 84,
  POLYBEZIER16: 85,
  POLYGON16: 86,
  POLYLINE16: 87,
  POLYBEZIERTO16: 88,
  POLYLINETO16: 89,
  POLYPOLYLINE16: 90,
  POLYPOLYGON16: 91,
  POLYDRAW16: 92,
  CREATEMONOBRUSH: 93,
  CREATEDIBPATTERNBRUSHPT: 94,
  EXTCREATEPEN: 95,
  POLYTEXTOUTA: 96,
  POLYTEXTOUTW: 97,
  SMALLTEXTOUT: 108,
  ALPHABLEND: 114,
  TRANSPARENTBLT: 116,
  GRADIENTFILL: 118,
  SETTEXTJUSTIFICATION: 120,
} as const;

export type EmfRecordName = keyof typeof EmfRecordType;

export interface EmfRecord {
  readonly type: number;
  /** Where the whole record starts. Offsets in records count from here. */
  readonly start: number;
  readonly end: number;
}

export const RECORD_HEADER_BYTES = 8;

export function* emfRecords(
  bytes: Uint8Array,
  unsupported: Set<string>,
): Generator<EmfRecord, void> {
  // The byte offset matters where the bytes are a part of a larger buffer: positions count from
  // their first byte, not from the buffer's.
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  // Fewer than 8 bytes at the end hold no header and end the stream without a report.
  for (let start = 0; start + RECORD_HEADER_BYTES <= view.byteLength; ) {
    const type = view.getUint32(start, true);
    const size = view.getUint32(start + 4, true);
    const end = start + size;
    // The lower bound also keeps the loop moving, as a size of 0 would give the same record
    // forever. A record at 100 with size 20 ends at 120; a size of 22 is refused.
    if (size < RECORD_HEADER_BYTES || size % 4 !== 0 || end > view.byteLength) {
      unsupported.add("EMF record stream (truncated or invalid record size)");
      return;
    }
    // EOF is not handed out, and what follows it is not read. Its size has been checked by then,
    // so a broken EOF is reported too.
    if (type === EmfRecordType.EOF) return;
    yield { type, start, end };
    start = end;
  }
}

/**
 * The cursor starts behind the header: a record at 100 is read from 108. Handlers that need the
 * record's own start take these 8 bytes off again.
 */
export function readRecord(bytes: Uint8Array, { start, end }: EmfRecord): RecordCursor {
  return new RecordCursor(bytes, start + RECORD_HEADER_BYTES, end);
}
