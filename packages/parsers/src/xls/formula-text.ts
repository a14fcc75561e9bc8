// Formulas are stored as they are calculated: operands first. Here they become text again, as
// newer files hold it, for those who compute them.

import { columnName } from "@orvane/core/formulas/column-names";
import { type CellPlace, LAST_COLUMN, LAST_ROW } from "@orvane/core/formulas/formula-tree";
import { quotedSheet } from "@orvane/core/formulas/sheet-names";
import { storedFunction } from "./stored-functions.ts";
import { RecordReader } from "./xls-records.ts";
import { readText, type TextEdition } from "./xls-text.ts";

export interface FormulaSurroundings {
  readonly edition: TextEdition;
  /** The cell for which the formula is written. */
  readonly origin: CellPlace;
  /** Names may lead from there to another sheet in steps. */
  readonly isNamed?: boolean;
  /** The name of a sheet, by the number that references have for it. */
  readonly sheetName: (place: number) => string | undefined;
  /** Defined names count from 1. */
  readonly definedName: (place: number) => string | undefined;
  /** The name of an add-in's function, for example. */
  readonly externalName: (place: number, index: number) => string | undefined;
}

/** How tightly an operation holds its operands: those that hold them less need brackets. */
const rank = { compare: 1, join: 2, add: 3, multiply: 4, power: 5, percent: 6, sign: 7, whole: 8 };

const operators: Readonly<Record<number, readonly [sign: string, rank: number]>> = {
  3: ["+", rank.add],
  4: ["-", rank.add],
  5: ["*", rank.multiply],
  6: ["/", rank.multiply],
  7: ["^", rank.power],
  8: ["&", rank.join],
  9: ["<", rank.compare],
  10: ["<=", rank.compare],
  11: ["=", rank.compare],
  12: [">=", rank.compare],
  13: [">", rank.compare],
  14: ["<>", rank.compare],
};

const token = {
  plus: 0x12,
  minus: 0x13,
  percent: 0x14,
  brackets: 0x15,
  leftOut: 0x16,
  text: 0x17,
  hint: 0x19,
  boolean: 0x1d,
  wholeNumber: 0x1e,
  number: 0x1f,
  // These come in three classes, which differ by their upper bits.
  call: 0x21,
  callWithCount: 0x22,
  name: 0x23,
  cell: 0x24,
  area: 0x25,
  movingCell: 0x2c,
  movingArea: 0x2d,
  externalName: 0x39,
  sheetCell: 0x3a,
  sheetArea: 0x3b,
} as const;

/** Functions without a number have this one. Their name is the first operand. */
const NAMED_FUNCTION = 255;

/** Formulas that would be longer are not worth it. */
const MOST_LETTERS = 8192;

interface Part {
  readonly text: string;
  readonly rank: number;
}

/** Takes the last parts, if there are so many. */
type Take = (count: number) => readonly Part[] | undefined;

/** Undefined where it holds something that can't be computed. */
export function formulaText(
  formula: Uint8Array,
  surroundings: FormulaSurroundings,
): string | undefined {
  const reader = new RecordReader({ data: formula, rest: [] });
  const parts: Part[] = [];
  const take: Take = (count) => (count > parts.length ? undefined : parts.splice(-count, count));
  while (!reader.isAtEnd) {
    const stored = reader.u8();
    const kind = stored < 0x20 ? stored : (stored & 0x1f) | 0x20;
    const operand = readOperand(kind, reader, surroundings) ?? readCall(kind, reader, take);
    const read =
      operand === undefined ? operation(kind, take) : { text: operand, rank: rank.whole };
    if (read === undefined || read.text.length > MOST_LETTERS) return undefined;
    if (read.text !== "") parts.push(read);
  }
  return parts.length === 1 ? parts[0]?.text : undefined;
}

/** The author's own brackets are stored, but some programs leave them out. */
function operation(kind: number, take: Take): Part | undefined {
  const held = (part: Part, least: number) => (part.rank < least ? `(${part.text})` : part.text);
  const operator = operators[kind];
  if (operator) {
    const [sign, own] = operator;
    const [left, right] = take(2) ?? [];
    return left && right && { text: held(left, own) + sign + held(right, own + 1), rank: own };
  }
  const isKnown = kind >= token.plus && kind <= token.brackets;
  const [part] = (isKnown && take(1)) || [];
  if (!part) return undefined;
  switch (kind) {
    case token.percent:
      return { text: `${held(part, rank.percent)}%`, rank: rank.percent };
    case token.brackets:
      return { text: `(${part.text})`, rank: rank.whole };
    default:
      return { text: (kind === token.plus ? "+" : "-") + held(part, rank.sign), rank: rank.sign };
  }
}

