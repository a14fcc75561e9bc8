// What all sheets of a workbook share stands at the beginning of its stream, and names the
// places where the sheets begin.

import { getOrMake } from "@orvane/core/get-or-make";
import { joinBytes } from "@orvane/core/join-bytes";
import type {
  CellFont,
  NamedFormula,
  RichText,
  SheetRef,
  WorkbookStyles,
} from "@orvane/core/models/workbook";
import { viewOf } from "../compound/byte-view.ts";
import { codePageDecoder } from "../source/code-pages.ts";
import { CellColors } from "../xlsx/cell-colors.ts";
import { readExactColors } from "./exact-colors.ts";
import type { FormulaSurroundings } from "./formula-text.ts";
import { isOfBooks, readReferencePlaces } from "./reference-places.ts";
import { readWorkbookTheme } from "./workbook-theme.ts";
import { type Palette, readPalette } from "./xls-colors.ts";
import { namedFormulas, readStoredName } from "./xls-names.ts";
import { RecordReader, recordType, wholeData, type XlsRecord, xlsRecords } from "./xls-records.ts";
import { fontPlace, readFonts, readXlsStyles } from "./xls-styles.ts";
import { readText, richText, type TextEdition } from "./xls-text.ts";

export interface StoredSheet extends SheetRef {
  readonly at: number;
  /** The place among all that the workbook lists, also those that are not shown. */
  readonly place: number;
  /** It has no cells: one chart fills it. */
  readonly isChart: boolean;
}

export interface XlsGlobals {
  readonly edition: TextEdition;
  readonly sheets: readonly StoredSheet[];
  readonly activeSheet: number;
  readonly date1904: boolean;
  /**
   * No recent program has computed the formulas. Those that only change cells leave a 0 where a
   * result is to be found, and today's spreadsheets compute such a workbook when they open it.
   */
  readonly wantsResults: boolean;
  /** All of them are wanted as texts, and not only those that are computed. */
  readonly keepsFormulas: boolean;
  /** Programs that say how they compute draw sheets, too. Others may not know how high texts are. */
  readonly hasMeasuredRows: boolean;
  readonly palette: Palette;
  /** The colours of the theme. */
  readonly colors: CellColors;
  readonly fontOf: (index: number) => CellFont | undefined;
  readonly styles: Omit<WorkbookStyles, "dxfs">;
  readonly sharedStrings: readonly RichText[];
  readonly drawingGroup: Uint8Array | undefined;
  /** The sheets that references name by number; none for those of other workbooks. */
  readonly namedSheets: readonly (number | undefined)[];
  /** What formulas need to become text. */
  readonly formulaNames: Omit<FormulaSurroundings, "origin">;
  readonly names: readonly NamedFormula[];
}

const NEWER_EDITION = 0x0600;

function editionOf(stream: Uint8Array): number {
  const [beginning] = xlsRecords(stream);
  const isWorkbook = beginning?.type === recordType.beginning && beginning.data.length >= 4;
  return isWorkbook ? viewOf(beginning.data).getUint16(0, true) : 0;
}

