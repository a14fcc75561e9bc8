// Where the next page goes on with a table. It is all that survives from one page to the
// next.

export interface TableCursor {
  readonly rowIndex: number;
  /** One for each cell of a row that is cut; else empty. */
  readonly cells: readonly CellCursor[];
  /** Of merged cells that reach from earlier pages into this one. */
  readonly merges?: readonly MergeCursor[];
}
/** Row and cell are those in which the merge begins. */
export interface MergeCursor extends CellCursor {
  readonly rowIndex: number;
  readonly cellIndex: number;
}
export interface CellCursor {
  readonly blockIndex: number;
  readonly paragraphLineStart: number;
  /** The block is a table, and was begun. */
  readonly nestedCursor?: TableCursor;
}
