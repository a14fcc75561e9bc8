// Text as words, each with the space behind it. A line may end at every space but the
// no-break ones, which are letters here; at the space without width; and behind a dash.

import { graphemeClusterOffsets } from "@orvane/core/text/grapheme-clusters";
import { defaultKinsokuRules } from "@orvane/core/text/kinsoku";
import { lineBreakOpportunities, needsLineBreakAlgorithm } from "@orvane/core/text/line-breaks";

const spaces = "\\t-\\r \\u1680\\u2000-\\u2006\\u2008-\\u200b\\u2028\\u2029\\u205f\\u3000";
const dashes = "\\u2010\\u2012-\\u2014";
const space = new RegExp(`[${spaces}]`);
const dash = new RegExp(`[${dashes}]`);
const words = new RegExp(`(?=[^])[^${spaces}${dashes}]*[${dashes}]*[${spaces}]*`, "g");
const numbersAndText = /\d+(?:[.,:/]\d+)*|\D+/g;
/** Latin letters as wide as an ideograph are like one. */
const latinAndOthers =
  /(?:(?![\uff00-\uffef])\p{Script=Latin}\p{M}*)+|(?:[\uff00-\uffef]|\P{Script=Latin})+/gu;

/** Words without an end are cut, so that no line looks at all of one. */
const MOST_AT_ONCE = 120;
const MOST_IN_ONE_PIECE = 500;

export interface WordOptions {
  /** They run from left to right in text that runs the other way. */
  readonly cutsNumbers?: boolean;
  /** Spaces as wide as an ideograph are not like the others. */
  readonly cutsWideSpaces?: boolean;
  /** East Asian fonts have some Latin letters, which keep away from ideographs all the same. */
  readonly cutsLatin?: boolean;
}

export function wordPieces(text: string, options: WordOptions): readonly string[] {
  let pieces: readonly string[] = text.match(words) ?? [];
  if (pieces.some((word) => word.length > MOST_AT_ONCE)) {
    pieces = pieces.flatMap((word) => stretchesOf(word, MOST_AT_ONCE));
  }
  if (options.cutsWideSpaces) pieces = pieces.flatMap((word) => word.match(/\u3000+|[^\u3000]+/g)!);
  if (options.cutsLatin) pieces = pieces.flatMap((word) => word.match(latinAndOthers)!);
  if (options.cutsNumbers) pieces = pieces.flatMap((word) => word.match(numbersAndText)!);
  return pieces;
}

/** Text that stays in one piece, unless it fills several lines. */
export function wholePieces(text: string): readonly string[] {
  return stretchesOf(text, MOST_IN_ONE_PIECE);
}

function stretchesOf(text: string, longest: number): string[] {
  const stretches: string[] = [];
  let from = 0;
  while (text.length - from > longest) {
    const to = from + seamIn(text.slice(from, from + longest));
    stretches.push(text.slice(from, to));
    from = to;
  }
  return [...stretches, text.slice(from)];
}

/** The last place where a line may end, or else one between two characters. */
function seamIn(stretch: string): number {
  // Half of a pair would count as a character of its own.
  const text = stretch.replace(/[\ud800-\udbff]$/, "");
  const seams = needsLineBreakAlgorithm(text)
    ? lineBreakOpportunities(text, { cjk: true })
    : graphemeClusterOffsets(text);
  const { lineStartForbidden, lineEndForbidden } = defaultKinsokuRules;
  const isFree = (offset: number) =>
    !lineStartForbidden.has(text.codePointAt(offset)!) &&
    !lineEndForbidden.has(text.charCodeAt(offset - 1));
  return seams.findLast(isFree) ?? seams.at(-1) ?? text.length;
}

/** Whether the next piece is a word of its own. */
export function endsWord(piece: string): boolean {
  return endsWithSpace(piece) || dash.test(piece.charAt(piece.length - 1));
}

export function startsWithSpace(text: string): boolean {
  return space.test(text.charAt(0));
}

export function endsWithSpace(text: string): boolean {
  return space.test(text.charAt(text.length - 1));
}
