// The text of a page of a PDF, put together from pieces that say where they lie. Lines of Hebrew
// and Arabic are stored as they are seen, from the left to the right, and have to be turned round.

import { getMirror } from "@orvane/core/text/bidi/bidi-engine";
import type { TextItem } from "pdfjs-dist/types/src/display/api";

export type PagePiece = Pick<TextItem, "str" | "transform" | "width" | "height" | "hasEOL">;

const rightToLeft = /[\p{sc=Hebrew}\p{sc=Arabic}\p{sc=Syriac}\p{sc=Thaana}]/u;
const leftToRight = /(?![\p{sc=Hebrew}\p{sc=Arabic}\p{sc=Syriac}\p{sc=Thaana}])\p{L}/u;

/** Ems. */
const NARROWEST_SPACE = 0.15;
/** Points between what is written into a form and its line. */
const SAME_LINE = 3;

/** `added` lies on the page without being part of its text. */
export function pageText(pieces: readonly PagePiece[], added: readonly PagePiece[] = []): string {
  const lines: PagePiece[][] = [[]];
  for (const piece of withoutShadows(pieces)) {
    if (!isBlank(piece) || !piece.hasEOL) lines.at(-1)?.push(piece);
    if (piece.hasEOL) lines.push([]);
  }
  const isPageTurned = isMostlyTurned(pieces);
  return withAdded(lines, added)
    .map((line) => lineText(line, isPageTurned).trimEnd())
    .join("\n")
    .replace(/\n{3,}/g, "\n\n")
    .trim();
}

const isBlank = ({ str }: PagePiece): boolean => str.trim() === "";

function placeOf({ transform }: PagePiece): { readonly x: number; readonly y: number } {
  const [, , , , x = 0, y = 0] = transform as readonly number[];
  return { x, y };
}

/** Bold letters and shadows are often the same words drawn twice. */
function withoutShadows(pieces: readonly PagePiece[]): PagePiece[] {
  const drawn = new Map<string, PagePiece>();
  return pieces.map((piece) => {
    if (isBlank(piece)) return piece;
    const earlier = drawn.get(piece.str);
    drawn.set(piece.str, piece);
    if (!earlier) return piece;
    const [from, to] = [placeOf(earlier), placeOf(piece)];
    const isShadow = Math.hypot(to.x - from.x, to.y - from.y) < piece.height / 10;
    return isShadow ? { ...piece, str: "" } : piece;
  });
}

interface Row {
  /** Where its letters stand, from the bottom of the page. */
  readonly y: number;
  readonly pieces: readonly PagePiece[];
  readonly added: PagePiece[];
  readonly below: PagePiece[][];
}

/** What was added stands in the line that it lies on, or else below the one above it. */
function withAdded(
  lines: readonly (readonly PagePiece[])[],
  added: readonly PagePiece[],
): readonly (readonly PagePiece[])[] {
  if (added.length === 0) return lines;
  const rowOf = (y: number, pieces: Row["pieces"]): Row => ({ y, pieces, added: [], below: [] });
  const top = rowOf(Number.POSITIVE_INFINITY, []);
  const rows = lines.map((line) => {
    const first = line.find((piece) => !isBlank(piece));
    return rowOf(first ? placeOf(first).y : Number.NaN, line);
  });
  const fromTop = [top, ...rows.filter(({ y }) => !Number.isNaN(y))];
  fromTop.sort((one, other) => (one.y < other.y ? 1 : one.y > other.y ? -1 : 0));
  const topOf = (piece: PagePiece) => placeOf(piece).y + piece.height;
  let at = 0;
  for (const piece of added.toSorted((one, other) => topOf(other) - topOf(one))) {
    while ((fromTop[at]?.y ?? Number.NEGATIVE_INFINITY) >= topOf(piece)) at += 1;
    const { y } = placeOf(piece);
    const row = fromTop[at];
    if (row && row.y > y - SAME_LINE) row.added.push(piece);
    else {
      const { below } = fromTop[at - 1] ?? top;
      const last = below.at(-1);
      const goesOn = last?.[0] && Math.abs(placeOf(last[0]).y - y) < SAME_LINE;
      if (goesOn) last.push(piece);
      else below.push([piece]);
    }
  }
  return [top, ...rows].flatMap((row) => [
    row.added.length > 0 ? fromLeft([...row.pieces, ...row.added]) : row.pieces,
    ...row.below.map(fromLeft),
  ]);
}

const fromLeft = (pieces: readonly PagePiece[]): PagePiece[] =>
  pieces.toSorted((one, other) => placeOf(one).x - placeOf(other).x);

