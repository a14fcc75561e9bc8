// Writes the text of a cell: as many lines as it wraps into, or one that may run on over
// the empty cells beside it.

import { type Context2d, clipToRect } from "@orvane/core/canvas/context-2d";
import type { TextFill } from "@orvane/core/excel-number-format/formatted-text";
import type { CellFont, CellFormat } from "@orvane/core/models/workbook";
import { radians } from "@orvane/core/radians";
import { hasRtlText } from "@orvane/core/text/bidi/bidi-engine";
import { beginsRtl, partsFromLeft } from "@orvane/core/text/bidi/parts-from-left";
import { drawStackedGlyph } from "@orvane/core/text/body/stacked-glyphs";
import { verticalShiftOf } from "@orvane/core/text/unicode/vertical-forms";
import { isBreakAnywhereCharacter } from "@orvane/core/text/wide-letters";
import type { CellArea } from "../sheet/cell-areas.ts";
import type { CellLook, CellText } from "../sheet/cell-book.ts";
import {
  CELL_PADDING,
  type CellSpread,
  INDENT_WIDTH,
  isWrapped,
  LEAST_SQUEEZE,
  leaningOf,
  lineHeightOf,
  PIXELS_PER_POINT,
  type Piece,
  piecesOf,
  STACKED,
  type StackedLetter,
  setFont,
  spreadOf,
  stackedColumns,
  TAKEN_WIDTH,
  turnedSize,
  unbrokenLine,
  widthOf,
  wrappedLines,
} from "../sheet/cell-lines.ts";

export interface TextArea extends CellArea {
  /** The room of the empty cells beside this one. */
  readonly roomLeft: number;
  readonly roomRight: number;
  /** Called before a text is written that runs on over them. */
  clearGrid?(left: number, right: number): void;
}

export function paintCellText(
  context: Context2d,
  cell: CellText,
  look: CellLook,
  area: TextArea,
): void {
  const { format, font } = look;
  const rotation = format.textRotation ?? 0;
  const ink = cell.color ?? (font.color ? `#${font.color}` : "#000000");
  context.fillStyle = ink;
  context.textBaseline = "alphabetic";
  context.textAlign = "left";
  if (rotation > 0) paintTurned(context, cell, look, area, rotation);
  else paintUpright(context, cell, look, area);
}

