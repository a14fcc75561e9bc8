// The one sign that stands for a name without a picture.

const parentheses = /[()（）]/g;
const eastAsian = /[\u3400-\u9fff\u3040-\u30ff\uac00-\ud7af]/;
/** They are written before the consonant that they are said after. */
const thaiVowel = /^[\u0e40-\u0e44]/;
let signs: Intl.Segmenter | undefined;

/** Given names stand last in East Asian names, and first in others. */
export function personInitial(name: string): string {
  const called =
    name.replace(/\s*[(（][^()（）]*[)）]\s*$/, "").trim() ||
    name.replace(parentheses, "").trim() ||
    name.trim();
  const last = [...called].at(-1) ?? "";
  return eastAsian.test(last) ? last : (firstSign(called) ?? "?");
}

export function placeInitial(name: string): string {
  return firstSign(name.trim()) ?? "W";
}

/** Whole, as a flag of two halves is, and as one capital: that of "ß" would be two. */
function firstSign(name: string): string | undefined {
  signs ??= new Intl.Segmenter(undefined, { granularity: "grapheme" });
  const [first] = signs.segment(name.replace(thaiVowel, ""));
  const sign = first?.segment;
  const capital = sign?.toUpperCase();
  return capital?.length === sign?.length ? capital : sign;
}
