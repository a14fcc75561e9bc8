// The parser reads a text letter by letter, each as its number. Letters that mean no marks reach
// it with numbers that no mark has, so that each of its rules passes them by. The text itself
// stays as it was written, and every part of the tree knows its place there.

import type { Chunk, Code } from "micromark-util-types";

/** Letters that are no marks, whatever they look like. */
export interface Kept {
  readonly start: number;
  readonly end: number;
  /** "text" belongs to the words around it; "wide" blanks count for more than they are. */
  readonly kind: "text" | "wide" | "formula" | "display" | "note" | "address" | "mention";
  /** How many blanks more, or which mention. */
  readonly value?: number;
}

export interface MarkedText {
  readonly text: string;
  /** In the order of the text. */
  readonly kept: readonly Kept[];
  /** So many letters tell where links lead that the text calls by a name. It begins behind them. */
  readonly ahead?: number;
}

export const moved = <Place extends { readonly start: number; readonly end: number }>(
  places: readonly Place[],
  by: number,
): readonly Place[] =>
  places.map((place) => ({ ...place, start: place.start + by, end: place.end + by }));

/** Letters have 16 bits, and what stands above them is gone once the parser writes them down. */
const KEPT = 0x4_0000;
const FIRST = 0x5_0000;
export const isKept = (code: Code): boolean => code !== null && code >= KEPT;
/** Begins what is a part of the tree by itself. */
export const firstLetter = (text: string, { start }: Kept): number =>
  FIRST + text.charCodeAt(start);

const TAB = -2;
/** What a tab is wider than a blank. */
const MORE = -1;
const lineEnds: Readonly<Record<string, Chunk>> = { "\n": -4, "\r": -5, "\r\n": -3 };

export function lettersOf({ text, kept }: MarkedText): Chunk[] {
  const chunks: Chunk[] = [];
  let column = 0;
  const add = (chunk: Chunk, columns = 1) => {
    chunks.push(chunk);
    column += columns;
  };
  const addText = (part: string) => {
    for (const piece of part.split(/(\r\n?|[\n\t\0])/)) {
      const lineEnd = lineEnds[piece];
      if (lineEnd !== undefined) {
        add(lineEnd);
        column = 0;
      } else if (piece === "\t") {
        add(TAB);
        while (column % 4 !== 0) add(MORE);
      } else if (piece !== "") add(piece === "\0" ? 0xfffd : piece, piece.length);
    }
  };
  let done = 0;
  for (const one of kept) {
    addText(text.slice(done, one.start));
    done = one.end;
    if (one.kind === "wide") {
      addText(text.slice(one.start, one.end));
      for (let more = 0; more < (one.value ?? 0); more += 1) add(MORE);
      continue;
    }
    if (one.kind !== "text") add(firstLetter(text, one));
    for (let at = one.start + (one.kind === "text" ? 0 : 1); at < one.end; at += 1)
      add(KEPT + text.charCodeAt(at));
  }
  addText(text.slice(done));
  chunks.push(null);
  return chunks;
}