function paintUpright(
  context: Context2d,
  cell: CellText,
  { format, font }: CellLook,
  area: TextArea,
): void {
  const indent = (format.indent ?? 0) * INDENT_WIDTH;
  const inner = Math.max(0, area.width - TAKEN_WIDTH - indent);
  const isRtl = isRtlCell(cell, format);
  const side = sideOf(format.alignH, cell, isRtl);
  const wraps = isWrapped(format) && !cell.isNumber;
  const isRepeated = format.alignH === "fill";
  const isRunningOn = side === "left" && !isRtl && !isRepeated && !format.shrinkToFit;
  const shown = isRunningOn ? beginningOf(cell, area.width + area.roomRight) : cell;
  const line = () => oneLine(context, shown, font, inner);
  const lines = wraps
    ? wrappedLines(context, cell, font, inner)
    : [isRepeated ? repeated(context, line(), inner) : line()];
  const lineHeight = lineHeightOf(context, lines.flat(), font);
  const height = lines.length * lineHeight;
  const free = area.height - height;
  const top = area.y + spaceAbove(format.alignV, free, lines.length);
  const isSpreadDown = spreadOf(format.alignV) !== undefined && free > 0 && lines.length > 1;
  const lineStep = lineHeight + (isSpreadDown ? (free - 2) / (lines.length - 1) : 0);
  const spread = wraps ? spreadOf(format.alignH) : undefined;

  const widths = lines.map((pieces) => widthOf(context, pieces));
  const widest = Math.max(0, ...widths);
  const squeeze = widest > inner ? inner / widest : 1;
  const shrink = format.shrinkToFit ? squeeze : 1;
  const narrowing = cell.isNumber ? squeeze : shrink;
  const runsOver = widest * narrowing > area.width - TAKEN_WIDTH + 0.5 || free < 0;
  const isBound = wraps || isRepeated || cell.isNumber === true;
  // Saving costs as much as writing, and most texts fit.
  if (runsOver) {
    context.save();
    clipTo(context, area, side, isBound);
  }
  for (const [index, pieces] of lines.entries()) {
    const lineTop = top + index * lineStep - area.y;
    // High letters reach into the lines beside theirs.
    if (runsOver && (lineTop < -2 * lineHeight || lineTop > area.height + lineHeight)) continue;
    const isLast = index === lines.length - 1;
    if (spread && !(spread === "justify" && isLast)) {
      const stretched = stretchedLine(context, pieces, inner, spread);
      if (stretched) {
        const start = area.x + CELL_PADDING + (side === "right" ? 0 : indent);
        const baseline = top + index * lineStep + lineHeight * 0.8;
        drawPieces(context, stretched.pieces, start, baseline, isRtl, stretched);
        continue;
      }
    }
    const width = (widths[index] ?? 0) * narrowing;
    const left =
      side === "left"
        ? area.x + CELL_PADDING + indent
        : side === "right"
          ? area.x + area.width - CELL_PADDING - indent - width
          : area.x + (area.width - width) / 2;
    const baseline = top + index * lineStep + lineHeight * 0.8;
    if (runsOver && !isBound) area.clearGrid?.(left, left + width);
    if (narrowing === 1) {
      drawPieces(context, pieces, left, baseline, isRtl);
      continue;
    }
    context.save();
    context.translate(left, baseline);
    context.scale(narrowing, shrink);
    drawPieces(context, pieces, 0, 0, isRtl);
    context.restore();
  }
  if (runsOver) context.restore();
}

/** Few letters are as narrow as this, in pixels, and those are hardly to be seen. */
const NARROWEST_LETTER = 0.5;
/** So many cost nothing. */
const FEW_LETTERS = 1000;

/** A text may be thousands of times as long as the room over which it runs on. */
function beginningOf(cell: CellText, room: number): CellText {
  const most = Math.max(FEW_LETTERS, Math.ceil(room / NARROWEST_LETTER));
  if (cell.isNumber || cell.fill || cell.text.length <= most) return cell;
  const text = cell.text.slice(0, most);
  // A passage that runs from right to left begins at its other end.
  if (hasRtlText(text)) return cell;
  let letters = 0;
  const runs = cell.runs?.filter((run) => {
    const isBegun = letters < most;
    letters += run.text.length;
    return isBegun;
  });
  return { ...cell, text, ...(runs && { runs }) };
}

function spaceAbove(alignV: string | null, free: number, lineCount: number): number {
  const spread = spreadOf(alignV);
  if (alignV === "top" || spread === "justify" || (spread && lineCount > 1)) return 1;
  return alignV === "center" || spread ? free / 2 : free - 1;
}

/** The text is repeated as often as there is room for it. */
function repeated(context: Context2d, pieces: readonly Piece[], room: number): Piece[] {
  const count = Math.max(1, Math.floor(room / Math.max(1, widthOf(context, pieces))));
  const [only, ...others] = pieces;
  if (only && others.length === 0) return [{ ...only, text: only.text.repeat(count) }];
  return Array.from({ length: count }, () => pieces).flat();
}

/** Pixels that are added to each space, or to each letter. */
interface Stretch {
  readonly words: number;
  readonly letters: number;
}

