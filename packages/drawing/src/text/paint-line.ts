// Paints lines that are already placed: what lies behind their text, and then of each line the
// bullet, and piece by piece the rest.

import type { Rect } from "@orvane/core/drawingml/drawing-records";
import { EMU_PER_POINT } from "@orvane/core/drawingml/emu";
import { mathLinearText } from "@orvane/core/equations/linear-text";
import type { PlacedBullet, PlacedLine, PlacedPiece } from "./line-placement.ts";
import {
  paintBlank,
  paintHighlight,
  paintTextPiece,
  type TextPainting,
} from "./paint-text-piece.ts";
import { drawEquation } from "./slide-equations.ts";
import { textFillStyle } from "./text-fill.ts";
import type { TextStyle } from "./text-style.ts";

/** How far apart letters were painted, and in which direction they run. */
export interface LetterSetting {
  readonly letterSpacingPx?: number | undefined;
  /** Added to each space. */
  readonly wordSpacingPx?: number | undefined;
  readonly isRtl?: boolean | undefined;
}

export interface PaintedPart extends LetterSetting {
  readonly text: string;
  readonly style: Pick<TextStyle, "font" | "drawSizePx" | "hyperlink">;
  /** What follows begins on a new line, however wide the box is. */
  readonly endsLine?: boolean;
  readonly isLabel?: boolean;
  readonly paragraphIndex: number;
}

export interface LinePainting extends TextPainting {
  /** Called for every text, with the part of the line that it fills. */
  readonly report?: ((part: PaintedPart, box: Rect) => void) | undefined;
}

export function paintLines(lines: readonly PlacedLine[], painting: LinePainting): void {
  // Letters reach into the lines below and above them.
  for (const { pieces } of lines)
    for (const piece of pieces) if (piece.kind === "text") paintHighlight(painting.context, piece);
  for (const line of lines) paintLine(line, painting);
}

function paintLine(line: PlacedLine, painting: LinePainting): void {
  const { context, report } = painting;
  if (line.bullet) paintBullet(line.bullet, line, painting);
  for (const piece of line.pieces) {
    if (piece.kind === "equation") {
      const { equation, style, x, baseline } = piece;
      drawEquation(context, equation, style, x, baseline - equation.ascent);
    } else if (piece.text !== "") {
      paintTextPiece(piece, line.spreadBox, painting);
    } else if (piece.width > 0) {
      paintBlank(piece, line.spreadBox, painting);
    }
  }
  if (report) reportTexts(line, report);
  context.direction = "ltr";
}

/** Texts are told in the order of reading, which is not always that from left to right. */
function reportTexts(line: PlacedLine, report: NonNullable<LinePainting["report"]>): void {
  const { bullet, top: y, height: h, paragraphIndex } = line;
  if (bullet?.look.kind === "label") {
    const { x, width: w, isRtl, look } = bullet;
    const style = { font: look.font, drawSizePx: look.sizePx };
    const text = `${look.plainText}\t`;
    report({ text, isLabel: true, style, paragraphIndex, isRtl }, { x, y, w, h });
  }
  const texts = line.pieces
    .map((piece) => ({ ...piece, text: textOf(piece) }))
    .filter(({ text }) => text !== "")
    .toSorted((one, other) => one.readingIndex - other.readingIndex);
  const last = texts.at(-1);
  for (const piece of texts) {
    const { x, width, style, gaps, isRtl } = piece;
    const isLast = piece === last;
    // Whoever copies or looks for the text wants the words apart.
    let text = isLast && line.endsAtSpace ? `${piece.text} ` : piece.text;
    for (let next = piece.readingIndex + 1; line.tabs.has(next); next++) text += "\t";
    const part = {
      ...piece,
      text,
      endsLine: isLast && line.isClosed,
      paragraphIndex,
      letterSpacingPx: (style.letterSpacingPx ?? 0) + gaps.letterPx,
      wordSpacingPx: gaps.wordPx,
      isRtl,
    };
    report(part, { x, y, w: width, h });
  }
}

function textOf(piece: PlacedPiece): string {
  return piece.kind === "text" ? piece.text : mathLinearText(piece.equation.nodes);
}

function paintBullet(
  { look, x, baseline, width, isRtl }: PlacedBullet,
  { pieces, spreadBox }: PlacedLine,
  { context, scale, pictures }: LinePainting,
): void {
  if (look.kind === "picture") {
    const { image, sizePx, widthPx } = look;
    const left = isRtl ? x + width - widthPx : x;
    if (image) context.drawImage(image, left, baseline - sizePx, widthPx, sizePx);
    return;
  }
  const style = pieces.find(({ kind }) => kind === "text")?.style;
  const takesFill = look.followsText && (style?.patternFill ?? style?.spreadFill);
  context.font = look.font;
  context.direction = isRtl ? "rtl" : "ltr";
  context.fillStyle =
    style && takesFill
      ? textFillStyle(context, style, { pxPerPt: scale * EMU_PER_POINT, spreadBox, pictures })
      : look.color;
  context.fillText(look.text, x, baseline);
}
