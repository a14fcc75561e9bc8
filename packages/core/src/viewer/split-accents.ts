// Text with its accents as signs of their own, so that "é" is alike however it is stored, and
// "e" can be found in it.

/**
 * Letters with accents, and the forms of Arabic ones. Russian readers take "й" for a letter
 * of its own.
 */
const accented =
  /[\u00c0-\u024f\u0370-\u0418\u041a-\u0438\u043a-\u04ff\u0622-\u0626\u1e00-\u1fff]/g;

export interface SplitText {
  readonly text: string;
  /** Where a UTF-16 unit of it stands in the text as it was. */
  placeOf(offset: number): number;
}

export function splitAccents(original: string): SplitText {
  const places: number[] = [];
  const parts: string[] = [];
  let done = 0;
  const keep = (end: number) => {
    parts.push(original.slice(done, end));
    for (; done < end; done++) places.push(done);
  };
  for (const { 0: letter, index } of original.matchAll(accented)) {
    const signs = letter.normalize("NFD");
    if (signs === letter) continue;
    keep(index);
    parts.push(signs);
    for (let sign = 0; sign < signs.length; sign++) places.push(index);
    done = index + 1;
  }
  if (parts.length === 0) return { text: original, placeOf: (offset) => offset };
  keep(original.length);
  return { text: parts.join(""), placeOf: (offset) => places[offset]! };
}
