// Where a number stands on a decimal tab: at its decimal sign, which is that of the
// language it is written in, or else behind its last digit.

import type { TextSegment } from "./segment-records.ts";

type SetText = Pick<TextSegment, "text" | "textShapeRequest">;

export interface DecimalPlace {
  /** The offset counts in all texts together, as if they were one. */
  readonly offset: number;
  readonly isSign: boolean;
}

const wholeNumber = /\p{Nd}+(?:[.,'’\u00a0\u202f]\p{Nd}{3}(?!\p{Nd}))*/u;

/** The texts follow each other: a number may change its looks anywhere. */
export function decimalPlace(texts: readonly SetText[]): DecimalPlace | undefined {
  const text = texts.map((segment) => segment.text).join("");
  const sign = text.indexOf(decimalSignOf(texts[0]?.textShapeRequest.language));
  if (sign >= 0) return { offset: sign, isSign: true };
  const number = wholeNumber.exec(text);
  return number ? { offset: number.index + number[0].length, isSign: false } : undefined;
}

const signs = new Map<string, string>();

function decimalSignOf(language = "en"): string {
  let sign = signs.get(language);
  if (sign === undefined) {
    sign = writesComma(language) ? "," : ".";
    signs.set(language, sign);
  }
  return sign;
}

function writesComma(language: string): boolean {
  try {
    return /[,٫]/.test((1.5).toLocaleString(language, { numberingSystem: "latn" }));
  } catch {
    // A tag that names no language.
    return false;
  }
}
