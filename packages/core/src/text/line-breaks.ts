// Where a line of text may end, by the Unicode Line Breaking Algorithm (UAX #14), with
// the words of scripts that write none apart. Offsets count UTF-16 units.

import { LineBreaker } from "linebreak";
import { type KinsokuRules, kinsokuBreakAdjust } from "./kinsoku.ts";
import { segmentStarts } from "./segment-starts.ts";
import { isBreakAnywhereCharacter } from "./wide-letters.ts";

export interface LineBreakOptions {
  /** East Asian text breaks between its characters; else only where others do. */
  readonly cjk?: boolean | undefined;
  readonly kinsoku?: KinsokuRules | undefined;
}

/** Scripts whose lines end between words that only a dictionary knows. */
const unspacedWords =
  /[\p{Script=Thai}\p{Script=Lao}\p{Script=Khmer}\p{Script=Myanmar}\p{Script=Tai_Le}\p{Script=New_Tai_Lue}\p{Script=Tai_Tham}\p{Script=Tai_Viet}\p{Script=Ahom}]+/gu;
/** Scripts whose lines end at marks or syllables of their own. */
const ownBreaks = /[\p{Script=Tibetan}\p{Script=Javanese}\p{Script=Balinese}]/u;

/** The blocks in which those scripts are written, among few others. */
const mayNeedAlgorithm =
  /[\u0e00-\u109f\u1780-\u17ff\u1950-\u1b7f\ua980-\ua9ff\uaa60-\uaadf\ud805]/;

/** Whether spaces, hyphens and wide characters are not enough to break the text. */
export function needsLineBreakAlgorithm(text: string): boolean {
  if (!mayNeedAlgorithm.test(text)) return false;
  return hasUnspacedWords(text) || ownBreaks.test(text);
}

/** Whether only a dictionary tells some words of the text apart, as in Thai. */
export function hasUnspacedWords(text: string): boolean {
  return text.search(unspacedWords) >= 0;
}

/** The character belongs to a script that puts no spaces between words, such as Thai. */
export function isUnspacedCharacter(codePoint: number): boolean {
  return codePoint >= 0x0e00 && hasUnspacedWords(String.fromCodePoint(codePoint));
}

/** Offsets strictly inside the text, ascending. */
export function lineBreakOpportunities(
  text: string,
  { cjk, kinsoku }: LineBreakOptions = {},
): number[] {
  const offsets = new Set<number>();
  const breaker = new LineBreaker(text);
  for (let next = breaker.nextBreak(); next; next = breaker.nextBreak()) {
    offsets.add(next.position);
  }
  for (const { 0: stretch, index } of text.matchAll(unspacedWords)) {
    for (const offset of wordOffsets(stretch)) offsets.add(index + offset);
  }
  return Array.from(offsets)
    .filter((offset) => {
      if (offset <= 0 || offset >= text.length) return false;
      const before = codePointBefore(text, offset);
      const after = text.codePointAt(offset)!;
      const isEastAsian = isBreakAnywhereCharacter(before) || isBreakAnywhereCharacter(after);
      if (!isEastAsian) return true;
      if (!cjk) return before === 0x20 || before === 0x3000;
      return !kinsoku || kinsokuBreakAdjust([before, after], 1, kinsoku, 1) === 1;
    })
    .sort((left, right) => left - right);
}

const eastAsian = /[\u1100-\u11ff\u2e80-\uffff]/;

/** Where a line may end although there is no space; ascending, and none at all in most texts. */
export function breaksWithoutSpaces(text: string): readonly number[] {
  if (needsLineBreakAlgorithm(text)) return lineBreakOpportunities(text, { cjk: true });
  return eastAsian.test(text) ? eastAsianBreaks(text) : [];
}

function eastAsianBreaks(text: string): number[] {
  const breaks: number[] = [];
  let before = text.codePointAt(0)!;
  for (let at = before > 0xffff ? 2 : 1; at < text.length; ) {
    const after = text.codePointAt(at)!;
    if (isBreakBetween(before, after)) breaks.push(at);
    before = after;
    at += after > 0xffff ? 2 : 1;
  }
  return breaks;
}

function isBreakBetween(before: number, after: number): boolean {
  if (isCommonIdeograph(before) && isCommonIdeograph(after)) return true;
  const isWide = isBreakAnywhereCharacter(before) || isBreakAnywhereCharacter(after);
  return isWide && !isNoBreakPair(before, after);
}

function isCommonIdeograph(codePoint: number): boolean {
  return codePoint >= 0x4e00 && codePoint <= 0x9fff;
}

/** Null once the platform has proved to have none. */
let segmenter: Intl.Segmenter | null | undefined;

function wordOffsets(text: string): number[] {
  if (segmenter === undefined) {
    try {
      segmenter = new Intl.Segmenter(undefined, { granularity: "word" });
    } catch {
      segmenter = null;
    }
  }
  // Words are told from their neighbours, so some are looked at twice.
  return segmenter ? segmentStarts(segmenter, text, 4) : [];
}

function codePointBefore(text: string, offset: number): number {
  const low = text.charCodeAt(offset - 1);
  const isPair = low >= 0xdc00 && low <= 0xdfff && offset > 1;
  return isPair ? text.codePointAt(offset - 2)! : low;
}

const pairs = new Map<number, boolean>();
const PAIRS_KEPT = 4096;

/** Whether the algorithm keeps the two characters together, wherever they stand. */
export function isNoBreakPair(before: number, after: number): boolean {
  const key = before * 0x110000 + after;
  let answer = pairs.get(key);
  if (answer === undefined) {
    // A letter in front keeps the first from counting as the beginning of a text.
    const start = `a${String.fromCodePoint(before)}`;
    const breaker = new LineBreaker(start + String.fromCodePoint(after));
    let next = breaker.nextBreak();
    while (next && next.position < start.length) next = breaker.nextBreak();
    answer = next?.position !== start.length;
    if (pairs.size >= PAIRS_KEPT) pairs.clear();
    pairs.set(key, answer);
  }
  return answer;
}
