// The tables of rich text. Each row tells by itself how it looks and where its cells end, be it
// before its text or behind it.

import { verticals } from "./rtf-words.ts";
import type {
  TextWriter,
  WrittenCell,
  WrittenLine,
  WrittenRow,
  WrittenSides,
} from "./text-writer.ts";

/** What is said of a cell before its right edge. */
interface CellFrame extends Pick<WrittenCell, "down" | "across" | "ground" | "vertical" | "lines"> {
  readonly right: number;
}

interface RichCell extends WrittenCell {
  readonly right?: number;
}

interface RichRow extends WrittenRow {
  readonly cells: readonly RichCell[];
}

const alignments: ReadonlyMap<string, string> = new Map([
  ["trqc", "center"],
  ["trqr", "right"],
]);
/** From the edge of a row to the text in it, where rows begin beside the other text. */
const USUAL_MARGIN = 108;

export class RowFormat {
  #left = 0;
  /** Negative where the text can't change it. */
  #height = 0;
  /** Those of the cell whose edge is still to come. */
  #next: Omit<CellFrame, "right"> = {};
  readonly #frames: CellFrame[] = [];
  #isHeader = false;
  #hasBorders = false;
  alignment: string | undefined;
  isRightToLeft = false;

  /** `color`: the one that the value stands for. */
  obey(word: string, value: number, color: string | undefined): void {
    const next = this.#next;
    if (word === "trleft") this.#left = value;
    else if (word === "trrh") this.#height = value;
    else if (word === "trhdr") this.#isHeader = true;
    else if (word === "rtlrow") this.isRightToLeft = true;
    else if (alignments.has(word)) this.alignment = alignments.get(word);
    else if (verticals.has(word)) this.#next = { ...next, vertical: verticals.get(word) };
    else if (word === "clvmgf") this.#next = { ...next, down: "restart" };
    else if (word === "clvmrg") this.#next = { ...next, down: "continue" };
    else if (word === "clmgf") this.#next = { ...next, across: "restart" };
    else if (word === "clmrg") this.#next = { ...next, across: "continue" };
    else if (word === "clcbpat") this.#next = { ...next, ground: color };
    else if (word === "cellx") {
      this.#frames.push({ ...next, right: value });
      this.#next = {};
    }
  }

  /** `change` gets the lines of the next cell. */
  changeLines(change: (lines?: WrittenSides<WrittenLine>) => WrittenSides<WrittenLine>): void {
    this.#next = { ...this.#next, lines: change(this.#next.lines) };
  }

  /** Of a line around all cells, it only counts that it is there. Returns what changes it. */
  beginBorder(): (change: Partial<WrittenLine>) => void {
    this.#hasBorders = true;
    return ({ kind }) => {
      if (kind === "nil") this.#hasBorders = false;
    };
  }

  /** Cells may have lines of their own instead. */
  get hasGrid(): boolean {
    return this.#hasBorders && this.#frames.every(({ lines }) => lines === undefined);
  }

  get indent(): number | undefined {
    return this.#left > USUAL_MARGIN ? this.#left + USUAL_MARGIN : undefined;
  }

  rowOf(texts: readonly TextWriter["blocks"][]): RichRow {
    const cells = texts.map((blocks, at): RichCell => {
      const { right, ...frame } = this.#frames[at] ?? {};
      const left = this.#frames[at - 1]?.right ?? this.#left;
      const widthTwips = right && Math.max(0, right - left);
      return { blocks, ...frame, width: widthTwips ? { twips: widthTwips } : undefined, right };
    });
    const isExact = this.#height < 0;
    return { cells, heightTwips: Math.abs(this.#height), isExact, isHeader: this.#isHeader };
  }
}

export class RtfTable {
  /** What stands before the table. */
  readonly #before: TextWriter["blocks"];
  #cells: TextWriter["blocks"][] = [];
  readonly #rows: RichRow[] = [];
  #first: RowFormat | undefined;
  #hasGrid = false;

  /** What is written from here on stands in the table, until it is finished. */
  constructor(writer: TextWriter) {
    this.#before = writer.blocks;
    writer.blocks = [];
  }

  endCell(writer: TextWriter): void {
    this.#cells.push(writer.blocks);
    writer.blocks = [];
  }

  endRow(format: RowFormat): void {
    if (this.#cells.length > 0) this.#rows.push(format.rowOf(this.#cells));
    this.#first ??= format;
    this.#hasGrid ||= format.hasGrid;
    this.#cells = [];
  }

  /** `format`: that of a row that didn't end. */
  finish(writer: TextWriter, format: RowFormat): void {
    if (writer.blocks.length > 0) this.endCell(writer);
    if (this.#cells.length > 0) this.endRow(format);
    writer.blocks = this.#before;
    if (this.#rows.length === 0) return;
    const { alignment, indent, isRightToLeft } = this.#first ?? format;
    const rows = inColumns(this.#rows);
    writer.addTable({ rows, hasGrid: this.#hasGrid, alignment, indent, isRightToLeft });
  }
}

/** Edges of different rows that lie so near to one another are meant as one. */
const NEAR_TWIPS = 15;

/** Each row tells by itself where its cells end. */
function inColumns(rows: readonly RichRow[]): readonly WrittenRow[] {
  const edges = new Set(rows.flatMap(({ cells }) => cells.flatMap(({ right }) => right ?? [])));
  const columns = new Map<number, number>();
  let last = Number.NEGATIVE_INFINITY;
  let count = 0;
  for (const edge of [...edges].sort((one, other) => one - other)) {
    if (edge - last > NEAR_TWIPS) {
      count += 1;
      last = edge;
    }
    columns.set(edge, count);
  }
  return rows.map((row) => {
    let column = 0;
    const cells = row.cells.map((cell) => {
      const end = Math.max(column + 1, columns.get(cell.right ?? 0) ?? 0);
      const span = end - column;
      column = end;
      return { ...cell, span };
    });
    return { ...row, cells };
  });
}