/** Nothing for a line that has no place to stretch. */
function stretchedLine(
  context: Context2d,
  line: readonly Piece[],
  room: number,
  spread: CellSpread,
): (Stretch & { readonly pieces: readonly Piece[] }) | undefined {
  const pieces = line.map((piece, index) =>
    index === line.length - 1 ? { ...piece, text: piece.text.trimEnd() } : piece,
  );
  const text = pieces.map((piece) => piece.text).join("");
  const free = room - widthOf(context, pieces);
  const spaces = text.split(" ").length - 1;
  if (free <= 0) return undefined;
  if (spaces > 0) return { pieces, words: free / spaces, letters: 0 };
  // Names in East Asian forms are spread letter by letter.
  const letters = Array.from(text);
  const isSpread = spread === "distributed" && letters.length > 1;
  if (!isSpread || !letters.every((letter) => isBreakAnywhereCharacter(letter.codePointAt(0)!)))
    return undefined;
  return { pieces, words: 0, letters: free / (letters.length - 1) };
}

/** Numbers are written alike in all scripts. */
function isRtlCell({ text, isNumber }: CellText, { readingOrder }: CellFormat): boolean {
  if (isNumber || readingOrder === 1) return false;
  return readingOrder === 2 || beginsRtl(text);
}

function sideOf(
  alignH: string | null,
  { side }: Pick<CellText, "side">,
  isRtl = false,
): CellText["side"] {
  switch (alignH) {
    case "left":
      return "left";
    case "fill":
    case "justify":
      return isRtl ? "right" : "left";
    case "right":
      return "right";
    case "center":
    case "centerContinuous":
    case "distributed":
      return "center";
    default:
      return isRtl && side === "left" ? "right" : side;
  }
}

function clipTo(
  context: Context2d,
  { x, y, width, height, roomLeft, roomRight }: TextArea,
  side: CellText["side"],
  isBound: boolean,
): void {
  const before = isBound || side === "left" ? 0 : roomLeft;
  const behind = isBound || side === "right" ? 0 : roomRight;
  clipToRect(context, x - before, y, before + width + behind, height);
}

/** A number that does not fit shows less of itself, or nothing at all. */
function oneLine(context: Context2d, cell: CellText, font: CellFont, width: number): Piece[] {
  const pieces = unbrokenLine(cell, font);
  if (!cell.isNumber && !cell.fill) return pieces;
  const needed = widthOf(context, pieces);
  if (needed <= width && cell.fill) return filled(context, cell.text, cell.fill, font, width);
  if (needed <= width || !cell.isNumber) return pieces;
  const hasPower = (text: string) => text.includes("E");
  const rounded = shortened(context, cell, font, width);
  // Narrow digits are easier to read than a power of ten.
  if (rounded && hasPower(rounded) === hasPower(cell.text)) return [{ text: rounded, font }];
  if (needed * LEAST_SQUEEZE <= width) return pieces;
  const text = shortened(context, cell, font, width / LEAST_SQUEEZE);
  if (text) return [{ text, font }];
  const one = widthOf(context, [{ text: "#", font }]);
  return [{ text: "#".repeat(Math.max(1, Math.floor(width / one))), font }];
}

/** The number has as many digits as there is room for. */
function shortened(
  context: Context2d,
  { text, shorter }: CellText,
  font: CellFont,
  width: number,
): string | undefined {
  // A sign and a point are narrower than the digits that are counted here.
  const most = Math.floor(width / widthOf(context, [{ text: "0", font }])) + 2;
  for (let room = Math.min(text.length - 1, most); shorter && room > 0; room -= 1) {
    const short = shorter(room);
    if (short === undefined || widthOf(context, [{ text: short, font }]) <= width) return short;
  }
  return undefined;
}

function filled(
  context: Context2d,
  text: string,
  fill: TextFill,
  font: CellFont,
  width: number,
): Piece[] {
  const free = width - widthOf(context, [{ text, font }]);
  const one = widthOf(context, [{ text: fill.text, font }]);
  const count = one > 0 ? Math.max(0, Math.floor(free / one)) : 0;
  return [{ text: text.slice(0, fill.at) + fill.text.repeat(count) + text.slice(fill.at), font }];
}

/** The distance from the baseline of their line, as a share of the size of the others. */
const dropOfLetters = { superscript: -0.33, baseline: 0, subscript: 0.12 } as const;

