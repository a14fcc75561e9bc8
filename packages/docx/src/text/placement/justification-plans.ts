// Where a justified line opens, and how far: between its words, or between all of its
// characters.

import { graphemeClusterOffsets, mayShareGrapheme } from "@orvane/core/text/grapheme-clusters";
import type {
  GapSegment,
  JustificationPlan,
  SegmentStretch,
} from "@orvane/core/text/justification-gaps";
import type { RetainedSegment, RetainedTextSegment } from "./placement-records.ts";
import { trailingSpaceStart } from "./trailing-spaces.ts";

/**
 * Writable, because alignGapPlanToClusters stores the splits first and can fill in the widths only
 * when all gaps are counted.
 */
export type MutableStretch = { -readonly [Member in keyof SegmentStretch]: SegmentStretch[Member] };

/** The segments as the search for gaps sees them: text that may open, and all else. */
export function justificationGapItems(
  segments: readonly RetainedSegment[],
  trimsTrailingSpaces: boolean,
): GapSegment[] {
  // Walks back over blank texts and anchor hosts, so that tail ends as the index where the blank
  // end of the line begins. For "ab", an anchor host and "  " it stops at 1.
  let tail = segments.length;
  let hasTrailingSpaces = false;
  while (tail > 0) {
    const segment = segments[tail - 1]!;
    if (segment.kind === "text") {
      const visible = trailingSpaceStart(segment.text);
      // Set before the loop may stop, so spaces that end the last visible text count as well.
      hasTrailingSpaces ||= visible < segment.text.length;
      if (visible > 0) break;
    } else if (segment.kind !== "anchor-host") {
      break;
    }
    tail -= 1;
  }
  return segments.map((segment, index) => {
    if (segment.kind === "text") return segment.fixedPitch ? {} : { text: segment.text };
    const isInTail = index >= tail && hasTrailingSpaces && trimsTrailingSpaces;
    // An anchor host among trailing spaces passes as empty text, not as an item of another kind.
    return segment.kind === "anchor-host" && isInTail ? { text: "" } : {};
  });
}

interface SpreadRequest {
  readonly segments: readonly RetainedSegment[];
  readonly slackPt: number;
  readonly firstContent: number;
  readonly order: readonly number[];
  readonly trimsTrailingSpaces: boolean;
}

/** Spreads a left-to-right line evenly over all that follows its last tab. */
export function planCharacterDistribution(request: SpreadRequest): JustificationPlan | undefined {
  const { segments, slackPt, order } = request;
  const units = distributionUnits(request);
  // A text counts one unit for each grapheme, anything else one. A single unit has no neighbour to
  // open towards.
  const unitCount = Array.from(units.values()).reduce((sum, starts) => sum + starts.length, 0);
  if (unitCount < 2 || slackPt <= 0) return undefined;

  // Nothing opens after the segment at the line's visual end. It is looked up in order, since the
  // last segment in the text may stand elsewhere.
  const visuallyLast = order.findLast((index) => units.has(index));
  const indices = [...units.keys()];
  const closed = closedSegments(segments, indices);
  let gapCount = 0;
  // Each segment has a gap between its own units and one behind it, unless it is closed or
  // visually last. "abc" and "de" with 12 pt to fill give 2 + 1 + 1 = 4 gaps of 3 pt.
  for (const [index, starts] of units) {
    gapCount += starts.length - 1;
    if (index !== visuallyLast && !closed.has(index)) gapCount += 1;
  }
  // Two fixed-pitch segments of one fit-text region have two units but no gap, and the division
  // below needs at least one.
  if (gapCount === 0) return undefined;

  const perGap = slackPt / gapCount;
  const perSeg = new Map<number, SegmentStretch>();
  for (const [index, starts] of units) {
    // The first start is the segment's own edge; the gap there belongs to the segment before it.
    const splitBefore = starts.slice(1);
    const trailingGap = index !== visuallyLast && !closed.has(index);
    perSeg.set(index, {
      splitBefore,
      gapDeltas: splitBefore.map(() => perGap),
      internalStretch: perGap * splitBefore.length,
      trailingGap,
      trailingDelta: trailingGap ? perGap : 0,
    });
  }
  return { perGap, perSeg };
}

/** Finds where the graphemes of each segment begin. Offsets count code points. */
function distributionUnits({
  segments,
  firstContent,
  trimsTrailingSpaces,
}: SpreadRequest): Map<number, number[]> {
  const lastTab = segments.findLastIndex(({ kind }) => kind === "tab");
  const units = new Map<number, number[]>();
  let isTrimming = trimsTrailingSpaces;
  // Goes backwards so that trimming ends at the first thing that is not a trailing space. Without
  // a tab lastTab is -1 and firstContent alone sets the limit.
  for (let at = segments.length - 1; at >= Math.max(firstContent, lastTab + 1); at--) {
    const segment = segments[at]!;
    // Takes no unit and leaves trimming on, so spaces before it are still trimmed.
    if (segment.kind === "anchor-host") continue;
    if (segment.kind !== "text") {
      isTrimming = false;
      units.set(at, [0]);
      continue;
    }
    const length = isTrimming ? trailingSpaceStart(segment.text) : segment.text.length;
    if (length === 0) continue;
    isTrimming = false;
    // Fixed-pitch text is one unit: it may open behind, but not inside.
    units.set(at, segment.fixedPitch ? [0] : graphemeStarts(segment, length));
  }
  // Back to ascending order, which closedSegments needs to find the neighbour of each segment.
  return new Map([...units].reverse());
}

