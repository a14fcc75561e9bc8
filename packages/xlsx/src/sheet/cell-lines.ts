// The lines of a cell's text as they are measured: a row without a stored height is as
// high as its lines need, and they are painted the same way. Lengths are CSS pixels.

import type { Context2d } from "@orvane/core/canvas/context-2d";
import { familyStack } from "@orvane/core/fonts/family-stack";
import { withoutSymbolFont } from "@orvane/core/fonts/stand-in-fonts";
import { getOrMake } from "@orvane/core/get-or-make";
import type { CellFont, CellFormat } from "@orvane/core/models/workbook";
import { radians } from "@orvane/core/radians";
import { type OrientedGlyph, orientStackedGlyphs } from "@orvane/core/text/body/stacked-glyphs";
import {
  graphemeClusterOffsets,
  graphemeClusters,
  wholeCharacters,
} from "@orvane/core/text/grapheme-clusters";
import { breaksWithoutSpaces } from "@orvane/core/text/line-breaks";
import { measureText, shownTexts } from "@orvane/core/text/shown-texts";
import { cutPieces, joinPieces } from "@orvane/core/text/text-pieces";
import type { CellText } from "./cell-book.ts";
import { cellFont } from "./cell-font.ts";

export interface Piece {
  readonly text: string;
  readonly font: CellFont;
  /** Where it differs from the cell's. */
  readonly color?: string | null | undefined;
}

/** The room between the edges of a cell and its text. */
export const CELL_PADDING = 3;
/** So much of a cell's width is no room for letters, which may come a little nearer to its end. */
export const TAKEN_WIDTH = 5;
export const INDENT_WIDTH = 9;
/** Other fonts than the author's may be wider: so much narrower a number may become. */
export const LEAST_SQUEEZE = 0.8;
/** Stand-ins of missing fonts may be higher than the rows that were made for those. */
const MOST_LINE_SPACING = 1.22;
/** At zoom 1, a point has so many pixels. */
export const PIXELS_PER_POINT = 4 / 3;

export function piecesOf({ text, runs }: CellText, font: CellFont): Piece[] {
  if (!runs) return [{ text: withoutSymbolFont(text, font.name), font }];
  const texts = wholeCharacters(runs.map((run) => run.text));
  return runs.map((run, index) => {
    const own = run.font ? fontWithin(font, run.font) : font;
    return { text: withoutSymbolFont(texts[index]!, own.name), font: own, color: run.font?.color };
  });
}

const fontsOfRuns = new WeakMap<Partial<CellFont>, { base: CellFont; font: CellFont }>();

/** What is known of a font goes by its record, so that a run keeps its own. */
function fontWithin(base: CellFont, own: Partial<CellFont>): CellFont {
  const known = fontsOfRuns.get(own);
  if (known?.base === base) return known.font;
  const font = { ...base, ...own };
  fontsOfRuns.set(own, { base, font });
  return font;
}

/** The text as it stands in a cell that has one line. */
export function unbrokenLine(cell: CellText, font: CellFont): Piece[] {
  return piecesOf(cell, font).map((piece) => ({ ...piece, text: piece.text.replaceAll("\n", "") }));
}

/** How far a text is turned to the right on the screen, in radians. */
export function leaningOf(rotation: number): number {
  return radians(rotation > 90 ? rotation - 90 : -rotation);
}

/** The room that turned lines take. */
export function turnedSize(angle: number, length: number, thickness: number) {
  const [along, across] = [Math.cos(angle), Math.abs(Math.sin(angle))];
  return {
    width: length * along + thickness * across,
    height: length * across + thickness * along,
  };
}

export type CellSpread = "justify" | "distributed";

/** How texts that fill their cell do it, along one of its sides. */
export function spreadOf(alignment: string | null): CellSpread | undefined {
  return alignment === "justify" || alignment === "distributed" ? alignment : undefined;
}

/** What fills its cell has as many lines as it needs, whether or not it says so. */
export function isWrapped({ wrapText, alignH, alignV }: CellFormat): boolean {
  return wrapText || spreadOf(alignH) !== undefined || spreadOf(alignV) !== undefined;
}