/** A line of a Hebrew page may well have more letters of an address or name than Hebrew ones. */
function lineText(line: readonly PagePiece[], isPageTurned: boolean): string {
  const isTurned = (pieces: readonly PagePiece[]) =>
    hasTurned(pieces) && (isPageTurned || isMostlyTurned(pieces));
  if (!hasTurned(line)) return rowOfTexts(cellsOf(line));
  const words = line.filter((piece) => !isBlank(piece));
  const cells = cellsOf(fromLeft(words));
  if (isTurned(words)) cells.reverse();
  const text = rowOfTexts(cells.map((cell) => inReadingOrder(withSpaces(cell), isTurned(cell))));
  // Letters that are stored in the form they have within a word.
  return text.replace(/[\ufb50-\ufdff\ufe70-\ufefc]+/g, (letters) => letters.normalize("NFKC"));
}

const textOf = (pieces: readonly PagePiece[]): string => pieces.map(({ str }) => str).join("");

const rowOfTexts = (cells: readonly (readonly PagePiece[])[]): string =>
  cells.map((cell) => textOf(cell).trimEnd()).join(" | ");

/** The columns of a table, which only the room between them tells apart. */
function cellsOf(line: readonly PagePiece[]): PagePiece[][] {
  const cells: PagePiece[][] = [[]];
  let last: PagePiece | undefined;
  for (const piece of line) {
    if (last && isNextCell(last, piece)) cells.push([]);
    cells.at(-1)?.push(piece);
    if (!isBlank(piece)) last = piece;
  }
  return cells;
}

function isNextCell(last: PagePiece, piece: PagePiece): boolean {
  const [from, to] = [placeOf(last), placeOf(piece)];
  const gap = to.x - from.x - last.width;
  // Columns of numbers often stand closer than the words of a stretched line.
  const areNumbers = /[\d%€$£]$/.test(last.str) && /^[\d€$£]/.test(piece.str);
  const least = Math.max(last.height, 6) * (areNumbers ? 0.7 : 1.5);
  return Math.abs(to.y - from.y) < 2 && gap > least;
}

/** Not every program stores the spaces of such lines, or where they are. */
function withSpaces(cell: readonly PagePiece[]): PagePiece[] {
  return cell.flatMap((piece, index) => {
    const last = cell[index - 1];
    const gap = last ? placeOf(piece).x - placeOf(last).x - last.width : 0;
    return gap > piece.height * NARROWEST_SPACE ? [{ ...piece, str: " " }, piece] : [piece];
  });
}

const hasTurned = (pieces: readonly PagePiece[]): boolean =>
  pieces.some(({ str }) => rightToLeft.test(str));

function isMostlyTurned(pieces: readonly PagePiece[]): boolean {
  const countOf = (letters: RegExp) =>
    pieces.reduce((sum, { str }) => sum + (str.match(letters)?.length ?? 0), 0);
  return countOf(new RegExp(rightToLeft, "gu")) * 2 > countOf(/\p{L}/gu);
}

/** Words of the other direction keep their own order among each other. */
function inReadingOrder(pieces: readonly PagePiece[], isTurned: boolean): PagePiece[] {
  const other = isTurned ? leftToRight : rightToLeft;
  const between = isTurned ? /^[\s\d]*$/ : /^\P{L}*$/u;
  const ordered = isTurned ? withTurnedSigns(pieces).reverse() : [...pieces];
  const kinds = ordered.map(({ str }) => (other.test(str) ? "w" : between.test(str) ? " " : "."));
  for (const { 0: words, index } of kinds.join("").matchAll(/w(?: *w)+/g)) {
    const turned = ordered.slice(index, index + words.length).reverse();
    for (const [at, piece] of turned.entries()) ordered[index + at] = piece;
  }
  return ordered;
}

/** Brackets around Hebrew show their other side, which some programs store, and others don't. */
function withTurnedSigns(pieces: readonly PagePiece[]): PagePiece[] {
  const isSign = ({ str }: PagePiece) => !/[\p{L}\p{N}]/u.test(str);
  const signs = textOf(pieces.filter(isSign));
  const isMirrored = !signs.includes(")") || signs.indexOf("(") < signs.indexOf(")");
  const turned = (sign: string) => {
    const code = sign.codePointAt(0) ?? 0;
    return String.fromCodePoint((isMirrored && getMirror(code)) || code);
  };
  return pieces.map((piece) =>
    isSign(piece) ? { ...piece, str: Array.from(piece.str, turned).reverse().join("") } : piece,
  );
}
