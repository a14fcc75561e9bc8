// Here is decided between which segments of a paragraph a line may end. Left alone it may
// between any two, but some words were cut only because their looks or their font changes.

import { joinsLetters } from "@orvane/core/text/joined-letters";
import { defaultKinsokuRules } from "@orvane/core/text/kinsoku";
import { isNoBreakPair, needsLineBreakAlgorithm } from "@orvane/core/text/line-breaks";
import { breakableEastAsianText, hasHangul } from "../shaping/text-classes.ts";
import type { MeasuredSegment, TextSegment } from "./segment-records.ts";
import { endsWithSpace, startsWithSpace } from "./word-pieces.ts";

/**
 * A paragraph may be cut in parts. These are the characters beside this one, or nothing
 * beside an object.
 */
export interface TextAround {
  readonly before: string;
  readonly after: string;
  /** The word before may be hyphenated at its end. */
  readonly isBehindHyphen?: boolean;
}

export function joinSegments(
  segments: readonly MeasuredSegment[],
  { before, after, isBehindHyphen }: TextAround = { before: "", after: "" },
): void {
  const [first] = segments;
  let previous: TextSegment | undefined;
  if (before !== "" && first?.kind === "text") {
    const hyphen = { offset: before.length, glyph: first };
    const optionalHyphenBreaks = isBehindHyphen ? [hyphen] : undefined;
    previous = { ...first, text: before, optionalHyphen: undefined, optionalHyphenBreaks };
  }
  let hasOptionalHyphens = false;
  for (const segment of segments) {
    if (segment.kind !== "text") {
      previous = undefined;
      continue;
    }
    if (previous && !segment.joinPrev && isJoined(previous, segment)) segment.joinPrev = true;
    if (previous && joinsLetters(previous.text, segment.text)) joinForms(previous, segment);
    hasOptionalHyphens ||= hasOptionalHyphen(segment);
    // The place of an anchored object does not part a word.
    if (!previous || segment.text !== "" || segment.optionalHyphen) previous = segment;
  }
  if (previous && joinsLetters(previous.text, after)) {
    previous.textShapeRequest = { ...previous.textShapeRequest, joinsNext: true };
  }
  if (hasOptionalHyphens) markHyphenatedWords(segments);
}

function isJoined(previous: TextSegment, segment: TextSegment): boolean {
  const { text, fitText } = segment;
  if (fitText && fitText.regionIndex === previous.fitText?.regionIndex) return true;
  if (text === "") return !endsWithSpace(previous.text);
  if (startsWithSpace(text)) {
    // Where spaces need room, they would begin the next line.
    return text.startsWith(" ") || segment.sourceRunIndex === previous.sourceRunIndex;
  }
  if (endsWithSpace(previous.text)) return false;
  if (endsWithOptionalHyphen(previous)) return true;
  if (previous.text === "") return false;
  if (defaultKinsokuRules.lineStartForbidden.has(text.codePointAt(0)!)) return true;
  return !segment.explicitBreakBefore && !mayPart(previous.text, text);
}

/** A word may change its looks between two letters that are written in one stroke. */
function joinForms(previous: TextSegment, segment: TextSegment): void {
  previous.textShapeRequest = { ...previous.textShapeRequest, joinsNext: true };
  segment.textShapeRequest = { ...segment.textShapeRequest, joinsPrevious: true };
}

/** Whether a line may end between two characters of different segments, with no space at hand. */
function mayPart(before: string, after: string): boolean {
  if (needsLineBreakAlgorithm(before) || needsLineBreakAlgorithm(after)) return true;
  if (breakableEastAsianText(before) || breakableEastAsianText(after)) return true;
  return !isNoBreakPair(asLetter(lastCodePoint(before)), asLetter(after.codePointAt(0)!));
}

/** Lines end between Korean words as they do between Latin ones. */
function asLetter(codePoint: number): number {
  return hasHangul(String.fromCodePoint(codePoint)) ? 0x61 : codePoint;
}

function lastCodePoint(text: string): number {
  const last = text.charCodeAt(text.length - 1);
  const isPair = last >= 0xdc00 && last <= 0xdfff && text.length > 1;
  return isPair ? text.codePointAt(text.length - 2)! : last;
}

function hasOptionalHyphen(segment: TextSegment): boolean {
  return segment.optionalHyphen !== undefined || segment.optionalHyphenBreaks !== undefined;
}

function endsWithOptionalHyphen({ text, optionalHyphen, optionalHyphenBreaks }: TextSegment) {
  return optionalHyphen !== undefined || optionalHyphenBreaks?.at(-1)?.offset === text.length;
}

/** Their words are placed as a whole, or up to one of the hyphens. */
function markHyphenatedWords(segments: readonly MeasuredSegment[]): void {
  let word: TextSegment[] = [];
  const closeWord = () => {
    if (word.some(hasOptionalHyphen)) for (const part of word) part.optionalHyphenWord = true;
    word = [];
  };
  for (const segment of segments) {
    if (segment.kind !== "text" || !segment.joinPrev) closeWord();
    if (segment.kind === "text") word.push(segment);
  }
  closeWord();
}
