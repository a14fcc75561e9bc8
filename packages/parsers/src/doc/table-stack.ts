// Tables as a text runs through them: cells end with a sign, rows with a paragraph of their
// own, and a table with the first paragraph that stands in fewer tables.

import type { XmlElement } from "../xml/xml-element.ts";
import type { RowFormat } from "./row-format.ts";
import { type StoredRow, tableMarkup } from "./table-markup.ts";

interface OpenTable {
  readonly rows: StoredRow[];
  cells: XmlElement[][];
  cell: XmlElement[];
}

const DEEPEST_TABLE = 32;

export class TableStack {
  readonly blocks: XmlElement[] = [];
  readonly #open: OpenTable[] = [];

  /** `depth` is the number of tables that the paragraph stands in. */
  add(paragraph: XmlElement, depth: number): void {
    this.#reach(depth);
    this.#content.push(paragraph);
  }

  get #content(): XmlElement[] {
    return this.#open.at(-1)?.cell ?? this.blocks;
  }

  #reach(depth: number): void {
    const wanted = Math.min(depth, DEEPEST_TABLE);
    while (this.#open.length > wanted) this.#close();
    while (this.#open.length < wanted) this.#open.push({ rows: [], cells: [], cell: [] });
  }

  endCell(): void {
    const table = this.#open.at(-1);
    if (!table) return;
    table.cells.push(table.cell);
    table.cell = [];
  }

  endRow(depth: number, row: Omit<StoredRow, "cells">): void {
    this.#reach(depth);
    const table = this.#open.at(-1);
    if (!table) return;
    const cells = table.cell.length > 0 ? [...table.cells, table.cell] : table.cells;
    table.rows.push({ ...row, cells });
    table.cells = [];
    table.cell = [];
  }

  #close(): void {
    const table = this.#open.pop();
    if (!table) return;
    if (table.cell.length > 0) table.cells.push(table.cell);
    // A row that was cut off.
    if (table.cells.length > 0) table.rows.push({ format: unknownRow, cells: table.cells });
    if (table.rows.length === 0) return;
    const content = this.#content;
    if (table.rows.some(({ format }) => format.cells.length > 0))
      content.push(tableMarkup(table.rows, this.#open.length > 0));
    // Nobody knows how wide its cells are: their text stands below each other.
    else for (const block of table.rows.flatMap(({ cells }) => cells.flat())) content.push(block);
  }

  finish(): XmlElement[] {
    this.#reach(0);
    return this.blocks;
  }
}

const unknownRow: RowFormat = { cells: [], settings: new Map(), table: new Map() };
