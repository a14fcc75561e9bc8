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

export function packRows(rows: readonly SheetRow[]): SheetRow[] {
  const count = rows.reduce((sum, { cells }) => sum + cells.length, 0);
  const others: SheetCell[] = [];
  const packed = { places: new Uint32Array(count), values: new Float64Array(count), others };
  let at = 0;
  return rows.map((row) => {
    const start = at;
    for (const cell of row.cells) {
      const kind = kindOf(cell);
      const { value, col, styleIndex = 0 } = cell;
      packed.places[at] =
        ((kind === OTHER ? 0 : styleIndex) << (KIND_BITS + COLUMN_BITS)) |
        ((col - 1) << KIND_BITS) |
        kind;
      if (kind === OTHER) packed.values[at] = others.push(cell) - 1;
      else if (value.type === "number") packed.values[at] = value.number;
      else if (value.type === "shared") packed.values[at] = value.si;
      at += 1;
    }
    return new PackedRow(row, packed, start, at);
  });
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
    { index, height, hidden, styleIndex }: SheetRow,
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
