// What a rule changes of the cells for which it holds.

import { builtInFormat } from "@orvane/core/excel-number-format/built-in-formats";
import type { CellChange, CellFill, CellFont } from "@orvane/core/models/workbook";
import { viewOf } from "../compound/byte-view.ts";
import { changedFill, stated } from "../xlsx/cell-styles.ts";
import { type Palette, paletteColor } from "./xls-colors.ts";
import { RecordReader } from "./xls-records.ts";
import { BOLD_WEIGHT, bordersOf, hasTwoLines, patternName, storedLines } from "./xls-styles.ts";

/** Which blocks of a look are there, in their order, and how long those are that are passed. */
const blocks = {
  numberFormat: 0x02000000,
  font: 0x04000000,
  alignment: 0x08000000,
  lines: 0x10000000,
  ground: 0x20000000,
  protection: 0x40000000,
} as const;
/**
 * Blocks that end before this size are passed over whole by readFontChange, which reads at fixed
 * places up to byte 100.
 */
const FONT_BYTES = 118;

/**
 * Blocks stand one behind another without marks between them, so each that the flags name has to
 * be read or skipped in this order, or all later ones would be read from the wrong place. A block
 * that is missing leaves its key out of the result.
 */
export function readChange(reader: RecordReader, palette: Palette): CellChange {
  const flags = reader.u32();
  const isFormatWritten = (reader.u16() & 0x1) !== 0;
  const numberFormat =
    flags & blocks.numberFormat ? readNumberFormat(reader, isFormatWritten) : undefined;
  const font = flags & blocks.font ? readFontChange(reader.bytes(FONT_BYTES), palette) : undefined;
  // Nothing of the alignment is kept, but the lines begin behind its 8 bytes.
  if (flags & blocks.alignment) reader.skip(8);
  const borders =
    flags & blocks.lines
      ? stated(bordersOf(storedLines(reader.u32(), reader.u32()), palette))
      : undefined;
  const fill = flags & blocks.ground ? readGround(reader, flags, palette) : undefined;
  if (flags & blocks.protection) reader.skip(2);
  return {
    ...(numberFormat && { numberFormat }),
    ...(font && { font }),
    ...(borders && { borders }),
    ...(fill && { fill }),
  };
}

/** The format is written out, or it is the number of one that every workbook has. */
function readNumberFormat(reader: RecordReader, isWritten: boolean): string {
  // Without written letters the block has two bytes, and the second holds the number.
  if (!isWritten) {
    reader.skip(1);
    return builtInFormat(reader.u8());
  }
  // The size counts its own two bytes: 15 leaves 13, of which 3 are the count of letters and their
  // flag. A reader of its own keeps the letters within the block.
  const content = new RecordReader({ data: reader.bytes(reader.u16() - 2), rest: [] });
  return content.letters(content.u16(), (content.u8() & 1) !== 0);
}

/** These 32 bits leave a value as it is. */
const UNCHANGED = 0xffffffff;

function readFontChange(font: Uint8Array, palette: Palette): Partial<CellFont> {
  if (font.length < FONT_BYTES) return {};
  const view = viewOf(font);
  const flags = view.getUint32(68, true);
  // A set bit here means that the rule leaves the value alone, so a value is stated only where its
  // bit is clear. Bold and italic share one bit; underlines have a number of their own at 96,
  // where 0 means changed.
  const keeps = view.getUint32(88, true);
  const color = view.getUint32(80, true);
  const name = color === UNCHANGED ? null : paletteColor(palette, color);
  return {
    ...((keeps & 0x2) === 0 && {
      bold: view.getUint16(72, true) >= BOLD_WEIGHT,
      italic: (flags & 0x2) !== 0,
    }),
    ...((keeps & 0x80) === 0 && { strike: (flags & 0x80) !== 0 }),
    ...(view.getUint32(96, true) === 0 && {
      underline: view.getUint8(76) !== 0,
      hasTwoUnderlines: hasTwoLines(view.getUint8(76)),
    }),
    ...(name && { color: name }),
  };
}

function readGround(reader: RecordReader, flags: number, palette: Palette): CellFill {
  const pattern = reader.u16() >> 10;
  // Both colors share these 16 bits, seven for each: 0x200a gives 10 for the foreground and,
  // shifted by 7, 64 for the background.
  const colors = reader.u16();
  // As in fonts, a set flag means that the color is not stated, which null tells.
  const color = (index: number, keep: number) =>
    flags & keep ? null : paletteColor(palette, index & 0x7f);
  return changedFill({
    patternType: flags & 0x00010000 ? "solid" : patternName(pattern),
    fgColor: color(colors, 0x00020000),
    bgColor: color(colors >> 7, 0x00040000),
  });
}
