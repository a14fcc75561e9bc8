// The looks that cells choose from by number. Each cell format holds its own lines and
// ground here; equal ones become one.

import { TWIPS_PER_POINT } from "@orvane/core/drawingml/emu";
import { cjkLanguageOfCharset } from "@orvane/core/fonts/cjk-language";
import type {
  CellBorder,
  CellBorders,
  CellFill,
  CellFont,
  CellFormat,
  CellSide,
  WorkbookStyles,
} from "@orvane/core/models/workbook";
import { plainBorders, plainFill, plainFont, plainFormat } from "../xlsx/cell-styles.ts";
import type { ExactColors } from "./exact-colors.ts";
import { type Palette, paletteColor } from "./xls-colors.ts";
import { RecordReader, type XlsRecord } from "./xls-records.ts";
import { readText, type TextEdition } from "./xls-text.ts";

/** The records are kept as they are found in the stream: colours are known once the palette is. */
export interface StyleRecords {
  /**
   * In stored order, since formats name fonts by number; see fontPlace.
   */
  readonly fonts: readonly XlsRecord[];
  /**
   * One for each cell format. The position is the number by which cells choose it, and also the
   * key into exactColors.
   */
  readonly formats: readonly XlsRecord[];
  readonly numberFormats: readonly XlsRecord[];
  readonly palette: Palette;
  readonly edition: TextEdition;
  /** Colours go by the places of the formats. */
  readonly exactColors: ReadonlyMap<number, ExactColors>;
}

/**
 * Weights are stored as numbers, not as a flag: 700 is bold, 400 is not.
 */
export const BOLD_WEIGHT = 600;

/**
 * The position is the stored number. A number beyond the list counts as baseline.
 */
const placesOfLetters = ["baseline", "superscript", "subscript"] as const;

/**
 * Gives one font for each record, without merging equal ones, so that positions still match the
 * stored numbers. The reader only moves forward: the fields must be read in this order, and the
 * skipped bytes must stay skipped.
 */
export function readFonts({ fonts, palette, edition }: StyleRecords): readonly CellFont[] {
  return fonts.map((record): CellFont => {
    const reader = new RecordReader(record);
    // Stored in twentieths of a point: 220 gives 11. A size of 0 is replaced by the plain font's
    // below.
    const size = reader.u16() / TWIPS_PER_POINT;
    const flags = reader.u16();
    const color = paletteColor(palette, reader.u16());
    const bold = reader.u16() >= BOLD_WEIGHT;
    const vertAlign = placesOfLetters[reader.u16()] ?? "baseline";
    // The low four bits tell one line from two, so 2 and 0x22 both have two lines, while 0x21 has
    // one.
    const underline = reader.u8();
    reader.skip(1);
    const cjkLanguage = cjkLanguageOfCharset(reader.u8());
    reader.skip(1);
    const { text: name } = readText(reader, edition, 1);
    return {
      bold,
      italic: (flags & 0x2) !== 0,
      underline: underline !== 0,
      ...(hasTwoLines(underline) && { hasTwoUnderlines: true }),
      strike: (flags & 0x8) !== 0,
      size: size || plainFont.size,
      color,
      name: name || plainFont.name,
      ...(cjkLanguage && { cjkLanguage }),
      vertAlign,
    };
  });
}

/** Lines may be as long as the cell is wide: these kinds have a bit of their own. */
export const hasTwoLines = (underline: number) => (underline & 0xf) === 2;

/** No font goes by number 4: the fifth one is number 5. */
export function fontPlace(index: number): number {
  // Number 3 stays at place 3, number 6 is found at place 5.
  return index > 4 ? index - 1 : index;
}

/**
 * Keeps one cell format for each record, equal or not, because cells refer to them by position.
 * Fills and borders are merged instead, and each format receives the number of its own.
 */
