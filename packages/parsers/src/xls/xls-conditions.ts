// Looks that depend on what stands in the cells. Rules that would need a formula to be
// calculated are left out. A `condition` names its cells, and the rules for them follow.

import type {
  CellChange,
  CellFill,
  CellFont,
  CellRange,
  ConditionalFormat,
} from "@orvane/core/models/workbook";
import { viewOf } from "../compound/byte-view.ts";
import { changedFill } from "../xlsx/cell-styles.ts";
import { type Palette, paletteColor } from "./xls-colors.ts";
import { readConstant } from "./xls-formulas.ts";
import type { StoredSheet, XlsGlobals } from "./xls-globals.ts";
import { RecordReader, recordAt, recordPlaces, recordType } from "./xls-records.ts";
import { boldWeight, patternName } from "./xls-styles.ts";

const operators = `- between notBetween equal notEqual greaterThan lessThan greaterThanOrEqual
lessThanOrEqual`.split(/\s+/);
const comparesCell = 1;

/** Of a sheet. Each rule repeats the ranges that its record names for all of them. */
const mostRanges = 100_000;

export interface XlsConditions {
  readonly formats: ReadonlyMap<StoredSheet, readonly ConditionalFormat[]>;
  /** What the rules of all sheets change. */
  readonly changes: readonly CellChange[];
}

export function readXlsConditions(stream: Uint8Array, globals: XlsGlobals): XlsConditions {
  const formats = new Map<StoredSheet, ConditionalFormat[]>();
  const changes: CellChange[] = [];
  const sheets = globals.sheets.toSorted((one, other) => other.at - one.at);
  let ranges: readonly CellRange[] = [];
  let room = 0;
  let current: ConditionalFormat[] = [];
  for (const { type, at } of recordPlaces(stream)) {
    for (let next = sheets.at(-1); next && next.at <= at; next = sheets.at(-1)) {
      sheets.pop();
      current = [];
      room = mostRanges;
      formats.set(next, current);
    }
    if (type !== recordType.condition && type !== recordType.conditionRule) continue;
    const record = recordAt(stream, at);
    if (!record) break;
    const reader = new RecordReader(record);
    if (type === recordType.condition) {
      reader.skip(12);
      ranges = readRanges(reader);
      continue;
    }
    room -= ranges.length;
    const rule = room > 0 ? readRule(reader, globals) : undefined;
    if (!rule) continue;
    const { operator, operands, change } = rule;
    const dxfId = changes.push(change) - 1;
    current.push({ ranges, rule: { kind: "compare", operator, operands, dxfId } });
  }
  return { formats, changes };
}

/** Rows and columns count from 0, and the last ones belong to the range. */
export function readRanges(reader: RecordReader): CellRange[] {
  const ranges: CellRange[] = [];
  for (let left = reader.u16(); left > 0 && !reader.isAtEnd; left--) {
    const [startRow, endRow] = [reader.u16() + 1, reader.u16() + 1];
    const [startCol, endCol] = [reader.u16() + 1, reader.u16() + 1];
    if (startRow <= endRow && startCol <= endCol) {
      ranges.push({ startRow, startCol, endRow, endCol });
    }
  }
  return ranges;
}

/** Which blocks of a look are there, in their order, and how long those are that are passed. */
const blocks = {
  numberFormat: 0x02000000,
  font: 0x04000000,
  alignment: 0x08000000,
  lines: 0x10000000,
  ground: 0x20000000,
  protection: 0x40000000,
} as const;
const fontBytes = 118;

function readRule(reader: RecordReader, { edition, palette }: XlsGlobals) {
  const kind = reader.u8();
  const operator = operators[reader.u8()];
  const sizes = [reader.u16(), reader.u16()];
  const flags = reader.u32();
  reader.skip(2);
  if (flags & blocks.numberFormat) {
    // A format is written out, or goes by a number.
    const isWritten = (flags & 0x00200000) !== 0;
    reader.skip(isWritten ? reader.u16() - 2 : 2);
  }
  const font = flags & blocks.font ? readFontChange(reader.bytes(fontBytes), palette) : undefined;
  if (flags & blocks.alignment) reader.skip(8);
  if (flags & blocks.lines) reader.skip(8);
  const fill = flags & blocks.ground ? readGround(reader, flags, palette) : undefined;
  if (flags & blocks.protection) reader.skip(2);
  const operands = sizes
    .filter((size) => size > 0)
    .map((size) => readConstant(reader.bytes(size), edition));
  const known = operands.filter((operand) => operand !== undefined);
  const isKnown = known.length > 0 && known.length === operands.length;
  if (kind !== comparesCell || !operator || !isKnown) return undefined;
  return { operator, operands: known, change: { ...(font && { font }), ...(fill && { fill }) } };
}

/** Of 32 bits that leave a value as it is. */
const unchanged = 0xffffffff;

function readFontChange(font: Uint8Array, palette: Palette): Partial<CellFont> {
  if (font.length < fontBytes) return {};
  const view = viewOf(font);
  const flags = view.getUint32(68, true);
  const keeps = view.getUint32(88, true);
  const color = view.getUint32(80, true);
  const name = color === unchanged ? null : paletteColor(palette, color);
  return {
    ...((keeps & 0x2) === 0 && {
      bold: view.getUint16(72, true) >= boldWeight,
      italic: (flags & 0x2) !== 0,
    }),
    ...((keeps & 0x80) === 0 && { strike: (flags & 0x80) !== 0 }),
    ...(view.getUint32(96, true) === 0 && { underline: view.getUint8(76) !== 0 }),
    ...(name && { color: name }),
  };
}

function readGround(reader: RecordReader, flags: number, palette: Palette): CellFill {
  const pattern = reader.u16() >> 10;
  const colors = reader.u16();
  const color = (index: number, keep: number) =>
    flags & keep ? null : paletteColor(palette, index & 0x7f);
  return changedFill({
    patternType: flags & 0x00010000 ? "solid" : patternName(pattern),
    fgColor: color(colors, 0x00020000),
    bgColor: color(colors >> 7, 0x00040000),
  });
}
