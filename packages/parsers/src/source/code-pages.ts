// Decoders for the sets of letters that older formats know by number.

import { letterDecoder } from "@orvane/core/text/letter-decoder";

const otherSets: ReadonlyMap<number, string> = new Map([
  [866, "ibm866"],
  [932, "shift_jis"],
  [936, "gbk"],
  [949, "euc-kr"],
  [950, "big5"],
  [10000, "macintosh"],
  [10007, "x-mac-cyrillic"],
  [32768, "macintosh"],
  [65001, "utf-8"],
]);

/** Numbers that nobody knows stand for the letters of Western Europe. */
export function codePageLabel(number: number): string {
  const isWindows = number === 874 || (number >= 1250 && number <= 1258);
  return otherSets.get(number) ?? `windows-${isWindows ? number : 1252}`;
}

export function codePageDecoder(number: number): (letters: Uint8Array) => string {
  return letterDecoder(codePageLabel(number));
}