export function readGlobals(stream: Uint8Array, keepsFormulas: boolean): XlsGlobals {
  const records = new Map<number, XlsRecord[]>();
  const ofBooks: XlsRecord[] = [];
  for (const record of xlsRecords(stream)) {
    if (record.type === recordType.end) break;
    if (isOfBooks(record)) ofBooks.push(record);
    getOrMake(records, record.type, () => []).push(record);
  }
  const all = (type: number) => records.get(type) ?? [];
  const first = (type: number) => {
    const [record] = all(type);
    return record && new RecordReader(record);
  };

  const edition = {
    isOlder: editionOf(stream) < NEWER_EDITION,
    decode: codePageDecoder(first(recordType.codePage)?.u16() ?? 0),
  };
  const storedPalette = first(recordType.palette);
  const palette = storedPalette ? readPalette(storedPalette) : [];
  const theme = readWorkbookTheme(all(recordType.theme)[0]);
  const colors = new CellColors(theme, undefined);
  const styles = {
    fonts: all(recordType.font),
    formats: all(recordType.cellFormat),
    numberFormats: all(recordType.numberFormat),
    exactColors: readExactColors(
      all(recordType.cellFormat),
      all(recordType.formatAddition),
      first(recordType.formatChecksum),
      colors,
    ),
    palette,
    edition,
  };
  const fonts = readFonts(styles);
  const fontOf = (index: number) => fonts[fontPlace(index)];
  const view = first(recordType.window);
  view?.skip(10);
  const drawingGroup = all(recordType.drawingGroup);
  const sheets = readSheets(all(recordType.sheet), edition);
  const places = readReferencePlaces(ofBooks, first(recordType.externalSheets), edition);
  const namedSheets = places.map(({ sheet }) => sheet);
  const storedNames = all(recordType.definedName).map((record) => readStoredName(record, edition));
  const formulaNames = {
    edition,
    sheetName: (index: number) => sheets.find(({ place }) => place === namedSheets[index])?.name,
    definedName: (index: number) => storedNames[index - 1]?.name,
    externalName: (place: number, index: number) => places[place]?.nameAt(index),
  };
  return {
    edition,
    palette,
    colors,
    fontOf,
    sheets,
    activeSheet: view?.u16() ?? 0,
    date1904: first(recordType.date1904)?.u16() === 1,
    wantsResults: calculationOf(first(recordType.calculation)) < TODAYS_CALCULATION,
    keepsFormulas,
    hasMeasuredRows: first(recordType.calculation) !== undefined,
    styles: readXlsStyles(styles, fonts),
    sharedStrings: all(recordType.sharedStrings).flatMap((record) =>
      readSharedStrings(new RecordReader(record), edition, fontOf),
    ),
    drawingGroup: drawingGroup.length > 0 ? joinBytes(drawingGroup.map(wholeData)) : undefined,
    namedSheets,
    formulaNames,
    names: namedFormulas(storedNames, formulaNames),
  };
}

/** Programs number their ways to compute, and name the one that was used last. */
const TODAYS_CALCULATION = 191_029;

function calculationOf(reader: RecordReader | undefined): number {
  reader?.skip(4);
  return reader?.u32() ?? 0;
}

const states = { 1: "hidden", 2: "veryHidden" } as const;
/** More than any window has room to name. */
const MOST_SHEETS = 10_000;
const sheetKind = { cells: 0, chart: 2 } as const;

function readSheets(records: readonly XlsRecord[], edition: TextEdition): StoredSheet[] {
  return records.slice(0, MOST_SHEETS).flatMap((record, index) => {
    const reader = new RecordReader(record);
    const at = reader.u32();
    const stateNumber = reader.u8() & 3;
    const state = stateNumber === 1 || stateNumber === 2 ? states[stateNumber] : undefined;
    const kind = reader.u8();
    const isChart = kind === sheetKind.chart;
    if (!isChart && kind !== sheetKind.cells) return [];
    const { text } = readText(reader, edition, 1);
    const name = text || `Sheet${index + 1}`;
    return [
      { at, place: index, isChart, name, sheetId: index + 1, rId: "", ...(state && { state }) },
    ];
  });
}

/** Each repeats a whole font; texts behind the last look like their cells. */
const MOST_FONT_CHANGES = 200_000;

function readSharedStrings(
  reader: RecordReader,
  edition: TextEdition,
  fontOf: XlsGlobals["fontOf"],
): RichText[] {
  reader.skip(4);
  const texts: RichText[] = [];
  let room = MOST_FONT_CHANGES;
  for (let left = reader.u32(); left > 0 && !reader.isAtEnd; left--) {
    const stored = readText(reader, edition, 2);
    room -= stored.changes.length;
    texts.push(room < 0 ? { text: stored.text } : richText(stored, fontOf));
  }
  return texts;
}