export function readXlsStyles(
  records: StyleRecords,
  fonts: readonly CellFont[],
): Omit<WorkbookStyles, "dxfs"> {
  const { formats, numberFormats, palette, edition, exactColors } = records;
  // All fonts go in first and unmerged, so stored places remain valid. Fonts with an exact colour
  // are appended behind them.
  const allFonts = new Numbered<CellFont>(...(fonts.length > 0 ? fonts : [plainFont]));
  const fills = new Numbered<CellFill>(plainFill);
  const borders = new Numbered<CellBorders>(plainBorders);
  const cellXfs = formats.map((record, place): CellFormat => {
    const reader = new RecordReader(record);
    const stored = fontPlace(reader.u16());
    const numFmtId = reader.u16();
    reader.skip(2);
    // Both readers go on from here, behind the font, the number format and two skipped bytes; only
    // the layout of what follows differs by edition.
    const look = edition.isOlder ? readOlderLook(reader) : readLook(reader);
    const exact = exactColors.get(place) ?? {};
    const font = fonts[stored];
    // The stored font serves unless an exact colour differs from its own. Without a font at that
    // place there is nothing to copy, and a copy would hold a colour and nothing else.
    const isExact = !font || !exact.text || exact.text === font.color;
    return {
      fontId: isExact ? stored : allFonts.numberOf({ ...font, color: exact.text }),
      numFmtId,
      ...look.alignment,
      fillId: fills.numberOf(fillOf(look, palette, exact)),
      borderId: borders.numberOf(bordersOf(look.lines, palette, exact)),
    };
  });
  // A workbook without formats still gets a plain one, so that format 0 exists.
  return {
    fonts: allFonts.all,
    fills: fills.all,
    borders: borders.all,
    cellXfs: cellXfs.length > 0 ? cellXfs : [{ ...plainFormat }],
    numFmts: numberFormats.map((record) => {
      const reader = new RecordReader(record);
      const numFmtId = reader.u16();
      return { numFmtId, formatCode: readText(reader, edition, edition.isOlder ? 1 : 2).text };
    }),
  };
}

/**
 * A list in which equal items share a number. Equality is that of the JSON text, so items must be
 * built with their properties in the same order or they count as different.
 */
class Numbered<Item> {
  readonly all: Item[];
  readonly #numbers = new Map<string, number>();

  constructor(...first: Item[]) {
    this.all = first;
    // Equal items among the first ones all stay in the list; numberOf then answers with the last
    // of them.
    for (const [number, item] of first.entries()) this.#numbers.set(JSON.stringify(item), number);
  }

  numberOf(item: Item): number {
    const key = JSON.stringify(item);
    const known = this.#numbers.get(key);
    // Compared with undefined because 0 is a valid number.
    if (known !== undefined) return known;
    this.#numbers.set(key, this.all.length);
    return this.all.push(item) - 1;
  }
}

type Alignment = Omit<CellFormat, "fontId" | "fillId" | "borderId" | "numFmtId">;

/** Numbers of colours, patterns and line styles. */
interface StoredLook {
  readonly alignment: Alignment;
  readonly pattern: number;
  readonly front: number;
  readonly back: number;
  readonly lines: StoredLines;
}

type StoredLine = readonly [style: number, color: number];
/**
 * The older edition's reader gives no diagonals, so both may be missing.
 */
type StoredLines = { readonly [Side in CellSide]: StoredLine } & {
  readonly falling?: StoredLine;
  readonly rising?: StoredLine;
};

/**
 * The position is the stored number, and 0 stands for no alignment of its own.
 */
const across = [
  ...[null, "left", "center", "right", "fill", "justify", "centerContinuous", "distributed"],
];
const down = ["top", "center", "bottom", "justify", "distributed"];

/**
 * One byte holds all three: bits 0 to 2 across, bit 3 wrapping, bits 4 to 6 down. 0x1A gives
 * center, wrapped, center.
 */
function alignmentOf(value: number): Pick<Alignment, "alignH" | "alignV" | "wrapText"> {
  return {
    alignH: across[value & 7] ?? null,
    alignV: down[(value >> 4) & 7] ?? null,
    wrapText: (value & 8) !== 0,
  };
}

function readLook(reader: RecordReader): StoredLook {
  const alignment = alignmentOf(reader.u8());
  const textRotation = reader.u8();
  // Holds three things: 0x52 is an indent of 2, shrinking to fit, and reading order 1.
  const place = reader.u8();
  reader.skip(1);
  const sides = reader.u32();
  // The pattern is in the top six bits. The unsigned shift below keeps it from turning negative
  // when the highest bit is set.
  const ends = reader.u32();
  // Seven bits for each colour: 0x20C0 gives 64 in front and 65 behind.
  const colors = reader.u16();
  return {
    alignment: {
      ...alignment,
      ...(textRotation && { textRotation }),
      ...((place & 0xf) !== 0 && { indent: place & 0xf }),
      ...((place & 0x10) !== 0 && { shrinkToFit: true }),
      ...(place >> 6 !== 0 && { readingOrder: place >> 6 }),
    },
    pattern: ends >>> 26,
    front: colors & 0x7f,
    back: (colors >> 7) & 0x7f,
    lines: storedLines(sides, ends),
  };
}

