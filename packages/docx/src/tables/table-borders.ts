// Borders of tables, rows and cells.

export interface BorderSpec {
  readonly widthPt: number;
  /** With its "#". */
  readonly color: string;
  readonly authoredStyle: string;
}

/** An absent side is left to the next in line; style "none" or "nil" says no to it. */
export interface BorderSet {
  readonly top?: BorderSpec;
  readonly right?: BorderSpec;
  readonly bottom?: BorderSpec;
  readonly left?: BorderSpec;
  readonly insideH?: BorderSpec;
  readonly insideV?: BorderSpec;
}