function drawPieces(
  context: Context2d,
  pieces: readonly Piece[],
  left: number,
  baseline: number,
  isRtl: boolean,
  stretch?: Stretch,
): void {
  let x = left;
  const ink = context.fillStyle;
  const parts = partsFromLeft(pieces, isRtl);
  for (const { part, shown, isRtl: isRtlPart } of parts) {
    const { font, color } = part;
    setFont(context, font);
    context.direction = isRtlPart ? "rtl" : "ltr";
    context.fillStyle = color ? `#${color}` : ink;
    const size = font.size * PIXELS_PER_POINT;
    // Widths are measured without it.
    if (stretch) context.wordSpacing = `${stretch.words}px`;
    if (stretch) context.letterSpacing = `${stretch.letters}px`;
    context.fillText(shown, x, baseline + size * dropOfLetters[font.vertAlign ?? "baseline"]);
    if (stretch) context.wordSpacing = "0px";
    if (stretch) context.letterSpacing = "0px";
    if (parts.length === 1 && !font.underline && !font.strike) break;
    const { words = 0, letters = 0 } = stretch ?? {};
    const added = (shown.split(" ").length - 1) * words + Array.from(shown).length * letters;
    const width = widthOf(context, [{ text: shown, font }]) + added;
    drawLinesAlong(context, font, x, baseline, width);
    x += width;
  }
  context.fillStyle = ink;
  context.direction = "ltr";
}

function drawLinesAlong(
  context: Context2d,
  { size: points, underline, hasTwoUnderlines, strike }: CellFont,
  x: number,
  baseline: number,
  width: number,
): void {
  const size = points * PIXELS_PER_POINT;
  const thickness = Math.max(1, size / 16);
  if (underline) context.fillRect(x, baseline + size * 0.12, width, thickness);
  if (underline && hasTwoUnderlines)
    context.fillRect(x, baseline + size * 0.12 + 2 * thickness, width, thickness);
  if (strike) context.fillRect(x, baseline - size * 0.28, width, thickness);
}

/** The box of a letter in its cell, in parts of its size. */
const stackedBox = { ascent: 0.85, descent: 0.15 };

function drawStackedLetter(
  context: Context2d,
  letter: StackedLetter,
  axisX: number,
  top: number,
  cell: number,
): void {
  const { font, color, kind } = letter;
  const width = widthOf(context, [letter]);
  const size = font.size * PIXELS_PER_POINT;
  setFont(context, font);
  if (kind === "upright") {
    const shift = verticalShiftOf(context, letter.text) * size;
    const baseline = top + cell * stackedBox.ascent - shift;
    drawPieces(context, [letter], axisX - width / 2 + shift, baseline, false);
    return;
  }
  const ink = context.fillStyle;
  context.fillStyle = color ? `#${color}` : ink;
  const place = { axisX, top: top + (cell - width) / 2, cell, box: stackedBox, size };
  drawStackedGlyph(context, letter, place, (x, y) => drawLinesAlong(context, font, x, y, width));
  context.fillStyle = ink;
}

/** So much of the free room lies before a text. */
const sharesBefore = { left: 0, top: 0, center: 0.5, right: 1, bottom: 1 } as const;

/** Where the cell does not say how it is aligned: numbers are no exception here. */
function usualSideOf(rotation: number): CellText["side"] {
  if (rotation === STACKED) return "center";
  return rotation >= 90 && rotation < 180 ? "right" : "left";
}

/** Flatter ones would reach over half of the sheet. */
const LEAST_SLANT = 15;

/** How far what leans goes to the right on its way up, as a share of its height. */
export function slopeOf(rotation = 0): number {
  const angle = rotation > 90 ? 90 - rotation : rotation;
  const isSlanted = rotation < 180 && Math.abs(angle) >= LEAST_SLANT && Math.abs(angle) < 90;
  return isSlanted ? 1 / Math.tan(radians(angle)) : 0;
}

const isFlat = (rotation: number) => slopeOf(rotation) === 0 && rotation % 90 !== 0;

