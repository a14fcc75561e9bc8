// A justified line takes one more word than fits when its spaces have only a little to
// give up for it: less than a quarter of their width, and less than stretching them
// would cost the line that ends without the word.

import { addToLine, textSegmentBox } from "../lines/add-to-line.ts";
import type { Breaker } from "../lines/breaker-records.ts";
import {
  type GapItem,
  justifiedCompressionEligible,
  lineGapModel,
  lineItems,
} from "../lines/line-gaps.ts";
import { availW, fitsLine, visibleLength } from "../lines/line-widths.ts";
import { autoSpaceLeading } from "../segments/segment-advance.ts";
import type { TextSegment } from "../segments/segment-records.ts";
import { sliceSegment } from "../segments/slice-segment.ts";
import { breakableEastAsianText } from "../shaping/text-classes.ts";
import { defersWordAfterClassChange } from "./joined-words.ts";
import type { TextCandidate } from "./text-on-line.ts";

/** Takes in a word that does not fit as it stands, along with the segments joined to it. */
export function admitJustifiedUnit(breaker: Breaker, candidate: TextCandidate): boolean {
  const { request, state } = breaker;
  const { segment } = candidate;
  if (!justifiedCompressionEligible(breaker) || state.currentLine.length === 0) return false;
  if (segment.joinPrev) return false;
  if (!segment.autoSpaceBeforePt && defersWordAfterClassChange(breaker, segment)) return false;
  const isWordsOnly = request.justifiedCompression!.admissionOnly;
  const isRefused = ({ text }: TextSegment) => isWordsOnly && breakableEastAsianText(text);
  if (isRefused(segment)) return false;

  const unit = [candidate];
  let unitPt = candidate.width;
  for (const follower of unitFollowers(breaker, segment)) {
    // No line has gaps for as much as it holds.
    if (unitPt > availW(breaker) || isRefused(follower)) return false;
    const box = textSegmentBox(breaker, follower);
    unit.push({ segment: follower, width: box.width, box });
    unitPt += box.width;
  }
  if (fitsLine(breaker, unitPt)) return false;
  const items = unit.map((member) => ({ segment: member.segment, widthPt: member.width }));
  const compressionPt = compressionFor(breaker, items);
  if (compressionPt === undefined) return false;
  for (const member of unit) {
    if (member !== candidate) state.queue.shift();
    addToLine(breaker, member.segment, member.width, member.box);
  }
  state.justifiedCompressionPt = compressionPt;
  return true;
}

/** The rest of the word, and the spaces behind it. */
function* unitFollowers({ state }: Breaker, first: TextSegment): Generator<TextSegment> {
  if (first.rubyGroup) return;
  let endsWithSpace = first.text.endsWith(" ");
  for (const next of state.queue) {
    if (next.kind !== "text" || next.rubyGroup || next.fitText) break;
    const isWord = visibleLength(next.text) > 0;
    if (!next.joinPrev && ((endsWithSpace && isWord) || next.autoSpaceBeforePt)) break;
    yield next;
    if (next.text !== "") endsWithSpace = next.text.endsWith(" ");
  }
}

/** What the line has to give up for the first part of a text; undefined when it is too much. */
export function justifiedCompressionFor(
  breaker: Breaker,
  segment: TextSegment,
  end: number,
): number | undefined {
  const head = sliceSegment(segment, 0, end);
  const widthPt = breaker.measurer.advance(head) + autoSpaceLeading(head);
  return compressionFor(breaker, [{ segment: head, widthPt }]);
}

function compressionFor(breaker: Breaker, added: readonly GapItem[]): number | undefined {
  const present = lineItems(breaker);
  const available = availW(breaker);
  const line = lineGapModel(breaker, [...present, ...added], false);
  const overflowPt = line.visibleWidthPt - available;
  if (overflowPt <= 0) return 0;

  const { naturalGapSum, lineEndSeparatorPt } = line;
  if (overflowPt > naturalGapSum / 4) return undefined;
  const without = lineGapModel(breaker, present, false);
  const opportunityPt = without.naturalGapSum + without.lineEndSeparatorPt;
  const squeezing = overflowPt / (naturalGapSum + lineEndSeparatorPt);
  const stretching = (available - without.visibleWidthPt) / opportunityPt;
  return opportunityPt > 0 && squeezing <= stretching / 2 ? overflowPt : undefined;
}
