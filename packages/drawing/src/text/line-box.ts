// How high a line is and where its baseline lies, from the metrics of its faces. A line
// is 1.2 times as high as its largest text; the faces only share out that height.

import type { SlideParagraph } from "@orvane/core/models/slide";
import type { LineBox } from "@orvane/core/text/body/body-geometry";
import type { SlideFaceMetrics } from "../fonts/slide-face-metrics.ts";

export interface SizedFace {
  readonly metrics: SlideFaceMetrics;
  readonly sizePx: number;
}

export type VerticalAlignment = Extract<SlideParagraph["fontAlgn"], "t" | "ctr" | "b">;

/** A line is so many times as high as the text's size. */
export const SINGLE_LINE_HEIGHT = 1.2;
/** This share of the line's height lies above the baseline. */
export const USUAL_ASCENT = 0.8;

export function shareHeight(faces: readonly SizedFace[], height: number): LineBox {
  const above = largest(faces, ({ metrics, sizePx }) => sizePx * metrics.share);
  const below = largest(faces, ({ metrics, sizePx }) => sizePx * (1 - metrics.share));
  const sum = above + below;
  const ascent = height * (sum > 0 ? above / sum : USUAL_ASCENT);
  return { ascent, descent: height - ascent };
}

/** The box that spreadsheet rules give the faces; nothing when one has none. */
export function excelLineBox(faces: readonly SizedFace[]): LineBox | undefined {
  if (faces.length === 0 || faces.some(({ metrics }) => !metrics.excel)) return undefined;
  return {
    ascent: largest(faces, (face) => boxOf(face, true)!.ascent),
    descent: largest(faces, (face) => boxOf(face, true)!.descent),
  };
}

function boxOf({ metrics, sizePx }: SizedFace, isExcel: boolean): LineBox | undefined {
  const box = isExcel ? metrics.excel : metrics.glyph;
  return box && { ascent: box.ascent * sizePx, descent: box.descent * sizePx };
}

/** A line may have more items than a call takes arguments. */
export function largest<Item>(items: readonly Item[], read: (item: Item) => number): number {
  return items.reduce((most, item) => Math.max(most, read(item)), 0);
}

/** Halves go up, as everywhere in this file. */
function toStep(length: number, step: number): number {
  return Math.floor(length / step + 0.5) * step;
}

/** The line box of text that is not aligned by its baseline. Offsets keep to steps. */
export function fontAlignLineBox(
  alignment: VerticalAlignment,
  faces: readonly SizedFace[],
  isExcel: boolean,
  step: number,
): LineBox | undefined {
  const boxes = faces.map((face) => boxOf(face, isExcel)).filter((box) => box !== undefined);
  if (boxes.length < faces.length) return undefined;
  if (isExcel && alignment === "b") {
    return {
      ascent: largest(boxes, ({ ascent, descent }) => ascent + descent / 2),
      descent: largest(boxes, ({ descent }) => descent / 2),
    };
  }
  const height = isExcel
    ? largest(boxes, ({ ascent, descent }) => ascent + descent)
    : SINGLE_LINE_HEIGHT * largest(faces, ({ sizePx }) => sizePx);
  if (alignment === "t") return { ascent: 0, descent: height };
  if (alignment === "ctr") return { ascent: height / 2, descent: height / 2 };
  const descent = (height - toStep(shareHeight(faces, height).ascent, step)) / 2;
  return { ascent: height - descent, descent };
}

/** How far below the line's baseline the text of one face stands. */
export function fontAlignOffset(
  alignment: VerticalAlignment,
  face: SizedFace,
  isExcel: boolean,
  step: number,
): number | undefined {
  const box = boxOf(face, isExcel);
  if (!box) return undefined;
  const { ascent, descent } = box;
  if (alignment === "b") return -toStep(descent / 2, step);
  return toStep(alignment === "t" ? ascent : (ascent - descent) / 2, step);
}
