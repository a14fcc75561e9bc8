// Bodies whose text shrinks until it fits. Some files tell how far; for the others it is
// found out here, in steps that take from the line spacing first.

import type { TextBody } from "@orvane/core/models/slide";
import type { BodyLine, BodyLines } from "./body-lines.ts";

/** Lays the body out, in a part of its size and with a part of its line spacing. */
export type LayOut = (fontScale: number, lineSpacingFactor?: number) => BodyLines;

const steps = [
  [1, 0.9],
  [0.925, 0.9],
  [0.85, 0.9],
  [0.85, 0.8],
  [0.775, 0.8],
  [0.7, 0.8],
  [0.625, 0.8],
  [0.55, 0.8],
  [0.475, 0.8],
  [0.4, 0.8],
  [0.325, 0.8],
  [0.25, 0.8],
] as const;

/** Half a pixel too much is not seen. */
export const TOLERANCE = 0.5;

/** The scale that the file stores; 1 for text that is not shrunk. */
export function storedFontScale({ autoFit, fontScale = 0 }: TextBody): number {
  return autoFit === "norm" && fontScale > 0 && fontScale < 1 ? fontScale : 1;
}

export function layOutFitting(body: TextBody, layOut: LayOut, availableHeight: number): BodyLines {
  const { autoFit, fontScale = 0, shrinkOnOverflow, numCol = 1 } = body;
  let laidOut = layOut(storedFontScale(body));
  if (autoFit !== "norm" || fontScale > 0 || !shrinkOnOverflow) return laidOut;
  for (const [scale, spacing] of steps) {
    if (!overflows(laidOut, numCol, availableHeight)) break;
    laidOut = layOut(scale, spacing);
  }
  return laidOut;
}

/** Empty lines behind the text may stand outside: nobody misses them. */
function overflows({ lines, requiredHeight }: BodyLines, columns: number, height: number): boolean {
  const end = 1 + lines.findLastIndex(({ line }) => line.segments.some(({ width }) => width > 0));
  const textHeight = requiredHeight - heightOf(lines.slice(end));
  const isTooHigh =
    textHeight > height && (columns <= 1 || tallestColumn(lines, columns) > height + TOLERANCE);
  return isTooHigh || lines.some(isTooWide);
}

function heightOf(lines: readonly BodyLine[]): number {
  return lines.reduce((sum, { topGapPx, linePx }) => sum + topGapPx + linePx, 0);
}

function isTooWide({ line, width }: BodyLine): boolean {
  const own = line.segments.reduce(
    (sum, segment) => sum + segment.width + (segment.kind === "text" ? segment.leading : 0),
    0,
  );
  return own > width + TOLERANCE;
}

/** Columns that are needed all get the same number of lines, but for the last. */
export function linesPerColumn(lines: readonly BodyLine[], columns: number): number {
  return Math.ceil(lines.length / columns);
}

export function tallestColumn(lines: readonly BodyLine[], columns: number): number {
  const heights = Array.from({ length: columns }, () => 0);
  const count = linesPerColumn(lines, columns);
  for (const [index, { topGapPx, linePx }] of lines.entries()) {
    heights[Math.floor(index / count)]! += topGapPx + linePx;
  }
  return Math.max(...heights);
}
