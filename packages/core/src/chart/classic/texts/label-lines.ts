// Short texts made to fit: wrapped into lines, or cut with an ellipsis. The context
// has the font that they are painted in.

import type { Context2d } from "../../../canvas/context-2d.ts";
import {
  type FormattedText,
  formattedTextString,
  maskHeldBreaks,
} from "../../../excel-number-format/formatted-text.ts";
import { beginsRtl } from "../../../text/bidi/parts-from-left.ts";
import { layoutTextLines } from "../../../text/body/line-layout.ts";
import { graphemeClusterOffsets } from "../../../text/grapheme-clusters.ts";

/** No chart has room for more in a name or label. To lay out all of a longer one takes seconds. */
export const MOST_LETTERS = 1000;

/** The words of a text, without scripts that are written without spaces. */
export function wholeWords(text: string): readonly string[] {
  return text.match(unbreakable) ?? [];
}

const unbreakable =
  /[^\s\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Thai}\p{sc=Lao}\p{sc=Khmer}\p{sc=Myanmar}]+/gu;

/** A number keeps its group separators on its line, even where they are spaces. */
export function wrapLabel(
  context: Context2d,
  label: string | FormattedText,
  maxWidth: number,
): string[] {
  const text = formattedTextString(label).slice(0, MOST_LETTERS);
  const fits = !text.includes("\n") && context.measureText(text).width <= maxWidth;
  if (fits) return [text];
  const held = typeof label === "string" ? null : maskHeldBreaks(text, label.heldBreaks);
  const lines = layoutTextLines([{ type: "text", text: held ?? text, style: undefined }], {
    maxWidth,
    measureText: (piece) => context.measureText(piece.trimEnd()).width,
  });
  let end = 0;
  return lines.map(({ segments }) => {
    const line = segments.map((segment) => (segment.type === "text" ? segment.text : " ")).join("");
    if (!held) return line.trimEnd();
    const start = held.indexOf(line, end);
    end = start + line.length;
    return text.slice(start, end).trimEnd();
  });
}

/** The same in no more lines than these, with an ellipsis behind what is left out. */
export function wrapLabelWithin(
  context: Context2d,
  label: string | FormattedText,
  maxWidth: number,
  mostLines: number,
): string[] {
  const lines = wrapLabel(context, label, maxWidth);
  if (lines.length <= mostLines) return lines;
  const last = fitLabel(context, `${lines[mostLines - 1]}…`, maxWidth);
  return [...lines.slice(0, mostLines - 1), last];
}

/** Each below the one before; a label that begins with Hebrew or Arabic runs from the right. */
export function writeLines(
  context: Context2d,
  lines: readonly string[],
  x: number,
  firstY: number,
  lineHeight = 0,
): void {
  const isRtl = beginsRtl(lines.join(" "));
  if (isRtl) context.direction = "rtl";
  for (const [index, line] of lines.entries()) {
    context.fillText(line, x, firstY + index * lineHeight);
  }
  if (isRtl) context.direction = "ltr";
}

/** Keeps as much of the text as fits, with an ellipsis behind what is left out. */
export function fitLabel(context: Context2d, text: string, maxWidth: number): string {
  const fits = (candidate: string) => context.measureText(candidate).width <= maxWidth;
  if (fits(text)) return text;
  const ends = graphemeClusterOffsets(text);
  let [kept, tooLong] = [0, ends.length];
  while (kept < tooLong) {
    const middle = Math.ceil((kept + tooLong) / 2);
    if (fits(`${text.slice(0, ends[middle - 1])}…`)) kept = middle;
    else tooLong = middle - 1;
  }
  return kept === 0 ? "" : `${text.slice(0, ends[kept - 1]).trimEnd()}…`;
}
