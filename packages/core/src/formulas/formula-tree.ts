// A formula as it is written, taken apart: "=SUM(B2:B5)*1.2" is a product of a call and a
// number. Signs before a number count first, then shares, powers, and so on, as in every
// spreadsheet.

import { columnNumber } from "./column-names.ts";

export interface CellPlace {
  /** Columns count from 1, as rows do. */
  readonly column: number;
  readonly row: number;
}

/** What has no "$" before it moves along with the cell that the formula is copied to. */
export interface RangeCorner extends CellPlace {
  readonly isColumnFixed: boolean;
  readonly isRowFixed: boolean;
}

export interface FormulaRange {
  readonly kind: "range";
  /** The one with the lower numbers, as long as neither moves. */
  readonly from: RangeCorner;
  readonly to: RangeCorner;
  /** Another one than that of the formula, or the first and the last of several: "Jan:Dec". */
  readonly sheet?: string;
}

type Constant = number | string | boolean;

export type FormulaNode =
  | { readonly kind: "value"; readonly value: Constant | { readonly error: string } }
  /** A list that is written out row by row: "{1,2;3,4}". */
  | { readonly kind: "list"; readonly rows: readonly (readonly Constant[])[] }
  | FormulaRange
  /** The name that the workbook gives to a formula, behind its sheet where that is written. */
  | { readonly kind: "name"; readonly name: string }
  | {
      readonly kind: "call";
      readonly name: string;
      readonly given: readonly (FormulaNode | null)[];
    }
  | {
      readonly kind: "operation";
      readonly sign: string;
      readonly left: FormulaNode;
      readonly right: FormulaNode;
    };

/** The formula can't be understood; its text says why. */
export class FormulaTrouble extends Error {}

/** Whoever opens a file with such a formula sees an error, or hears that all of it is damaged. */
export class BrokenFormula extends FormulaTrouble {}

