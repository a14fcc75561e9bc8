// The letters of a document. They lie in pieces all over the stream, in one or two bytes
// each; a table tells their order. Looks are stored by places in the stream, so each piece
// also leads from a letter's number to its place.

import { countFirst } from "@orvane/core/count-first";
import type { StreamBytes } from "../compound/stream-bytes.ts";
import { codePageDecoder } from "../source/code-pages.ts";
import { readPieceModifier } from "./piece-modifiers.ts";

export interface StoredPiece {
  /** The numbers of its letters. */
  readonly start: number;
  readonly end: number;
  /** Where the piece begins in the stream. */
  readonly place: number;
  readonly letterBytes: 1 | 2;
  /** Laid over what its letters and paragraphs state; left by programs that saved in a hurry. */
  readonly modifiers?: Uint8Array;
}

const MODIFIER_MARK = 1;
const TABLE_MARK = 2;
const ENTRY_BYTES = 8;
const IS_NARROW = 0x40000000;

const decodeNarrow = codePageDecoder(1252);

export class DocumentText {
  readonly letters: string;
  readonly pieces: readonly StoredPiece[];
  /** The piece that was asked for last; texts are read from front to back. */
  #last = 0;

  constructor(main: StreamBytes, stored: StreamBytes) {
    const { pieces, modifiers } = findPieces(stored);
    this.pieces = readPieces(main, pieces, modifiers);
    this.letters = this.pieces
      .map(({ place, start, end, letterBytes }) =>
        letterBytes === 2
          ? main.text(place, end - start)
          : decodeNarrow(main.bytes.subarray(place, place + end - start)),
      )
      .join("");
  }

  pieceAt(letter: number): StoredPiece | undefined {
    let piece = this.pieces[this.#last];
    if (piece && letter >= piece.start && letter < piece.end) return piece;
    this.#last = Math.max(0, countFirst(this.pieces, ({ start }) => start <= letter) - 1);
    piece = this.pieces[this.#last];
    return piece && letter < piece.end ? piece : undefined;
  }
}

interface StoredPieces {
  readonly pieces: StreamBytes;
  readonly modifiers: readonly Uint8Array[];
}

function findPieces(stored: StreamBytes): StoredPieces {
  const modifiers: Uint8Array[] = [];
  for (let at = 0; at < stored.length; ) {
    const mark = stored.byte(at);
    if (mark === TABLE_MARK) {
      return { pieces: stored.part(at + 5, stored.long(at + 1)), modifiers };
    }
    if (mark !== MODIFIER_MARK) break;
    const size = stored.word(at + 1);
    modifiers.push(stored.part(at + 3, size).bytes);
    at += 3 + size;
  }
  throw new Error("The order of the text is missing");
}

function readPieces(
  main: StreamBytes,
  stored: StreamBytes,
  modifiers: readonly Uint8Array[],
): StoredPiece[] {
  const count = Math.floor((stored.length - 4) / (4 + ENTRY_BYTES));
  const pieces: StoredPiece[] = [];
  let start = 0;
  // Pieces that share their bytes could make a text without end.
  let room = main.length;
  for (let index = 0; index < count && room > 0; index++) {
    const entry = (count + 1) * 4 + index * ENTRY_BYTES;
    const stated = stored.long(entry + 2);
    const letterBytes = stated & IS_NARROW ? 1 : 2;
    const place = letterBytes === 1 ? (stated & ~IS_NARROW) >>> 1 : stated;
    const available = Math.floor(Math.max(0, main.length - place) / letterBytes);
    const stops = stored.long((index + 1) * 4);
    const end = Math.min(stops, start + available, start + room);
    if (end <= start) break;
    const own = readPieceModifier(stored.word(entry + 6), modifiers);
    pieces.push({ start, end, place, letterBytes, ...(own && { modifiers: own }) });
    room -= end - start;
    start = end;
    // Behind a piece that was cut off, letters would have other numbers.
    if (end < stops) break;
  }
  return pieces;
}
