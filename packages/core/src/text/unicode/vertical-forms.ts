// Characters that Unicode has a second time, in the form they take in vertical text.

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
 * Fonts have a second glyph for it, which has to be fetched first; it differs by little.
 */
export function verticalShiftOf(text: string): number {
  if (cornerMarks.test(text)) return 0.6;
  return smallKana.test(text) ? 0.12 : 0;
}