const token =
  /\s*(?:("(?:[^"]|"")*")|(#(?:N\/A|DIV\/0!|VALUE!|REF!|NAME\?|NUM!|NULL!))|(\{(?:"[^"]*"|[^"{}])*\})|('(?:[^'[\]]|'')+'!|(?:(?!\$?[A-Za-z]{1,3}\d+:)[\p{L}_][\p{L}\p{N}_.]*:)?[\p{L}_][\p{L}\p{N}_.]*!)|(\d+(?:\.\d*)?(?:[eE][+-]?\d+)?(?![\d:])|\.\d+)|(\$?[A-Za-z]{1,3}\$?\d{1,7}(?::\$?[A-Za-z]{1,3}\$?\d{1,7})?(?![\w.(])|\$?[A-Za-z]{1,3}:\$?[A-Za-z]{1,3}(?![\w.(])|\$?\d{1,7}:\$?\d{1,7}(?![\w.(]))|([\p{L}_][\p{L}\p{N}_.]*)|(<=|>=|<>|[-+*/^&=<>%(),:]))/uy;
/** What the parts of the pattern find, one by one. */
const tokenKinds = ["text", "error", "list", "sheet", "number", "range", "name", "sign"] as const;

interface Token {
  readonly kind: (typeof tokenKinds)[number] | "end";
  readonly text: string;
}

/** The later ones bind more closely. */
const strengths: Readonly<Record<string, number>> = {
  "=": 1,
  "<>": 1,
  "<": 1,
  ">": 1,
  "<=": 1,
  ">=": 1,
  "&": 2,
  "+": 3,
  "-": 3,
  "*": 4,
  "/": 4,
  "^": 5,
};

export const LAST_ROW = 1_048_576;
export const LAST_COLUMN = 16_384;
/** No program reads longer ones. */
const MOST_LETTERS = 8192;

const partsWithNames = new WeakSet<FormulaNode>();

/** The part may stand in several places, and comes to the same in each: LET computes it once. */
export const hasOwnName = (part: FormulaNode): boolean => partsWithNames.has(part);

interface FormulaSetting {
  /** A formula that stands alone knows no other sheets, and no names. */
  readonly isInWorkbook?: boolean;
  /** The formula is written for A1, and what moves along with it is to be found from here. */
  readonly place?: CellPlace | undefined;
}

export function readFormula(
  formula: string,
  { isInWorkbook = false, place }: FormulaSetting = {},
): FormulaNode {
  if (formula.length > MOST_LETTERS) throw new FormulaTrouble("it is too long");
  const tokens = tokensOf(formula);
  let at = 0;
  const next = () => tokens[at] ?? { kind: "end", text: "" };
  const take = () => {
    const taken = next();
    at += 1;
    return taken;
  };
  const expect = (sign: string) => {
    if (take().text !== sign) throw new BrokenFormula(`"${sign}" is missing`);
  };

  const rangeIn = (text: string): FormulaRange =>
    place ? placedRange(rangeOf(text), place) : rangeOf(text);

  const operation = (least: number): FormulaNode => {
    let left = part();
    for (;;) {
      const { kind, text } = next();
      const strength = kind === "sign" ? (strengths[text] ?? 0) : 0;
      if (strength < least || strength === 0) return left;
      at += 1;
      left = { kind: "operation", sign: text, left, right: operation(strength + 1) };
    }
  };

  const part = (): FormulaNode => {
    let node = single();
    // Functions may tell where a range begins or ends: "A1:INDEX(A:A,9)".
    while (next().text === ":" && next().kind === "sign") {
      at += 1;
      node = { kind: "call", name: ":", given: [node, single()] };
    }
    while (next().text === "%" && next().kind === "sign") {
      at += 1;
      node = { kind: "operation", sign: "/", left: node, right: { kind: "value", value: 100 } };
    }
    return node;
  };

  const single = (): FormulaNode => {
    const { kind, text } = take();
    switch (kind) {
      case "text":
        return { kind: "value", value: insideQuotes(text) };
      case "error":
        return { kind: "value", value: { error: text } };
      case "list":
        return { kind: "list", rows: listOf(text) };
      case "number":
        return { kind: "value", value: Number(text) };
      case "range":
        return isInSheet(text) ? rangeIn(text) : named(text);
      case "sheet": {
        if (!isInWorkbook) throw new BrokenFormula("there is no other sheet");
        const inside = take();
        const sheet = text.replace(/^'?(.*?)'?!$/s, "$1").replaceAll("''", "'");
        if (inside.kind === "name") {
          const node = named(inside.text);
          return node.kind === "name" ? { ...node, name: `${sheet}!${node.name}` } : node;
        }
        if (inside.kind === "range" && isInSheet(inside.text))
          return { ...rangeIn(inside.text), sheet };
        break;
      }
      case "name":
        return named(text);
      case "sign": {
        if (text === "(") {
          const inner = operation(1);
          expect(")");
          return inner;
        }
        // A plus changes nothing, not even a text.
        if (text === "+") return single();
        if (text !== "-") break;
        const zero = { kind: "value", value: 0 } as const;
        return { kind: "operation", sign: text, left: zero, right: single() };
      }
    }
    throw new BrokenFormula(text === "" ? "it ends too early" : `"${text}" is out of place`);
  };

  /** The names that LET gives to parts of the formula stand for these wherever they are read. */
  let namedParts: ReadonlyMap<string, FormulaNode> = new Map();

  const withNames = (): FormulaNode => {
    const outer = namedParts;
    const own = new Map(outer);
    namedParts = own;
    while (next().kind === "name" && tokens[at + 1]?.text === ",") {
      const name = plainName(take().text);
      expect(",");
      const value = operation(1);
      expect(",");
      own.set(name, value);
      partsWithNames.add(value);
    }
    const result = operation(1);
    expect(")");
    namedParts = outer;
    return result;
  };

  const named = (written: string): FormulaNode => {
    const name = plainName(written);
    const known = namedParts.get(name);
    if (known && next().text !== "(") return known;
    if (next().text !== "(") {
      if (name === "TRUE" || name === "FALSE") return { kind: "value", value: name === "TRUE" };
      if (isInWorkbook) return { kind: "name", name };
      if (!/^\w/.test(written)) throw troubleWith(written);
      if (!isInSheet(written)) throw new BrokenFormula(`there is no cell ${name}`);
      throw new BrokenFormula(`${name} is no cell and no function`);
    }
    at += 1;
    if (name === "LET") return withNames();
    // Its names stand for what other functions give it.
    if (name === "LAMBDA") throw new FormulaTrouble("LAMBDA is not known here");
    const given: (FormulaNode | null)[] = [];
    const isNext = (sign: string) => next().text === sign && next().kind === "sign";
    if (!isNext(")")) given.push(isNext(",") ? null : operation(1));
    while (isNext(",")) {
      at += 1;
      given.push(isNext(",") || isNext(")") ? null : operation(1));
    }
    expect(")");
    return { kind: "call", name, given };
  };

  const tree = operation(1);
  if (at < tokens.length) throw new BrokenFormula(`"${next().text}" is out of place`);
  return tree;
}

function tokensOf(formula: string): readonly Token[] {
  const tokens: Token[] = [];
  const text = formula.trimEnd();
  token.lastIndex = 0;
  while (token.lastIndex < text.length) {
    const start = token.lastIndex;
    const found = token.exec(text);
    if (!found) throw troubleWith(text.slice(start).trim());
    const at = found.findIndex((part, index) => index > 0 && part !== undefined);
    tokens.push({ kind: tokenKinds[at - 1]!, text: found[at]! });
  }
  return tokens;
}

/** Files mark functions that came after the format, and names that hold within a formula. */
const plainName = (written: string) =>
  written.toUpperCase().replace(/^_XL(?:FN|WS|PM|UDF)\.(?:_XLWS\.)?/, "");

const insideQuotes = (text: string) => text.slice(1, -1).replaceAll('""', '"');

const listItem = /(?:\s*(?<text>"(?:[^"]|"")*")\s*|(?<plain>[^",;{}]*))(?<end>[,;}])/y;