/**
 * Styles take four bits each in the low half of the first number, colours seven bits each. With
 * sides at 0x00400001, the left line has style 1 and colour 64. Both diagonals share one style and
 * colour; the two highest bits of the first number tell which of them are drawn.
 */
export function storedLines(sides: number, ends: number): StoredLines {
  const diagonal = [(ends >> 21) & 0xf, (ends >> 14) & 0x7f] as const;
  return {
    left: [sides & 0xf, (sides >> 16) & 0x7f],
    right: [(sides >> 4) & 0xf, (sides >> 23) & 0x7f],
    top: [(sides >> 8) & 0xf, ends & 0x7f],
    bottom: [(sides >> 12) & 0xf, (ends >> 7) & 0x7f],
    ...(sides & 0x40000000 && { falling: diagonal }),
    ...(sides & 0x80000000 && { rising: diagonal }),
  };
}

/** Letters stacked, and turned up or down. */
const olderTurns = [0, 255, 90, 180];

/**
 * Line styles have only three bits here, and the bottom line is kept with the ground instead of
 * the other sides.
 */
function readOlderLook(reader: RecordReader): StoredLook {
  const alignment = alignmentOf(reader.u8());
  // The mask keeps the number within the four turns. A turn of 0 is left out of the alignment.
  const textRotation = olderTurns[reader.u8() & 3];
  const ground = reader.u32();
  const sides = reader.u32();
  return {
    alignment: { ...alignment, ...(textRotation && { textRotation }) },
    pattern: (ground >> 16) & 0x3f,
    front: ground & 0x7f,
    back: (ground >> 7) & 0x7f,
    lines: {
      left: [(sides >> 3) & 7, (sides >> 16) & 0x7f],
      right: [(sides >> 6) & 7, (sides >> 23) & 0x7f],
      top: [sides & 7, (sides >> 9) & 0x7f],
      bottom: [(ground >> 22) & 7, ground >>> 25],
    },
  };
}

/**
 * The order is the file's numbering: 1 is solid, 17 is gray125. Moving a name would change the
 * fills of all that follow.
 */
const patterns = `none solid mediumGray darkGray lightGray darkHorizontal darkVertical darkDown
darkUp darkGrid darkTrellis lightHorizontal lightVertical lightDown lightUp lightGrid
lightTrellis gray125 gray0625`.split(/\s+/);

/**
 * Six bits allow numbers up to 63; those beyond the list mean no pattern.
 */
export function patternName(pattern: number): string {
  return patterns[pattern] ?? "none";
}

/**
 * An exact colour wins over the palette's. A solid ground shows only its front colour, so the back
 * one is dropped, and solid fills that differ in nothing else become one.
 */
function fillOf(
  { pattern, front, back }: StoredLook,
  palette: Palette,
  exact: ExactColors,
): CellFill {
  const patternType = patternName(pattern);
  if (patternType === "none") return plainFill;
  return {
    patternType,
    fgColor: exact.front ?? paletteColor(palette, front),
    bgColor: patternType === "solid" ? null : (exact.back ?? paletteColor(palette, back)),
  };
}

/**
 * Also in stored order, from 1 for thin to 13 for slantDashDot. The numbers 14 and 15 fit into
 * four bits but have no name, and so draw no line.
 */
const lineStyles = `none thin medium dashed dotted thick double hair mediumDashed dashDot
mediumDashDot dashDotDot mediumDashDotDot slantDashDot`.split(/\s+/);

export function bordersOf(
  lines: StoredLines,
  palette: Palette,
  exact: ExactColors = {},
): CellBorders {
  // A missing diagonal counts as style 0 and gives null, like any side without a line.
  const side = (part: keyof ExactColors, line: StoredLine = [0, 0]): CellBorder | null => {
    const [number, color] = line;
    const style = lineStyles[number];
    if (number === 0 || !style) return null;
    return { style, color: exact[part] ?? paletteColor(palette, color) };
  };
  // Both diagonals take the same exact colour. They are left out when not drawn, whereas the four
  // sides are present as null.
  const [falling, rising] = [side("diagonal", lines.falling), side("diagonal", lines.rising)];
  return {
    left: side("left", lines.left),
    right: side("right", lines.right),
    top: side("top", lines.top),
    bottom: side("bottom", lines.bottom),
    ...(falling && { falling }),
    ...(rising && { rising }),
  };
}
