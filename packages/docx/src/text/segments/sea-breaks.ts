// Scripts such as Thai write no spaces between their words: lines end where only a dictionary
// tells. A word may change its looks anywhere, so words are sought in the text of neighbouring
// segments as a whole.

import { defaultKinsokuRules } from "@orvane/core/text/kinsoku";
import { lineBreakOpportunities, needsLineBreakAlgorithm } from "@orvane/core/text/line-breaks";
import type { TextAround } from "./segment-joins.ts";
import type { MeasuredSegment, TextSegment } from "./segment-records.ts";
import { isNoBreakOffset } from "./slice-segment.ts";
import { endsWithSpace } from "./word-pieces.ts";

/** Neighbouring segments up to the next space. */
interface Phrase {
  readonly segments: TextSegment[];
  text: string;
  hasUnspacedWords: boolean;
}

export function findSeaBreaks(
  segments: readonly MeasuredSegment[],
  { before, after }: TextAround = { before: "", after: "" },
): void {
  const isUnspaced = ({ text }: TextSegment) => needsLineBreakAlgorithm(text);
  if (!segments.some((segment) => segment.kind === "text" && isUnspaced(segment))) return;
  let start = before;
  let phrase: Phrase = { segments: [], text: "", hasUnspacedWords: false };
  const close = (end = "") => {
    if (phrase.hasUnspacedWords) breakPhrase(phrase, start, end);
    phrase = { segments: [], text: "", hasUnspacedWords: false };
    start = "";
  };
  for (const segment of segments) {
    if (segment.kind !== "text") {
      close();
      continue;
    }
    phrase.segments.push(segment);
    phrase.text += segment.text;
    phrase.hasUnspacedWords ||= isUnspaced(segment);
    if (endsWithSpace(segment.text)) close();
  }
  close(after);
}

/** The texts at both ends tell where its first and its last word are cut. */
function breakPhrase({ segments, text }: Phrase, before: string, after: string): void {
  const options = { cjk: true, kinsoku: defaultKinsokuRules };
  const breaks = lineBreakOpportunities(before + text + after, options);
  let next = 0;
  let start = before.length;
  let previous = "";
  for (const segment of segments) {
    // The place of an anchored object does not part a word, and joins none.
    if (segment.text === "") continue;
    const end = start + segment.text.length;
    while (breaks[next]! < start) next += 1;
    const isBreak = breaks[next] === start;
    if (isBreak) next += 1;
    const isSeam = needsLineBreakAlgorithm(previous) || needsLineBreakAlgorithm(segment.text);
    if (isSeam && start > 0 && !isBreak && !segment.explicitBreakBefore) {
      segment.joinPrev = true;
    }
    const first = next;
    while (breaks[next]! < end) next += 1;
    if (needsLineBreakAlgorithm(segment.text)) {
      const inside = breaks.slice(first, next).map((offset) => offset - start);
      segment.seaBreaks = inside.filter((offset) => !isNoBreakOffset(segment, offset));
    }
    previous = segment.text;
    start = end;
  }
}
