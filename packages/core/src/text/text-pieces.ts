// A text in several looks: a piece for each.

export interface TextPiece {
  readonly text: string;
}

export function joinPieces(pieces: readonly TextPiece[]): string {
  return pieces.length === 1 ? pieces[0]!.text : pieces.map(({ text }) => text).join("");
}

/** The parts between the offsets, which are those of the whole text, ascending. */
export function cutPieces<Piece extends TextPiece>(
  pieces: readonly Piece[],
  offsets: readonly number[],
): Piece[][] {
  const parts: Piece[][] = [[]];
  let next = 0;
  let start = 0;
  for (const piece of pieces) {
    const end = start + piece.text.length;
    for (let from = start; from < end; ) {
      for (; from === offsets[next]; next++) parts.push([]);
      const to = Math.min(end, offsets[next] ?? end);
      const isWhole = from === start && to === end;
      parts
        .at(-1)!
        .push(isWhole ? piece : { ...piece, text: piece.text.slice(from - start, to - start) });
      from = to;
    }
    start = end;
  }
  // What is cut at its end has an empty part behind it.
  for (; next < offsets.length; next++) parts.push([]);
  return parts;
}
