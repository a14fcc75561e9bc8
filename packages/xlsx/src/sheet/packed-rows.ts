// Most cells of a large sheet are numbers, and texts that it shares. Kept as records, two million
// of them take nearly all the memory that a view may have; packed, a tenth of it. A row unpacks
// its cells whenever it is asked for them, so whoever needs them often keeps what they get.

import type { SheetCell, SheetRow } from "@orvane/core/models/workbook";

const EMPTY = 0;
const NUMBER = 1;
const SHARED = 2;
/** Texts, formulas and the like stay as they are. */
const OTHER = 3;

const KIND_BITS = 2;
const COLUMN_BITS = 14;
const MOST_STYLES = 2 ** (32 - KIND_BITS - COLUMN_BITS);

/** The cells of several rows, one behind the other. */
interface PackedCells {
  /** Each has its style, its column from 0 and its kind in one number. */
  readonly places: Uint32Array;
  /** A number, the place of a shared text, or that of an other cell among these. */
  readonly values: Float64Array;
  readonly others: readonly SheetCell[];
}

type RowHead = Omit<SheetRow, "cells">;

/** The same as a record, which is a third as long as one of the cells. */
export interface PackedRecord {
  readonly rows: readonly (RowHead & { readonly count: number })[];
  readonly places: readonly number[];
  readonly values: readonly number[];
  readonly others: readonly SheetCell[];
}

/** Those that came as a record are packed already. */
export function packRows(rows: readonly SheetRow[]): readonly SheetRow[] {
  return rows.every((row) => row instanceof PackedRow) ? rows : openRows(recordOf(rows));
}

export function openRows({ rows, others, ...record }: PackedRecord): SheetRow[] {
  const packed = {
    places: Uint32Array.from(record.places),
    values: Float64Array.from(record.values),
    others,
  };
  let end = 0;
  return rows.map((row) => {
    const start = end;
    end += row.count;
    return new PackedRow(row, packed, start, end);
  });
}

export function recordOf(rows: readonly SheetRow[]): PackedRecord {
  const places: number[] = [];
  const values: number[] = [];
  const others: SheetCell[] = [];
  for (const cell of rows.flatMap(({ cells }) => cells)) {
    const kind = kindOf(cell);
    const { value, col, styleIndex = 0 } = cell;
    const style = kind === OTHER ? 0 : styleIndex;
    places.push((style << (KIND_BITS + COLUMN_BITS)) | ((col - 1) << KIND_BITS) | kind);
    if (kind === OTHER) values.push(others.push(cell) - 1);
    else if (value.type === "number") values.push(value.number);
    else values.push(value.type === "shared" ? value.si : 0);
  }
  const heads = rows.map(({ cells, ...row }) => ({ ...row, count: cells.length }));
  return { rows: heads, places, values, others };
}

function kindOf(cell: SheetCell): number {
  const { value, styleIndex = 0 } = cell;
  if (styleIndex >= MOST_STYLES) return OTHER;
  for (const member in cell) if (!plainMembers.has(member)) return OTHER;
  if (value.type === "number") return NUMBER;
  if (value.type === "shared") return SHARED;
  return value.type === "empty" ? EMPTY : OTHER;
}

const plainMembers: ReadonlySet<string> = new Set<keyof SheetCell>([
  "row",
  "col",
  "value",
  "styleIndex",
]);

class PackedRow implements SheetRow {
  readonly index: number;
  readonly height: number | null;
  declare readonly hidden?: boolean;
  declare readonly styleIndex?: number;
  readonly #packed: PackedCells;
  readonly #start: number;
  readonly #end: number;

  constructor(
    { index, height, hidden, styleIndex }: RowHead,
    packed: PackedCells,
    start: number,
    end: number,
  ) {
    this.index = index;
    this.height = height;
    if (hidden) this.hidden = hidden;
    if (styleIndex !== undefined) this.styleIndex = styleIndex;
    this.#packed = packed;
    this.#start = start;
    this.#end = end;
  }

  get cells(): SheetCell[] {
    const { places, values, others } = this.#packed;
    const cells: SheetCell[] = [];
    for (let at = this.#start; at < this.#end; at += 1) {
      const [place = 0, value = 0] = [places[at], values[at]];
      const kind = place % 2 ** KIND_BITS;
      cells.push(kind === OTHER ? others[value]! : unpacked(this.index, place, kind, value));
    }
    return cells;
  }
}

function unpacked(row: number, place: number, kind: number, stored: number): SheetCell {
  const col = ((place >>> KIND_BITS) % 2 ** COLUMN_BITS) + 1;
  const styleIndex = place >>> (KIND_BITS + COLUMN_BITS);
  const value =
    kind === NUMBER
      ? ({ type: "number", number: stored } as const)
      : kind === SHARED
        ? ({ type: "shared", si: stored } as const)
        : ({ type: "empty" } as const);
  return styleIndex > 0 ? { row, col, value, styleIndex } : { row, col, value };
}
