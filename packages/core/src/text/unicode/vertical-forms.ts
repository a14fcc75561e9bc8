// Characters that Unicode has a second time, in the form they take in vertical text.

import type { Context2d } from "../../canvas/context-2d.ts";
import { verticalFormPairs } from "./vertical-forms-data.ts";

let forms: ReadonlyMap<number, number> | undefined;

export function verticalFormOf(codePoint: number): number | undefined {
  forms ??= new Map(
    Array.from(verticalFormPairs.match(/../gu) ?? [], (pair) => [
      pair.codePointAt(0)!,
      pair.codePointAt(1)!,
    ]),
  );
  return forms.get(codePoint);
}

const cornerMarks = /^[、。，．]/u;
const smallKana = /^[ぁぃぅぇぉっゃゅょゎゕゖァィゥェォッャュョヮヵヶㇰ-ㇿ]/u;

/**
 * How far a character stands to the right and above its usual place where text runs down, in ems.
 * Fonts have a second glyph for it, which has to be fetched first; it differs by little. Those
 * for Taiwan and Hong Kong have commas in the middle, well above the baseline, where they stay.
 * The context has the font.
 */
export function verticalShiftOf(context: Context2d, text: string): number {
  if (!cornerMarks.test(text)) return smallKana.test(text) ? 0.12 : 0;
  const { width, actualBoundingBoxDescent } = context.measureText(text);
  // Browsers round heights to whole pixels, which counts for small letters.
  return actualBoundingBoxDescent < -0.06 * width ? 0 : 0.6;
}
