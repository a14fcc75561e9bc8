// The rows of a sheet. Their records usually stand row by row, but programs that write
// column by column exist; so the places of all cells are sorted by their rows first.

import { TWIPS_PER_POINT } from "@orvane/core/drawingml/emu";
import { getOrMake } from "@orvane/core/get-or-make";
import type { CellRange, CellValue, SheetCell, SheetRow } from "@orvane/core/models/workbook";
import { viewOf } from "../compound/byte-view.ts";
import { isNothing } from "../xlsx/gathered-formulas.ts";
import { heightWithin } from "../xlsx/sheet-measures.ts";
import { formulaText } from "./formula-text.ts";
import type { XlsGlobals } from "./xls-globals.ts";
import { placesOfSheet, RecordReader, recordAt, recordType } from "./xls-records.ts";
import { readFontChanges, readText, richText, type TextEdition } from "./xls-text.ts";

const cellTypes: ReadonlySet<number> = new Set([
  ...[recordType.blank, recordType.manyBlanks, recordType.number, recordType.shortNumber],
  ...[recordType.manyNumbers, recordType.label, recordType.richLabel, recordType.sharedLabel],
  ...[recordType.booleanOrError, recordType.formula],
  ...[recordType.formulaOfThird, recordType.formulaOfFourth],
]);

export const LAST_XLS_COLUMN = 256;

type RowFacts = Omit<SheetRow, "index" | "cells">;

/** The places of formulas that several cells have, by the first of these cells. */
type CommonFormulas = Map<number, number>;

/** Reads the row and the column that stand there. Older editions have a single byte for columns. */
const commonKey = (bytes: Uint8Array, at: number) =>
  ((bytes[at]! | (bytes[at + 1]! << 8)) << 8) | bytes[at + 2]!;

type RowChange = (rows: Iterable<SheetRow>) => Iterable<SheetRow>;

/** A sheet's cells by their rows. Nothing of a cell is read before its row is asked for. */
export class XlsCells {
  readonly #facts = new Map<number, RowFacts>();
  readonly #places = new Map<number, number[]>();
  readonly #commonFormulas: CommonFormulas = new Map();
  readonly #known = new Map<number, ReadonlyMap<number, SheetCell>>();
  readonly #stream: Uint8Array;
  readonly #globals: XlsGlobals;
  readonly #withResults: RowChange;

