// Office documents name several fonts for one run: one for East Asian text, one for
// complex scripts, and one for everything else. These tests tell whose characters are
// whose.

const eastAsian =
  /[\u1100-\u11ff\u2e80-\ua4cf\ua960-\ua97f\uac00-\ud7ff\uf900-\ufaff\uff00-\uffef\u{1aff0}-\u{1b2ff}\u{20000}-\u{3ffff}]/u;

/** Scripts that run from right to left, and those of India and South-East Asia. */
const complex =
  /[\u0590-\u109f\u1780-\u17ff\u19e0-\u19ff\ua8e0-\ua8ff\ua9e0-\ua9ff\uaa60-\uaa7f\ufb1d-\ufdff\ufe70-\ufefc\u{10800}-\u{10fff}\u{1e800}-\u{1efff}]/u;

export function hasEastAsianText(text: string): boolean {
  return eastAsian.test(text);
}

export function isEastAsianCodePoint(codePoint: number): boolean {
  return codePoint >= 0x1100 && eastAsian.test(String.fromCodePoint(codePoint));
}

export function isComplexScriptCodePoint(codePoint: number): boolean {
  return codePoint >= 0x590 && complex.test(String.fromCodePoint(codePoint));
}
