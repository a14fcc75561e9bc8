// What the bytes of a record say, piece by piece.

export interface TextUnit {
  readonly text: string;
  /** Bytes or units in the record's string. */
  readonly start: number;
  readonly count: number;
  /**
   * What to draw it with: the font's own face, an ordinary font for a symbol that was
   * mapped, or the symbol font that stands in for a missing one.
   */
  readonly face: "authored" | "symbol" | "substitute";
}

export type DecodedText =
  { readonly units: TextUnit[]; readonly problem?: undefined } | { readonly problem: string };