/** Empty where nothing is added; a left out operand is a blank. */
function readCall(kind: number, reader: RecordReader, take: Take): string | undefined {
  switch (kind) {
    case token.hint: {
      const hint = reader.u8();
      const value = reader.u16();
      if (hint & 0x04) reader.skip(2 * (value + 1));
      return hint & 0x10 ? wrapped("SUM(", take(1), ")") : "";
    }
    case token.call: {
      const known = storedFunction(reader.u16());
      if (known?.count === undefined) return undefined;
      return wrapped(`${known.name}(`, known.count === 0 ? [] : take(known.count), ")");
    }
    case token.callWithCount: {
      const count = reader.u8() & 0x7f;
      const number = reader.u16() & 0x7fff;
      if (number === NAMED_FUNCTION) {
        const [name, ...given] = take(count) ?? [];
        return name && wrapped(`${name.text}(`, given, ")");
      }
      const known = storedFunction(number);
      return known && wrapped(`${known.name}(`, count === 0 ? [] : take(count), ")");
    }
    default:
      return undefined;
  }
}

const wrapped = (before: string, parts: readonly Part[] | undefined, after: string) =>
  parts && `${before}${parts.map(({ text }) => text).join(",")}${after}`;

function readOperand(
  kind: number,
  reader: RecordReader,
  { edition, origin, isNamed, sheetName, definedName, externalName }: FormulaSurroundings,
): string | undefined {
  const { isOlder } = edition;
  const cells = (count: 1 | 2, moves = false) =>
    readPlaces(reader, count, isOlder, moves ? origin : undefined);
  switch (kind) {
    case token.leftOut:
      return " ";
    case token.text:
      return `"${readText(reader, edition, 1).text.replaceAll('"', '""')}"`;
    case token.boolean:
      return reader.u8() ? "TRUE" : "FALSE";
    case token.wholeNumber:
      return String(reader.u16());
    case token.number:
      return String(reader.float());
    case token.name: {
      const name = definedName(reader.u16());
      reader.skip(isOlder ? 12 : 2);
      return name;
    }
    case token.externalName: {
      if (isOlder) return undefined;
      const name = externalName(reader.u16(), reader.u16());
      reader.skip(2);
      return name;
    }
    case token.cell:
      return cells(1);
    case token.area:
      return cells(2);
    case token.movingCell:
      return cells(1, true);
    case token.movingArea:
      return cells(2, true);
    case token.sheetCell:
    case token.sheetArea: {
      if (isOlder) return undefined;
      const sheet = sheetName(reader.u16());
      const place = cells(kind === token.sheetCell ? 1 : 2, isNamed);
      return sheet === undefined ? undefined : `${quotedSheet(sheet)}!${place}`;
    }
    default:
      return undefined;
  }
}

/** Those that move are stored as steps from the cell that asks. */
function readPlaces(
  reader: RecordReader,
  count: 1 | 2,
  isOlder: boolean,
  origin: CellPlace | undefined,
): string {
  const firstRow = reader.u16();
  const lastRow = count === 2 ? reader.u16() : 0;
  const readColumn = () => (isOlder ? reader.u8() : reader.u16());
  const first = placeOf(firstRow, readColumn(), isOlder, origin);
  return count === 1 ? first : `${first}:${placeOf(lastRow, readColumn(), isOlder, origin)}`;
}

function placeOf(
  row: number,
  column: number,
  isOlder: boolean,
  origin: CellPlace | undefined,
): string {
  // The signs stand before the row in the older edition, and before the column since.
  const flags = isOlder ? row : column;
  const [down, across] = [isOlder ? row & 0x3fff : row, column & 0xff];
  const [movesDown, movesAcross] = [(flags & 0x8000) !== 0, (flags & 0x4000) !== 0];
  const rowBits = isOlder ? 14 : 16;
  const ownRow =
    origin && movesDown ? around(origin.row + signed(down, rowBits), LAST_ROW) : down + 1;
  const ownColumn =
    origin && movesAcross ? around(origin.column + signed(across, 8), LAST_COLUMN) : across + 1;
  return `${movesAcross ? "" : "$"}${columnName(ownColumn)}${movesDown ? "" : "$"}${ownRow}`;
}

const signed = (value: number, bits: number) => (value << (32 - bits)) >> (32 - bits);
const around = (place: number, count: number) => ((place - 1 + count) % count) + 1;