/**
 * Lines end between words where they can, and otherwise between letters. Nobody looks for more than
 * `most` of them: the last one has the rest of the text.
 */
export function wrappedLines(
  context: Context2d,
  cell: CellText,
  font: CellFont,
  width: number,
  most = Number.POSITIVE_INFINITY,
): Piece[][] {
  const pieces = piecesOf(cell, font);
  return linesOf(pieces, width, rulerOf(context, pieces), most);
}

function linesOf(
  pieces: Piece[],
  width: number,
  widthBetween: Ruler,
  most = Number.POSITIVE_INFINITY,
): Piece[][] {
  const starts = findLineStarts(joinPieces(pieces), width, widthBetween, most);
  if (starts.length === 0) return [pieces];
  const lines = cutPieces(pieces, starts);
  return lines.map((line, index) => (index < lines.length - 1 ? withoutSpacesAtEnd(line) : line));
}

/** The rotation of upright letters below each other. */
export const STACKED = 255;

/** A letter, and how it stands in its column. */
export type StackedLetter = Piece & OrientedGlyph;

/** The letters of each column. Each takes as much of the height as any other. */
export function stackedColumns(
  cell: CellText,
  font: CellFont,
  wraps: boolean,
  height: number,
): StackedLetter[][] {
  const pieces = wraps ? piecesOf(cell, font) : unbrokenLine(cell, font);
  const text = joinPieces(pieces);
  const size = font.size * PIXELS_PER_POINT;
  const columns = wraps
    ? linesOf(
        pieces,
        height,
        (start, end) => graphemeClusters(text.slice(start, end)).length * size,
      )
    : [pieces];
  const advances = { upright: size, verticalGlyph: size, rotated: () => size };
  return columns.map((column) =>
    column.flatMap((piece) => {
      const { name: family, bold, italic } = piece.font;
      const letters = piece.text.replaceAll("\n", "");
      const oriented = orientStackedGlyphs(letters, { family, bold, italic }, advances);
      return oriented.map((letter) => ({ ...piece, ...letter }));
    }),
  );
}

/** They would push a line aside that stands in the middle or at the right. */
function withoutSpacesAtEnd(line: readonly Piece[]): Piece[] {
  const end = line.findLastIndex(({ text }) => text.trimEnd() !== "");
  return line
    .slice(0, Math.max(0, end) + 1)
    .map((piece, index) => (index < end ? piece : { ...piece, text: piece.text.trimEnd() }));
}

type Ruler = (start: number, end: number) => number;

/** Measures parts of a text, each of which begins no earlier than the one before. */
function rulerOf(context: Context2d, pieces: readonly Piece[]): Ruler {
  const [first] = pieces;
  if (pieces.length === 1) {
    const { text, font } = first!;
    const known = knownFont(font);
    return (start, end) => widthIn(known, context, text.slice(start, end));
  }
  let index = 0;
  let pieceStart = 0;
  return (start, end) => {
    while (index < pieces.length && pieceStart + pieces[index]!.text.length <= start) {
      pieceStart += pieces[index]!.text.length;
      index += 1;
    }
    const parts: Piece[] = [];
    for (let at = index, from = pieceStart; from < end && at < pieces.length; at++) {
      const { text, font } = pieces[at]!;
      parts.push({ text: text.slice(Math.max(0, start - from), end - from), font });
      from += text.length;
    }
    return widthOf(context, parts);
  };
}