function graphemeStarts({ text, clusters }: RetainedTextSegment, length: number): number[] {
  const starts = clusters.map(({ range }) => range.start).filter((start) => start < length);
  let codePoints = 0;
  let from = 0;
  // Clusters begin at UTF-16 offsets, which must ascend here, as each step counts only the code
  // points since the last start. Starts 0, 1 and 3 around a surrogate pair become 0, 1 and 2.
  return starts.map((start) => {
    codePoints += Array.from(text.slice(from, start)).length;
    from = start;
    return codePoints;
  });
}

/** Nothing opens inside a grapheme or a fit-text region that goes on in the next segment. */
function closedSegments(
  segments: readonly RetainedSegment[],
  indices: readonly number[],
): ReadonlySet<number> {
  const closed = new Set<number>();
  for (const [at, index] of indices.entries()) {
    const segment = segments[index]!;
    // The neighbour is the next segment with units, so anchor hosts between two texts are passed
    // over. After the last one, index -1 yields undefined.
    const next = segments[indices[at + 1] ?? -1];
    if (segment.kind !== "text" || next?.kind !== "text") continue;
    const region = segment.fitText?.regionIndex;
    // Without the check for undefined, two texts outside any region would seem to share one.
    const goesOn = region !== undefined && region === next.fitText?.regionIndex;
    if (goesOn || sharesGrapheme(segment.text, next.text)) closed.add(index);
  }
  return closed;
}

function sharesGrapheme(text: string, next: string): boolean {
  if (!mayShareGrapheme(text, next)) return false;
  // The texts share a grapheme if no cluster begins at their seam, as when "e" is followed by a
  // combining accent.
  return !graphemeClusterOffsets(text + next).includes(text.length);
}

export function planTotal({ perSeg }: Pick<JustificationPlan, "perSeg">): number {
  let total = 0;
  for (const { internalStretch, trailingDelta } of perSeg.values()) {
    total += internalStretch + trailingDelta;
  }
  return total;
}

/** Even gaps that cannot open, inside a ligature or before a mark, leave their share to the others. */
export function alignGapPlanToClusters(
  plan: JustificationPlan | undefined,
  segments: readonly RetainedSegment[],
): JustificationPlan | undefined {
  // A plan with perGap 0 comes back as it is, whatever its segments hold.
  if (!plan || plan.perGap === 0) return plan;
  const perSeg = new Map<number, MutableStretch>();
  let gaps = 0;
  for (const [index, stretch] of plan.perSeg) {
    const segment = segments[index]!;
    const next = segments[index + 1];
    const splitBefore =
      segment.kind === "text" ? clusterSplits(segment, stretch.splitBefore) : stretch.splitBefore;
    const isClosed =
      segment.kind === "text" && next?.kind === "text" && sharesGrapheme(segment.text, next.text);
    const trailingGap = stretch.trailingGap && !isClosed;
    gaps += splitBefore.length + (trailingGap ? 1 : 0);
    // The widths copied here are still those of the old plan; the second loop replaces them.
    perSeg.set(index, { ...stretch, splitBefore, trailingGap });
  }
  if (gaps === 0) return undefined;
  // The total stays that of the old plan. If one of 4 gaps of 3 pt falls away, the other three get
  // 4 pt each.
  const perGap = planTotal(plan) / gaps;
  for (const stretch of perSeg.values()) {
    stretch.gapDeltas = stretch.splitBefore.map(() => perGap);
    stretch.internalStretch = perGap * stretch.splitBefore.length;
    stretch.trailingDelta = stretch.trailingGap ? perGap : 0;
  }
  return { perGap, perSeg };
}

function clusterSplits(
  { text, clusters }: RetainedTextSegment,
  splits: readonly number[],
): readonly number[] {
  if (splits.length === 0) return splits;
  // The first cluster is left out because its start is the segment's edge, not a place inside it.
  const starts = new Set(clusters.slice(1).map(({ range }) => range.start));
  const offsets = codePointOffsets(text);
  // Splits count code points, cluster starts UTF-16 units, so each split is translated first. If
  // "fi" in "fig" is one cluster, splits 1 and 2 leave only 2.
  return splits.filter((split) => starts.has(offsets[split]!));
}

/** Where each code point begins, in UTF-16 units. */
export function codePointOffsets(text: string): number[] {
  const offsets: number[] = [];
  let offset = 0;
  // Iterating a string yields whole code points, so a surrogate pair gets one entry and moves the
  // offset by 2. The end of the text has no entry.
  for (const character of text) {
    offsets.push(offset);
    offset += character.length;
  }
  return offsets;
}
