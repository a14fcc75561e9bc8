// Characters that mean themselves. The parser would take some that a writer meant as they
// stand for marks: "<" before a name, "*" in a sum, all of a formula. Before it reads a text
// each of them is exchanged for a double from Unicode's private area, which means nothing to
// it, and a step behind it puts them back. A double fills one place, as its original does,
// so that mentions keep theirs.

const SIZE = 0x80;
const FIRST_DOUBLE = 0xe100;

/** What the step behind the parser makes of a stretch, told by the first of its doubles. */
const kinds = ["text", "formula", "display", "note", "address", "end"] as const;
export type Stretch = "formula" | "display" | "note" | "address";

function doubled(character: string, kind: (typeof kinds)[number]): string {
  const code = character.charCodeAt(0);
  return code < SIZE
    ? String.fromCharCode(FIRST_DOUBLE + kinds.indexOf(kind) * SIZE + code)
    : character;
}

export function asItself(text: string): string {
  let doubles = "";
  for (let at = 0; at < text.length; at += 1) doubles += doubled(text.charAt(at), "text");
  return doubles;
}

/** A formula with its marks, a note's name in its brackets, or an address. */
export function asStretch(text: string, kind: Stretch): string {
  const inner = asItself(text.slice(1, -1));
  return doubled(text.charAt(0), kind) + inner + doubled(text.slice(-1), "end");
}

const anyDouble = /[\ue100-\ue3ff]/g;
/** The parser has written them in an address as it writes all that is foreign there. */
const inAddress = /%EE%8[4-F]%[89AB][\dA-F]/gi;
const stretches = /[\ue180-\ue37f][^\ue180-\ue3ff]*[\ue380-\ue3ff]/g;

/** Whoever sends doubles of their own sends characters that no font has a picture for. */
export function withoutDoubles(text: string): string {
  return text.replace(anyDouble, "\ufffd");
}

export function asWritten(text: string): string {
  return text.replace(anyDouble, (double) => String.fromCharCode(double.charCodeAt(0) % SIZE));
}

export function addressAsWritten(address: string): string {
  return address.replace(inAddress, (double) => asWritten(decodeURIComponent(double)));
}

/** A formula on lines of its own, behind which the page begins a new one by itself. */
export const isDisplay = (line: string): boolean =>
  /^[\ue200-\ue27f][^\ue180-\ue3ff]*[\ue380-\ue3ff]$/.test(line.trim());

export interface Piece {
  readonly kind: "text" | Stretch;
  /** The text as it was written, with its marks. */
  readonly text: string;
}

export function piecesOf(text: string): readonly Piece[] {
  const pieces: Piece[] = [];
  let done = 0;
  const addText = (end: number) => {
    if (end > done) pieces.push({ kind: "text", text: asWritten(text.slice(done, end)) });
  };
  for (const { 0: stretch, index } of text.matchAll(stretches)) {
    addText(index);
    const kind = kinds[Math.floor((stretch.charCodeAt(0) - FIRST_DOUBLE) / SIZE)] as Stretch;
    pieces.push({ kind, text: asWritten(stretch) });
    done = index + stretch.length;
  }
  addText(text.length);
  return pieces;
}