/** Rows end with a semicolon. */
function listOf(text: string): Constant[][] {
  const rows: Constant[][] = [[]];
  listItem.lastIndex = 1;
  while (listItem.lastIndex < text.length) {
    const { text: quoted, plain = "", end } = listItem.exec(text)?.groups ?? {};
    if (end === undefined) throw new FormulaTrouble(`"${text.slice(0, 12)}" is not known here`);
    rows.at(-1)!.push(quoted === undefined ? constantOf(plain.trim()) : insideQuotes(quoted));
    if (end === ";") rows.push([]);
  }
  return rows;
}

function constantOf(item: string): Constant {
  if (/^(?:true|false)$/i.test(item)) return /^t/i.test(item);
  const number = Number(item);
  if (item === "" || Number.isNaN(number)) throw new FormulaTrouble(`"${item}" is not known here`);
  return number;
}

function troubleWith(rest: string): FormulaTrouble {
  // Errors and cells that spill over are sound, but too much for us.
  if (/^[{}#@]/.test(rest)) return new FormulaTrouble(`"${rest.slice(0, 12)}" is not known here`);
  return new BrokenFormula(
    /^[!']/.test(rest) ? "there is no other sheet" : `"${rest.slice(0, 12)}" is not known`,
  );
}

/** "B2", "$B2:C9", "B:B" and "2:2". */
function rangeOf(text: string): FormulaRange {
  const [first = "", second = first] = text.toUpperCase().split(":");
  return rangeBetween(cornerOf(first, 1), cornerOf(second, Number.POSITIVE_INFINITY));
}

/** "A0" and "XFE1" look like places, but are none. */
const isInSheet = (text: string) =>
  text.split(":").every((corner) => {
    const [, letters = "", row] = /^\$?([A-Z]{0,3})\$?(\d*)$/i.exec(corner) ?? [];
    const isColumn = letters === "" || columnNumber(letters.toUpperCase()) <= LAST_COLUMN;
    return isColumn && (!row || (Number(row) >= 1 && Number(row) <= LAST_ROW));
  });

/** Whole rows and columns reach from one edge of the sheet to the other. */
function cornerOf(text: string, edge: number): RangeCorner {
  const [, columnSign, letters, rowSign, row] = /^(\$?)([A-Z]*)(\$?)(\d*)$/.exec(text) ?? [];
  return {
    column: letters ? columnNumber(letters) : Math.min(edge, LAST_COLUMN),
    row: row ? Number(row) : Math.min(edge, LAST_ROW),
    isColumnFixed: columnSign === "$" || !letters,
    isRowFixed: rowSign === "$" || !row || (!letters && columnSign === "$"),
  };
}

function rangeBetween(one: RangeCorner, other: RangeCorner): FormulaRange {
  const [left, right] = one.column <= other.column ? [one, other] : [other, one];
  const [top, bottom] = one.row <= other.row ? [one, other] : [other, one];
  const corner = (across: RangeCorner, down: RangeCorner): RangeCorner => ({
    column: across.column,
    isColumnFixed: across.isColumnFixed,
    row: down.row,
    isRowFixed: down.isRowFixed,
  });
  return { kind: "range", from: corner(left, top), to: corner(right, bottom) };
}

/**
 * The range as it reads in a cell so many columns and rows on. Behind the last one comes
 * the first.
 */
export function movedRange(range: FormulaRange, columns: number, rows: number): FormulaRange {
  const around = (place: number, count: number) => ((((place - 1) % count) + count) % count) + 1;
  const moved = (corner: RangeCorner): RangeCorner => ({
    ...corner,
    ...(!corner.isColumnFixed && { column: around(corner.column + columns, LAST_COLUMN) }),
    ...(!corner.isRowFixed && { row: around(corner.row + rows, LAST_ROW) }),
  });
  return { ...range, ...rangeBetween(moved(range.from), moved(range.to)) };
}

/** The cells that a range written for A1 means elsewhere. */
function placedRange(range: FormulaRange, { row, column }: CellPlace): FormulaRange {
  const { from, to, ...rest } = movedRange(range, column - 1, row - 1);
  const isFixed = { isRowFixed: true, isColumnFixed: true };
  return { ...rest, from: { ...from, ...isFixed }, to: { ...to, ...isFixed } };
}
