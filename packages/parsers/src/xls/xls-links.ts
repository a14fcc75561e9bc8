// Links of cells and shapes. Each is a small stream that other programs write as well: flags
// say which of its texts are there.

import type { CellLink, CellRange } from "@orvane/core/models/workbook";
import { linkTarget } from "../xlsx/cell-links.ts";
import { readRange } from "./cell-ranges.ts";
import { RecordReader, recordType } from "./xls-records.ts";
import type { SheetRecords } from "./xls-sheet.ts";

const flag = {
  hasAddress: 0x1,
  hasPlace: 0x8,
  hasName: 0x10,
  hasFrame: 0x80,
  isPlainAddress: 0x100,
} as const;

const CLASS_BYTES = 16;
/** The class of addresses; others are those of files beside the workbook. */
const ADDRESS_CLASS = 0x79eac9e0;

export function readXlsLinks(records: SheetRecords): CellLink[] {
  const tips = new Map(
    (records.get(recordType.linkTip) ?? []).map((record) => {
      const reader = new RecordReader(record);
      reader.skip(2);
      const place = placeOf(readRange(reader));
      return [place, wideText(reader, (record.data.length - 10) / 2)];
    }),
  );
  return (records.get(recordType.link) ?? []).flatMap((record) => {
    const reader = new RecordReader(record);
    const range = readRange(reader);
    const target = readTarget(reader);
    const tip = tips.get(placeOf(range));
    return target ? [{ range, target, ...(tip && { tip }) }] : [];
  });
}

function placeOf({ startRow, endRow, startCol, endCol }: CellRange): string {
  return `${startRow} ${endRow} ${startCol} ${endCol}`;
}

/** Reads the target of a link from its small stream. */
export function readTarget(reader: RecordReader): CellLink["target"] | undefined {
  reader.skip(CLASS_BYTES + 4);
  const flags = reader.u32();
  const has = (wanted: number) => (flags & wanted) !== 0;
  if (has(flag.hasName)) countedText(reader);
  if (has(flag.hasFrame)) countedText(reader);
  let address = "";
  if (has(flag.hasAddress) && has(flag.isPlainAddress)) address = countedText(reader);
  else if (has(flag.hasAddress)) {
    if (reader.u32() !== ADDRESS_CLASS) return undefined;
    reader.skip(CLASS_BYTES - 4);
    // There may be more behind the text that its length counts.
    address = wideText(reader, reader.u32() / 2);
  }
  return linkTarget(address, has(flag.hasPlace) ? countedText(reader) : "");
}

function countedText(reader: RecordReader): string {
  return wideText(reader, reader.u32());
}

const wideLetters = new TextDecoder("utf-16le");

/** Reads a text that ends with a zero. Where its record is cut, it just goes on. */
function wideText(reader: RecordReader, length: number): string {
  const [text = ""] = wideLetters.decode(reader.bytes(Math.floor(length) * 2)).split("\0", 1);
  return text;
}
