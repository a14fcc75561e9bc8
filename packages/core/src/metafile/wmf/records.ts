// The record stream of a Windows metafile. Each record gives its length in 16-bit
// words, its function, and its parameters; all numbers are little-endian. A record
// that does not fit ends the stream.

import { RecordCursor } from "../record-cursor.ts";
import { PLACEABLE_HEADER_BYTES, PLACEABLE_KEY } from "../signatures.ts";

/**
 * The names here are the keys for the tables of handlers. A new entry without a handler is not
 * ignored: the player reports it as unsupported.
 */
export const WmfRecordType = {
  EOF: 0x0000,
  SAVEDC: 0x001e,
  CREATEPALETTE: 0x00f7,
  SETBKMODE: 0x0102,
  SETMAPMODE: 0x0103,
  SETROP2: 0x0104,
  SETPOLYFILLMODE: 0x0106,
  SETTEXTCHAREXTRA: 0x0108,
  RESTOREDC: 0x0127,
  INVERTREGION: 0x012a,
  PAINTREGION: 0x012b,
  SELECTCLIPREGION: 0x012c,
  SELECTOBJECT: 0x012d,
  SETTEXTALIGN: 0x012e,
  DIBCREATEPATTERNBRUSH: 0x0142,
  DELETEOBJECT: 0x01f0,
  CREATEPATTERNBRUSH: 0x01f9,
  SETBKCOLOR: 0x0201,
  SETTEXTCOLOR: 0x0209,
  SETTEXTJUSTIFICATION: 0x020a,
  SETWINDOWORG: 0x020b,
  SETWINDOWEXT: 0x020c,
  SETVIEWPORTORG: 0x020d,
  SETVIEWPORTEXT: 0x020e,
  OFFSETWINDOWORG: 0x020f,
  OFFSETVIEWPORTORG: 0x0211,
  LINETO: 0x0213,
  MOVETO: 0x0214,
  OFFSETCLIPRGN: 0x0220,
  FILLREGION: 0x0228,
  CREATEPENINDIRECT: 0x02fa,
  CREATEFONTINDIRECT: 0x02fb,
  CREATEBRUSHINDIRECT: 0x02fc,
  POLYGON: 0x0324,
  POLYLINE: 0x0325,
  SCALEWINDOWEXT: 0x0410,
  SCALEVIEWPORTEXT: 0x0412,
  EXCLUDECLIPRECT: 0x0415,
  INTERSECTCLIPRECT: 0x0416,
  ELLIPSE: 0x0418,
  FLOODFILL: 0x0419,
  RECTANGLE: 0x041b,
  SETPIXEL: 0x041f,
  FRAMEREGION: 0x0429,
  TEXTOUT: 0x0521,
  POLYPOLYGON: 0x0538,
  EXTFLOODFILL: 0x0548,
  ROUNDRECT: 0x061c,
  PATBLT: 0x061d,
  ESCAPE: 0x0626,
  CREATEREGION: 0x06ff,
  ARC: 0x0817,
  PIE: 0x081a,
  CHORD: 0x0830,
  BITBLT: 0x0922,
  DIBBITBLT: 0x0940,
  EXTTEXTOUT: 0x0a32,
  STRETCHBLT: 0x0b23,
  DIBSTRETCHBLT: 0x0b41,
  SETDIBTODEV: 0x0d33,
  STRETCHDIBITS: 0x0f43,
} as const;

export type WmfRecordName = keyof typeof WmfRecordType;

export interface WmfRecord {
  /**
   * A plain number, because records with a function outside the table are passed on too.
   */
  readonly type: number;
  /**
   * Covers the parameters of this record alone, from after its six leading bytes to its end.
   */
  readonly parameters: RecordCursor;
}

const STANDARD_HEADER_BYTES = 18;

function wmfRecordStart(view: DataView): number {
  // The length is checked first, since reading four bytes from a shorter file would throw.
  const isPlaceable = view.byteLength >= 4 && view.getUint32(0, true) === PLACEABLE_KEY;
  return STANDARD_HEADER_BYTES + (isPlaceable ? PLACEABLE_HEADER_BYTES : 0);
}

export function* wmfRecords(bytes: Uint8Array): Generator<WmfRecord, void> {
  // The bytes may be a part of a larger buffer, so their offset has to be passed on.
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  for (let at = wmfRecordStart(view); at + 6 <= view.byteLength; ) {
    const words = view.getUint32(at, true);
    const type = view.getUint16(at + 4, true);
    // The length counts the record's own head: 7 words are 14 bytes, 6 of head and 8 of
    // parameters.
    const end = at + words * 2;
    // Three words are the head alone, so a smaller length is invalid. A length of 0 would also
    // keep the loop at the same place forever.
    if (words < 3 || end > view.byteLength || type === WmfRecordType.EOF) return;
    yield { type, parameters: new RecordCursor(bytes, at + 6, end) };
    // Goes by the stated length, however much of the parameters was read.
    at = end;
  }
}
