// Where the characters that a reader sees begin. Most of them are a letter, or a letter
// and its marks; the platform's segmenter, which takes far longer, is asked about the rest.

import { segmentStarts } from "./segment-starts.ts";

const hangulParts = "\\u1100-\\u11ff\\ua960-\\ua97f\\ud7b0-\\ud7ff";
/** What belongs to the character before it wherever it stands. */
const marks = "\\p{M}\\u0e33\\u0eb3\\u200c\\u200d\\uff9e\\uff9f";
/** Letters and pictures that join by rules of their own; some signs stand before their letter. */
const ownRules = `${hangulParts}\\p{Regional_Indicator}\\p{Emoji_Modifier}\\u{e0020}-\\u{e007f}\\u0600-\\u0605\\u06dd\\u070f\\u0890\\u0891\\u08e2\\u0d4e\\u{110bd}\\u{110cd}\\u{111c2}\\u{111c3}\\u{1193f}\\u{11941}\\u{11a3a}\\u{11a84}-\\u{11a89}\\u{11d46}\\u{11f02}`;

const joining = new RegExp(`[${marks}${ownRules}]|\\r\\n`, "u");
const needsSegmenter = new RegExp(
  `(?![\\u200c\\u200d])[${ownRules}\\p{Extended_Pictographic}\\p{Cc}\\p{Cf}\\p{Zl}\\p{Zp}]`,
  "u",
);

/** They make two consonants one, and so does that of Sinhala with a joiner behind it. */
const linkers = "\\u094d\\u09cd\\u0acd\\u0b4d\\u0c4d\\u0ccd\\u0d4d\\u1039\\u17d2\\u1b44\\ua9c0";
const linker = `(?:[${linkers}]|\\u0dca(?=\\u200d))`;
const letters = new RegExp(
  `(?:\\p{Lo}[\\p{Mn}\\u200d]{0,4}${linker}[\\p{Mn}\\u200d]{0,4}(?=\\p{Lo}))*[^][${marks}]*`,
  "gu",
);

const mark = new RegExp(`[${marks}]`, "gu");
/** Nothing in the text is longer than a unit, or joins what stands behind it. */
const partsByMarks = new RegExp(`^[^\\ud800-\\udfff${linkers}\\u0dca]*$`);

const joinedConsonants = new RegExp(`${linker}[\\p{Mn}\\u200d]{0,4}(?=\\p{Lo})`, "gu");

/** How many consonants are written in one sign with the one before them. */
export function countJoinedConsonants(text: string): number {
  return text.match(joinedConsonants)?.length ?? 0;
}

/** Most texts, told apart in a fraction of the time: each unit is a character. */
const plainText =
  /^[\x20-\u02ff\u0370-\u0482\u048a-\u0559\u2010-\u2027\u3000-\u3029\u3030-\u3096\u309b-\u30ff\u3400-\u4dbf\u4e00-\u9fff\uac00-\ud7a3\uff01-\uff9d]*$/;

/** Undefined until first needed; null when the platform has none. */
let segmenter: Intl.Segmenter | null | undefined;

function platformSegmenter(): Intl.Segmenter | null {
  if (segmenter === undefined) {
    try {
      segmenter = new Intl.Segmenter(undefined, { granularity: "grapheme" });
    } catch {
      segmenter = null;
    }
  }
  return segmenter;
}

/** Offsets in UTF-16 units, ascending, without 0 and without the text's length. */
export function graphemeClusterOffsets(text: string): number[] {
  if (text.length < 2) return [];
  if (plainText.test(text)) return unitOffsets(text.length);
  if (!joining.test(text)) return startsOf(text);
  const own = needsSegmenter.test(text) ? platformSegmenter() : null;
  if (own) return segmentStarts(own, text);
  return partsByMarks.test(text) ? offsetsBetweenMarks(text) : startsOf(text.match(letters) ?? []);
}

/** Layout asks this of every word, and a loop takes a fraction of what `Array.from` does. */
function unitOffsets(length: number): number[] {
  const offsets: number[] = [];
  for (let at = 1; at < length; at += 1) offsets.push(at);
  return offsets;
}

function offsetsBetweenMarks(text: string): number[] {
  const offsets: number[] = [];
  let at = 1;
  for (const { index } of text.matchAll(mark)) {
    for (; at < index; at += 1) offsets.push(at);
    at = index + 1;
  }
  for (; at < text.length; at += 1) offsets.push(at);
  return offsets;
}

/** The characters that a reader sees. */
export function graphemeClusters(text: string): string[] {
  if (text === "") return [];
  const offsets = graphemeClusterOffsets(text);
  return [0, ...offsets].map((start, index) => text.slice(start, offsets[index]));
}

function startsOf(characters: Iterable<string>): number[] {
  const offsets: number[] = [];
  let offset = 0;
  for (const character of characters) {
    if (offset > 0) offsets.push(offset);
    offset += character.length;
  }
  return offsets;
}

/** Spaces and signs among them. */
function isLatinLetter(unit: number): boolean {
  return unit >= 0x20 && unit < 0x300;
}

/** Whether the two texts may have a character in common; most never do. */
export function mayShareGrapheme(before: string, after: string): boolean {
  if (isLatinLetter(before.charCodeAt(before.length - 1)) && isLatinLetter(after.charCodeAt(0)))
    return false;
  const seam = before.slice(-2) + after.slice(0, 2);
  return !plainText.test(seam) && joining.test(seam);
}

/** The texts of runs, with the rest of a character moved to the run in which it begins. */
export function wholeCharacters(texts: readonly string[]): readonly string[] {
  const isCut = texts.some((text, at) => at > 0 && mayShareGrapheme(texts[at - 1]!, text));
  if (!isCut) return texts;
  const all = texts.join("");
  const ends = [...graphemeClusterOffsets(all), all.length];
  let next = 0;
  let start = 0;
  let end = 0;
  return texts.map((text) => {
    end += text.length;
    while (ends[next]! < end) next += 1;
    const from = start;
    if (end > start) start = ends[next]!;
    return all.slice(from, start);
  });
}