/** Where each line but the first begins. */
function findLineStarts(text: string, width: number, widthBetween: Ruler, most: number): number[] {
  const starts: number[] = [];
  let used = 0;
  const add = (start: number, end: number, needed: number) => {
    if (used > 0 && used + needed > width) {
      starts.push(start);
      used = 0;
    }
    if (needed <= width) {
      used += needed;
      return;
    }
    let from = start;
    const letters = text.slice(start, end);
    for (const offset of [...graphemeClusterOffsets(letters), letters.length]) {
      if (starts.length >= most) return;
      const to = start + offset;
      const own = widthBetween(from, to);
      if (used > 0 && used + own > width) {
        starts.push(from);
        used = 0;
      }
      used += own;
      from = to;
    }
  };
  let start = 0;
  for (const end of wordEnds(text)) {
    if (starts.length >= most) break;
    let letterEnd = end;
    while (letterEnd > start && isSpace(text.charCodeAt(letterEnd - 1))) letterEnd -= 1;
    if (letterEnd > start) add(start, letterEnd, widthBetween(start, letterEnd));
    // Spaces take room only where a word follows them.
    if (end > letterEnd) used += widthBetween(letterEnd, end);
    if (text.charCodeAt(end - 1) === LINE_FEED) {
      starts.push(end);
      used = 0;
    }
    start = end;
  }
  return starts;
}

const LINE_FEED = 0x0a;
const HYPHEN = 0x2d;

function isSpace(unit: number): boolean {
  if (unit <= 0x20) return true;
  // Spaces that keep the words at their sides together don't count.
  return unit >= 0x1680 && /[^\S\u2007\u202f\ufeff]/.test(String.fromCharCode(unit));
}

/** The last one is the end of the text. */
function wordEnds(text: string): number[] {
  const others = breaksWithoutSpaces(text);
  const ends: number[] = [];
  let next = 0;
  for (let at = 1; at < text.length; at++) {
    const isOther = others[next] === at;
    if (isOther) next += 1;
    const before = text.charCodeAt(at - 1);
    if (isOther || before === HYPHEN || isSpace(before)) ends.push(at);
  }
  if (text !== "") ends.push(text.length);
  return ends;
}

export function widthOf(context: Context2d, pieces: readonly Piece[]): number {
  if (pieces.length === 1) return widthIn(knownFont(pieces[0]!.font), context, pieces[0]!.text);
  const texts = shownTexts(pieces.map(({ text }) => text));
  return pieces.reduce(
    (width, { font }, index) => width + widthIn(knownFont(font), context, texts[index]!),
    0,
  );
}

function widthIn({ css, widths }: KnownFont, context: Context2d, text: string): number {
  let width = widths.get(text);
  if (width === undefined) {
    context.font = css;
    width = measureText(context, text).width;
    if (widths.size >= MOST_WIDTHS) widths.clear();
    widths.set(text, width);
  }
  return width;
}

/** All lines are as high as the largest letters need. */
export function lineHeightOf(
  context: Context2d | undefined,
  pieces: readonly Piece[],
  font: CellFont,
): number {
  const heights = pieces.map((piece) => piece.font.size * spacingOf(context, piece.font));
  return Math.max(font.size * spacingOf(context, font), ...heights) * PIXELS_PER_POINT;
}

const spacings = new Map<string, number>();

/** The distance from line to line, as a share of the letters' size. */
function spacingOf(context: Context2d | undefined, { name }: CellFont): number {
  if (!context) return MOST_LINE_SPACING;
  let spacing = spacings.get(name);
  if (spacing === undefined) {
    context.font = `${PROBE_SIZE}px ${familyStack(name)}`;
    const { fontBoundingBoxAscent, fontBoundingBoxDescent } = context.measureText("x");
    const own = (fontBoundingBoxAscent + fontBoundingBoxDescent) / PROBE_SIZE;
    spacing = Math.min(MOST_LINE_SPACING, own);
    spacings.set(name, spacing);
  }
  return spacing;
}

/** Browsers round what they tell of small letters. */
const PROBE_SIZE = 200;

export function setFont(context: Context2d, font: CellFont): void {
  context.font = knownFont(font).css;
}

interface KnownFont {
  readonly css: string;
  readonly widths: Map<string, number>;
}

/** Scrolling shows mostly the texts of the frame before. */
const MOST_WIDTHS = 5000;
const knownFonts = new WeakMap<CellFont, KnownFont>();

function knownFont(font: CellFont): KnownFont {
  return getOrMake(knownFonts, font, () => ({ css: cellFont(font), widths: new Map() }));
}
