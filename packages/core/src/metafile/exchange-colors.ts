// Gives a metafile other colours. They are exchanged in the records that name them: in the
// finished picture, letters would keep a rim of the old colour.

import { joinBytes } from "../join-bytes.ts";
import { EmfRecordType, emfRecords } from "./emf/records.ts";
import { isEmf, isWmf } from "./signatures.ts";
import { WmfRecordType, wmfRecords } from "./wmf/records.ts";

/** The new colour for an old one. Both have red in the lowest byte, then green and blue. */
export type ColorExchange = ReadonlyMap<number, number>;

/** Where a record names its colour, in bytes from its first parameter. */
const wmfColors: ReadonlyMap<number, number> = new Map([
  [WmfRecordType.SETTEXTCOLOR, 0],
  [WmfRecordType.SETBKCOLOR, 0],
  [WmfRecordType.SETPIXEL, 0],
  [WmfRecordType.CREATEPENINDIRECT, 6],
  [WmfRecordType.CREATEBRUSHINDIRECT, 2],
]);
/** The same for enhanced metafiles, from the start of the record. */
const emfColors: ReadonlyMap<number, number> = new Map([
  [EmfRecordType.SETTEXTCOLOR, 8],
  [EmfRecordType.SETBKCOLOR, 8],
  [EmfRecordType.SETPIXELV, 16],
  [EmfRecordType.CREATEPEN, 24],
  [EmfRecordType.CREATEBRUSHINDIRECT, 16],
  [EmfRecordType.EXTCREATEPEN, 40],
]);

/** What is no metafile stays as it is. */
export function exchangeColors(bytes: Uint8Array, exchange: ColorExchange): Uint8Array {
  const copy = bytes.slice();
  const view = new DataView(copy.buffer);
  const exchangeAt = (at: number, end: number) => {
    const color = at + 4 <= end ? exchange.get(view.getUint32(at, true) & 0xffffff) : undefined;
    if (color !== undefined) view.setUint32(at, color, true);
  };
  /** Text is black until a record says otherwise. */
  const textColor = exchange.get(0);
  const withTextColor = (at: number, record: Uint16Array) =>
    textColor === undefined
      ? copy
      : joinBytes([copy.subarray(0, at), new Uint8Array(record.buffer), copy.subarray(at)]);
  const [low, high] = [(textColor ?? 0) & 0xffff, (textColor ?? 0) >>> 16];
  if (isEmf(bytes)) {
    let firstAt = 0;
    for (const { type, start, end } of emfRecords(bytes, new Set())) {
      if (type === EmfRecordType.HEADER) firstAt = end;
      const place = emfColors.get(type);
      if (place !== undefined) exchangeAt(start + place, end);
    }
    const { SETTEXTCOLOR } = EmfRecordType;
    return withTextColor(firstAt, Uint16Array.of(SETTEXTCOLOR, 0, 12, 0, low, high));
  }
  if (!isWmf(bytes)) return bytes;
  let firstAt: number | undefined;
  for (const { type, parameters } of wmfRecords(bytes)) {
    firstAt ??= parameters.start - 6;
    const place = wmfColors.get(type);
    if (place !== undefined) exchangeAt(parameters.start + place, parameters.end);
  }
  if (firstAt === undefined) return bytes;
  return withTextColor(firstAt, Uint16Array.of(5, 0, WmfRecordType.SETTEXTCOLOR, low, high));
}