  /** `start` is behind the record that begins the sheet. */
  constructor(stream: Uint8Array, start: number, globals: XlsGlobals, withResults: RowChange) {
    this.#stream = stream;
    this.#globals = globals;
    this.#withResults = withResults;
    let lastRow = -1;
    let lastCell = 0;
    let last: number[] = [];
    for (const { type, at } of placesOfSheet(stream, start)) {
      const row = stream[at + 4]! | (stream[at + 5]! << 8);
      if (type === recordType.row) {
        const record = recordAt(stream, at);
        if (record) this.#facts.set(row, readRowFacts(new RecordReader(record), globals));
      }
      if (type === recordType.sharedFormula || type === recordType.arrayFormula)
        this.#commonFormulas.set(commonKey(stream, lastCell + 4), at);
      if (!cellTypes.has(type)) continue;
      lastCell = at;
      if (row !== lastRow) {
        lastRow = row;
        last = getOrMake(this.#places, row, () => []);
      }
      last.push(at);
    }
  }

  rows(): Iterable<SheetRow> {
    return this.#withResults(this.storedRows());
  }

  /** Some of their formulas may lack results. */
  *storedRows(): Generator<SheetRow, void> {
    const all = new Set([...this.#facts.keys(), ...this.#places.keys()]);
    for (const row of Uint16Array.from(all).sort()) yield this.#rowAt(row + 1);
  }

  /** Counts from 1. */
  #rowAt(index: number): SheetRow {
    const cells = (this.#places.get(index - 1) ?? [])
      .flatMap((at) => readCells(this.#stream, at, this.#globals, this.#commonFormulas))
      .filter(({ col }) => col <= LAST_XLS_COLUMN);
    return { index, height: null, ...this.#facts.get(index - 1), cells };
  }

  /** Some ask for the same rows again and again, which are remembered for them. */
  cellAt(row: number, column: number): SheetCell | undefined {
    const cells = getOrMake(this.#known, row, () => {
      const [read] = this.#withResults([this.#rowAt(row)]);
      return new Map(read?.cells.map((cell) => [cell.col, cell]));
    });
    return cells.get(column);
  }

  /** Points; undefined where the row is as high as most. */
  heightOf(index: number): number | undefined {
    const facts = this.#facts.get(index - 1);
    return facts?.hidden ? 0 : (facts?.height ?? undefined);
  }

  isHidden(index: number): boolean {
    return this.#facts.get(index - 1)?.hidden ?? false;
  }
}

/** Programs that don't know how high texts are write this many twips for every row. */
const UNMEASURED_HEIGHT = 255;

function readRowFacts(reader: RecordReader, { hasMeasuredRows }: XlsGlobals): RowFacts {
  reader.skip(6);
  const height = reader.u16();
  reader.skip(4);
  const flags = reader.u32();
  const styleIndex = flags & 0x80 ? (flags >> 16) & 0xfff : 0;
  const isUsual = (height & 0x8000) !== 0;
  const isChosen = (flags & 0x40) !== 0;
  const isMeasured = hasMeasuredRows || height !== UNMEASURED_HEIGHT;
  return {
    height: isUsual || !(isChosen || isMeasured) ? null : heightWithin(height / TWIPS_PER_POINT),
    ...((flags & 0x20) !== 0 && { hidden: true }),
    ...(styleIndex !== 0 && { styleIndex }),
  };
}

function readCells(
  stream: Uint8Array,
  at: number,
  { edition, fontOf, formulaNames, wantsResults, keepsFormulas }: XlsGlobals,
  commonFormulas: CommonFormulas,
): SheetCell[] {
  const record = recordAt(stream, at);
  if (!record) return [];
  const reader = new RecordReader(record);
  const row = reader.u16() + 1;
  const first = reader.u16() + 1;
  const cell = (col: number, styleIndex: number, value: CellValue): SheetCell => ({
    row,
    col,
    value,
    ...(styleIndex !== 0 && { styleIndex }),
  });
  const empty: CellValue = { type: "empty" };
  const number = (value: number): CellValue => ({ type: "number", number: value });
  /** The last column stands at the end. */
  const count = (bytes: number) => Math.floor((record.data.length - 6) / bytes);
  const many = (bytes: number, read: () => CellValue) =>
    Array.from({ length: count(bytes) }, (_, index) => cell(first + index, reader.u16(), read()));
  switch (record.type) {
    case recordType.manyBlanks:
      return many(2, () => empty);
    case recordType.manyNumbers:
      return many(6, () => number(shortNumber(reader.u32())));
  }
  const style = reader.u16();
  const one = (value: CellValue) => [cell(first, style, value)];
  switch (record.type) {
    case recordType.number:
      return one(finite(reader.float()));
    case recordType.shortNumber:
      return one(number(shortNumber(reader.u32())));
    case recordType.sharedLabel:
      return one({ type: "shared", si: reader.u32() });
    case recordType.label:
      return one({ type: "text", text: readText(reader, edition, 2).text });
    case recordType.richLabel: {
      const { text } = readText(reader, edition, 2);
      const size = edition.isOlder ? 1 : 2;
      const changes = readFontChanges(reader, size === 1 ? reader.u8() : reader.u16(), size);
      return one({ type: "text", ...richText({ text, changes }, fontOf) });
    }
    case recordType.booleanOrError: {
      const value = reader.u8();
      return one(reader.u8() === 0 ? { type: "boolean", boolean: value !== 0 } : errorOf(value));
    }
    case recordType.blank:
      return one(empty);
    default: {
      const value = readResult(reader, () => textBehind(stream, record.end, edition));
      const isOpen = wantsResults && isNothing(value);
      const surroundings = { ...formulaNames, origin: { row, column: first } };
      reader.skip(6);
      const own = reader.bytes(reader.u16());
      const common = own[0] === IN_FIRST_CELL ? commonFormulas.get(commonKey(own, 1)) : undefined;
      const { tokens, array } =
        common === undefined ? { tokens: own } : readCommonFormula(stream, common);
      const isFurther = array && !(array.startRow === row && array.startCol === first);
      const isUsed = isOpen || keepsFormulas || isAskedFor(tokens, wantsResults);
      const formula = isUsed && !isFurther ? formulaText(tokens, surroundings) : undefined;
      return [
        {
          ...cell(first, style, value),
          ...(formula && { formula }),
          ...(isOpen && array && { arrayRange: array }),
        },
      ];
    }
  }
}

/** The only token of formulas that are written behind another cell's. */
const IN_FIRST_CELL = 0x01;

interface CommonFormula {
  readonly tokens: Uint8Array;
  /** The cells that it fills as a whole. Others have it each for themselves. */
  readonly array?: CellRange;
}

function readCommonFormula(stream: Uint8Array, at: number): CommonFormula {
  const record = recordAt(stream, at);
  if (!record) return { tokens: new Uint8Array() };
  const reader = new RecordReader(record);
  const [startRow, endRow] = [reader.u16() + 1, reader.u16() + 1];
  const [startCol, endCol] = [reader.u8() + 1, reader.u8() + 1];
  const isArray = record.type === recordType.arrayFormula;
  reader.skip(isArray ? 6 : 2);
  const tokens = reader.bytes(reader.u16());
  return isArray ? { tokens, array: { startRow, endRow, startCol, endCol } } : { tokens };
}

/** How a call with a counted number of operands ends that makes a link. */
const LINKING_CALL = 0x0167;
/** How one ends that makes a subtotal, which others leave out. */
const TOTALLING_CALL = 0x0158;

/** Most others are not worth their text. */
function isAskedFor(formula: Uint8Array, wantsResults: boolean): boolean {
  const hasCall = (call: number) =>
    formula.some((byte, at) => byte === (call & 0xff) && formula[at + 1] === call >> 8);
  return hasCall(LINKING_CALL) || (wantsResults && hasCall(TOTALLING_CALL));
}

function finite(number: number): CellValue {
  return Number.isFinite(number) ? { type: "number", number } : errorOf(0x24);
}

/** 30 bits of a whole number or of a fraction's upper half, and perhaps a hundredth of it. */
function shortNumber(stored: number): number {
  const bits = stored & ~3;
  const value = stored & 2 ? bits >> 2 : fractionOf(bits);
  return stored & 1 ? value / 100 : value;
}

const halves = new DataView(new ArrayBuffer(8));

function fractionOf(upperHalf: number): number {
  halves.setUint32(4, upperHalf, true);
  return halves.getFloat64(0, true);
}

const errors: Readonly<Record<number, string>> = {
  0: "#NULL!",
  7: "#DIV/0!",
  15: "#VALUE!",
  23: "#REF!",
  29: "#NAME?",
  36: "#NUM!",
  42: "#N/A",
};

function errorOf(code: number): CellValue {
  return { type: "error", error: errors[code] ?? "#N/A" };
}

/** What a formula came to when the file was saved. What is no number is marked at its end. */
function readResult(reader: RecordReader, text: () => string): CellValue {
  const stored = reader.bytes(8);
  if (stored.length < 8) return { type: "empty" };
  const value = stored[2]!;
  if (stored[6] !== 0xff || stored[7] !== 0xff) return finite(viewOf(stored).getFloat64(0, true));
  switch (stored[0]) {
    case 0:
      return { type: "text", text: text() };
    case 1:
      return { type: "boolean", boolean: value !== 0 };
    case 2:
      return errorOf(value);
    default:
      return { type: "text", text: "" };
  }
}

/** Shared formulas may stand between a formula and its text. */
const MOST_RECORDS_BETWEEN = 2;

function textBehind(stream: Uint8Array, end: number, edition: TextEdition): string {
  let at = end;
  for (let passed = 0; passed <= MOST_RECORDS_BETWEEN; passed++) {
    const record = recordAt(stream, at);
    if (!record || cellTypes.has(record.type)) return "";
    if (record.type === recordType.formulaText) {
      return readText(new RecordReader(record), edition, 2).text;
    }
    at = record.end;
  }
  return "";
}