function paintTurned(
  context: Context2d,
  cell: CellText,
  { format, font, borders }: CellLook,
  { x, y, width, height }: TextArea,
  rotation: number,
): void {
  context.save();
  const slope = slopeOf(rotation);
  // Leaning headings reach over the columns beside them.
  const isLeaning = rotation !== STACKED && rotation % 90 !== 0;
  const reach = isLeaning ? height * Math.max(1, Math.abs(slope)) : 0;
  clipToRect(context, x - reach, y, width + 2 * reach, height);
  const size = font.size * PIXELS_PER_POINT;
  const { alignH, alignV } = format;
  const upright = alignV === "top" || alignV === "center" ? alignV : "bottom";
  const side = sideOf(alignH, { side: usualSideOf(rotation) });
  const placeIn = (start: number, room: number, needed: number, share: number) =>
    start + CELL_PADDING + (room - 2 * CELL_PADDING - needed) * share;
  const leftOf = (needed: number) => placeIn(x, width, needed, sharesBefore[side]);
  const topOf = (needed: number) => placeIn(y, height, needed, sharesBefore[upright]);
  if (rotation === STACKED) {
    const wraps = isWrapped(format) && !cell.isNumber;
    const columns = stackedColumns(cell, font, wraps, height - 2 * CELL_PADDING);
    const widest = Math.max(0, ...columns.flat().map((letter) => widthOf(context, [letter])));
    const left = leftOf(columns.length * widest);
    for (const [at, letters] of columns.entries()) {
      const middle = left + (at + 0.5) * widest;
      const top = topOf(letters.length * size);
      for (const [index, letter] of letters.entries())
        drawStackedLetter(context, letter, middle, top + index * size, size);
    }
  } else {
    const angle = leaningOf(rotation);
    const lines =
      isWrapped(format) && !cell.isNumber
        ? turnedLines(context, cell, font, rotation, { width, height })
        : [unbrokenLine(cell, font)];
    const lengths = lines.map((pieces) => widthOf(context, pieces));
    const longest = Math.max(...lengths);
    const lineHeight = lineHeightOf(context, lines.flat(), font);
    // Lines that lean all begin at the same height.
    const needed = turnedSize(angle, longest, (slope ? 1 : lines.length) * lineHeight);
    const middle = topOf(needed.height) + needed.height / 2;
    const isBeside = slope !== 0 && (borders.left || borders.right || needed.width > width);
    context.translate(
      // The line stands between those of the text, which lean as well.
      isBeside
        ? x + width / 2 + slope * (y + height - middle)
        : leftOf(needed.width) + needed.width / 2,
      middle,
    );
    context.rotate(angle);
    const isRtl = isRtlCell(cell, format);
    const down = angle > 0 ? sharesBefore[upright] : 1 - sharesBefore[upright];
    const share = isFlat(rotation) ? sharesBefore[side] : down;
    for (const [index, pieces] of lines.entries()) {
      const start = (longest - (lengths[index] ?? 0)) * share - longest / 2;
      const below = (index - (lines.length - 1) / 2) * lineHeight;
      drawPieces(context, pieces, start + below * slope, below + size * 0.35, isRtl);
    }
  }
  context.restore();
}

/** Below each other in the direction in which the text is turned. */
function turnedLines(
  context: Context2d,
  cell: CellText,
  font: CellFont,
  rotation: number,
  { width, height }: Pick<TextArea, "width" | "height">,
): Piece[][] {
  const angle = leaningOf(rotation);
  const [along, up] = [Math.cos(angle), Math.abs(Math.sin(angle))];
  const lineHeight = lineHeightOf(context, piecesOf(cell, font), font);
  const room = isFlat(rotation)
    ? (width - TAKEN_WIDTH - lineHeight * up) / along
    : (height - 2 * CELL_PADDING - lineHeight * along) / up;
  // In a low row, leaning lines of a few letters would say less than one that is cut.
  return wrappedLines(context, cell, font, Math.max(4 * lineHeight * along, room));
}
