// The lines of a cell's text as they are measured: a row without a stored height is as
// high as its lines need, and they are painted the same way. Lengths are CSS pixels.

import type { Context2d } from "@orvane/core/canvas/context-2d";
import { familyStack } from "@orvane/core/fonts/family-stack";
import { withoutSymbolFont } from "@orvane/core/fonts/stand-in-fonts";
import type { CellFont } from "@orvane/core/models/workbook";
import { graphemeClusterOffsets } from "@orvane/core/text/grapheme-clusters";
import {
  isBreakAnywhereCharacter,
  isNoBreakPair,
  lineBreakOpportunities,
  needsLineBreakAlgorithm,
} from "@orvane/core/text/line-breaks";
import { type CellText, cellFont } from "./cell-book.ts";

export interface Piece {
  readonly text: string;
  readonly font: CellFont;
  /** Where it differs from the cell's. */
  readonly color?: string | null | undefined;
}

/** Between the edges of a cell and its text. */
export const CELL_PADDING = 3;
export const INDENT_WIDTH = 9;
/** Stand-ins of missing fonts may be higher than the rows that were made for those. */
const MOST_LINE_SPACING = 1.22;
const PIXELS_PER_POINT = 4 / 3;

export function piecesOf({ text, runs }: CellText, font: CellFont): Piece[] {
  if (!runs) return [{ text: withoutSymbolFont(text, font.name), font }];
  return runs.map((run) => {
    const own = run.font ? { ...font, ...run.font } : font;
    return { text: withoutSymbolFont(run.text, own.name), font: own, color: run.font?.color };
  });
}

/** Between words where it can, else between letters. */
export function wrappedLines(
  context: Context2d,
  cell: CellText,
  font: CellFont,
  width: number,
): Piece[][] {
  const lines: Piece[][] = [[]];
  let used = 0;
  const breakLine = () => {
    lines.push([]);
    used = 0;
  };
  const add = (part: readonly Piece[], partWidth = widthOf(context, part)) => {
    const line = lines.at(-1)!;
    for (const piece of part) {
      const last = line.at(-1);
      if (last?.font === piece.font)
        line[line.length - 1] = { ...last, text: last.text + piece.text };
      else line.push(piece);
    }
    used += partWidth;
  };
  const pieces = piecesOf(cell, font);
  for (const word of cutAt(pieces, wordEnds(joined(pieces)))) {
    const end = word.at(-1)?.text ?? "";
    const endsLine = end.endsWith("\n");
    const trimmed =
      end === end.trimEnd()
        ? word
        : word.map((piece) => ({ ...piece, text: piece.text.trimEnd() }));
    const written = endsLine ? trimmed : word;
    const needed = widthOf(context, trimmed);
    if (used > 0 && used + needed > width) breakLine();
    if (needed <= width) {
      add(written, written === trimmed ? needed : undefined);
    } else {
      for (const letter of cutAt(written, graphemeClusterOffsets(joined(written)))) {
        if (used > 0 && used + widthOf(context, letter) > width) breakLine();
        add(letter);
      }
    }
    if (endsLine) breakLine();
  }
  return lines;
}

function joined(pieces: readonly Piece[]): string {
  return pieces.map(({ text }) => text).join("");
}

const eastAsian = /[\u1100-\u11ff\u2e80-\uffff]/;

/** Most texts need no more than their spaces and hyphens, which are found much faster. */
function wordEnds(text: string): number[] {
  const ends = Array.from(text.matchAll(/[\s-]/g), ({ index }) => index + 1);
  const needsAlgorithm = needsLineBreakAlgorithm(text);
  if (!needsAlgorithm && !eastAsian.test(text)) return ends;
  const others = needsAlgorithm
    ? lineBreakOpportunities(text, { cjk: true })
    : eastAsianBreaks(text);
  return Array.from(new Set([...ends, ...others])).sort((left, right) => left - right);
}

function eastAsianBreaks(text: string): number[] {
  const breaks: number[] = [];
  let offset = 0;
  let before = 0;
  let wasWide = false;
  for (const character of text) {
    const after = character.codePointAt(0)!;
    const isWide = isBreakAnywhereCharacter(after);
    if (offset > 0 && (isWide || wasWide) && !isNoBreakPair(before, after)) breaks.push(offset);
    offset += character.length;
    before = after;
    wasWide = isWide;
  }
  return breaks;
}

/** The offsets are those of the joined text, ascending. */
function cutAt(pieces: readonly Piece[], offsets: readonly number[]): Piece[][] {
  const parts: Piece[][] = [[]];
  let next = 0;
  let start = 0;
  for (const piece of pieces) {
    const end = start + piece.text.length;
    for (let from = start; from < end; ) {
      if (from === offsets[next]) {
        parts.push([]);
        next += 1;
      }
      const to = Math.min(end, offsets[next] ?? end);
      parts.at(-1)!.push({ ...piece, text: piece.text.slice(from - start, to - start) });
      from = to;
    }
    start = end;
  }
  return parts;
}

export function widthOf(context: Context2d, pieces: readonly Piece[]): number {
  let width = 0;
  for (const { text, font } of pieces) {
    const { widths } = knownFont(font);
    let own = widths.get(text);
    if (own === undefined) {
      setFont(context, font);
      own = context.measureText(text).width;
      if (widths.size >= MOST_WIDTHS) widths.clear();
      widths.set(text, own);
    }
    width += own;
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

/** From line to line, as a share of the letters' size. */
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
  const known = knownFonts.get(font) ?? { css: cellFont(font), widths: new Map() };
  knownFonts.set(font, known);
  return known;
}
