// How a justified line fills its width: by its autospace first, then by its gaps.
// Lengths are points; less than a line needs is negative.

import {
  distributeJustificationSlack,
  type JustificationPlan,
} from "@orvane/core/text/justification-gaps";
import {
  alignGapPlanToClusters,
  justificationGapItems,
  type MutableStretch,
  planCharacterDistribution,
  planTotal,
} from "./justification-plans.ts";
import type { JustificationMode } from "./line-edge-policy.ts";
import type { LinePlacementRequest } from "./line-placement.ts";
import type { RetainedSegment } from "./placement-records.ts";
import { planThaiDistribution } from "./thai-distribution.ts";
import { trailingSpaceStart } from "./trailing-spaces.ts";

/**
 * Widths are taken as measured, before anything is stretched. `contentPt` still holds the trailing
 * spaces, which is why the slack is worked out by adding `trailingSpacePt` back.
 */
export interface JustificationState {
  readonly segments: readonly RetainedSegment[];
  readonly order: readonly number[];
  readonly isRtlLine: boolean;
  readonly mode: JustificationMode | undefined;
  /** The room for the line's content. */
  readonly roomPt: number;
  readonly contentPt: number;
  /** Of spaces that stand beyond the room. */
  readonly trailingSpacePt: number;
  readonly hangPt: number;
}

/**
 * `contentPt` plus `stretchPt` is the width the placed line takes up, so both must be counted from
 * the same base. `contentPt` can differ from the one passed in, because `fillRetainedGaps` may
 * answer with the visible width.
 */
export interface JustifiedLine {
  readonly plan?: JustificationPlan;
  readonly stretchPt: number;
  readonly contentPt: number;
  /** There was nothing to stretch. */
  readonly isCentred: boolean;
}

/** How far one gap may shrink, as a share of the line's ascent. */
const mostShrinking = 0.25;

export function justifyLine(
  request: LinePlacementRequest,
  state: JustificationState,
): JustifiedLine {
  const { alignment, line } = request;
  const { justifiedCompressionPt = 0 } = line;
  // Spreading by characters bypasses autospace and the breaker's gaps. A compressed line may not
  // take this way, as it has to keep to the compression agreed when it was broken.
  if (state.mode === "character" && justifiedCompressionPt <= 0) {
    const plan = planCharacterDistribution({
      ...state,
      slackPt: state.roomPt - state.contentPt + state.trailingSpacePt,
      firstContent: firstContentOf(state),
      trimsTrailingSpaces: trimsSpaces(request, state),
    });
    return { ...unstretched(state), plan, stretchPt: plan ? planTotal(plan) : 0 };
  }
  // The default of 0 hides whether a compression was given at all, hence the second look at
  // `line.justifiedCompressionPt`. A given 0 still selects the breaker's gaps, except for
  // `distribute` and `lowKashida`; a missing one does not.
  const usesBreakersGaps =
    line.gapPlan !== undefined &&
    (justifiedCompressionPt > 0 ||
      (line.justifiedCompressionPt !== undefined &&
        alignment !== "distribute" &&
        alignment !== "lowKashida"));
  if (usesBreakersGaps) return fillRetainedGaps(request, state);
  return state.mode ? fillFreeGaps(request, state) : unstretched(state);
}

function unstretched({ contentPt }: JustificationState): JustifiedLine {
  return { stretchPt: 0, contentPt, isCentred: false };
}

function trimsSpaces({ wordWrap }: LinePlacementRequest, { isRtlLine }: JustificationState) {
  return !isRtlLine && wordWrap;
}

function firstContentOf({ segments, isRtlLine }: JustificationState): number {
  if (isRtlLine) return 0;
  // A line of nothing but spaces finds -1, which becomes 0.
  return Math.max(
    0,
    segments.findIndex((segment) => segment.kind !== "text" || /\S/.test(segment.text)),
  );
}

function afterLastTab(segments: readonly RetainedSegment[]): number {
  // Without a tab this is -1 + 1 = 0, so the whole line is open to stretching.
  return segments.findLastIndex(({ kind }) => kind === "tab") + 1;
}

/** The line was broken with its gaps in mind, and gives up what was agreed there. */
function fillRetainedGaps(request: LinePlacementRequest, state: JustificationState): JustifiedLine {
  // `justifyLine` comes here only when the line has a `gapPlan`; the assertion below depends on
  // that check.
  const { gapPlan, justifiedCompressionPt: compressionPt = 0 } = request.line;
  const { segments, mode, roomPt, trailingSpacePt } = state;
  const { gaps, expansionGaps, visibleWidthPt, lineEndSeparatorPt } = gapPlan!;
  const slackPt = roomPt - visibleWidthPt;
  const isCompressed = compressionPt > 0;
  if (!mode && !isCompressed) return { ...unstretched(state), contentPt: visibleWidthPt };

  // Compression may also close gaps in front of a tab. Expansion starts behind the last one, so
  // that text before it keeps its place.
  const firstGap = isCompressed ? 0 : afterLastTab(segments);
  const autoSpace = mode && widenAutoSpace(segments, slackPt, firstGap);
  const takenPt = autoSpace?.takenPt ?? 0;
  // A compressed line shrinks no further than agreed: a slack of -5 with a compression of 3 gives
  // -3. Without compression the slack stands as it is.
  const targetPt = Math.max(slackPt, isCompressed ? -compressionPt : -Infinity);
  const isOpen = ({ segIndex }: { readonly segIndex: number }) => segIndex >= firstGap;
  const lastContent = trailingSpacePt > 0 ? lastVisiblePlace(segments) : undefined;
  // The gaps come from the breaker, so the items are empty and serve only to keep the segment
  // indices. The unweighted expansion has a slack of its own: with room 100, content 98, trailing
  // spaces 6 and a separator of 3 it is 100 - 98 + 3 = 5, less what autospace took. Gaps at or
  // behind the last visible character are left out of it.
  const plan = alignGapPlanToClusters(
    distributeJustificationSlack(segments.map(emptyItem), targetPt - takenPt, {
      gapModel: { gaps: gaps.filter(isOpen) },
      proportional: true,
      unweightedExpansion: {
        gaps: expansionGaps.filter(
          (gap) =>
            isOpen(gap) &&
            (!lastContent ||
              gap.segIndex < lastContent.segIndex ||
              (gap.segIndex === lastContent.segIndex && gap.cpOffset < lastContent.cpOffset)),
        ),
        slack: roomPt - state.contentPt + Math.min(trailingSpacePt, lineEndSeparatorPt) - takenPt,
      },
    }),
    segments,
  );
  // The total is taken before autospace enters the plan, so `takenPt` is counted once.
  const stretchPt = (plan ? planTotal(plan) : 0) + takenPt;
  return {
    plan: addTrailingGaps(plan, autoSpace?.trailingByIndex),
    stretchPt,
    contentPt: plan?.usedUnweightedExpansion ? state.contentPt : visibleWidthPt,
    isCentred: centresInstead(state, stretchPt, slackPt),
  };
}

function emptyItem() {
  return {};
}

/** The last character that is no space at the line's end. */
function lastVisiblePlace(segments: readonly RetainedSegment[]) {
  for (let segIndex = segments.length - 1; segIndex >= 0; segIndex--) {
    const segment = segments[segIndex]!;
    if (segment.kind === "anchor-host") continue;
    if (segment.kind !== "text") return { segIndex, cpOffset: 0 };
    const visible = trailingSpaceStart(segment.text);
    if (visible > 0) {
      // Gap offsets count code points while `slice` counts UTF-16 units, so the visible part is
      // converted. If it is "ab", the offset is 1.
      return { segIndex, cpOffset: Array.from(segment.text.slice(0, visible)).length - 1 };
    }
  }
  // With nothing visible, no gap lies before this place and the expansion list stays empty.
  return { segIndex: 0, cpOffset: 0 };
}

function fillFreeGaps(request: LinePlacementRequest, state: JustificationState): JustifiedLine {
  const { alignment, line, isLastLine, endsAtHardBreak } = request;
  const { segments, order, isRtlLine, contentPt } = state;
  const firstGap = afterLastTab(segments);
  // Trailing spaces do not use up room: with room 200, content 190 and 4 of trailing spaces, 14
  // are needed. If autospace then takes 5, the gaps get 9.
  const neededPt = state.roomPt - contentPt + state.trailingSpacePt + state.hangPt;
  const autoSpace = widenAutoSpace(segments, neededPt, firstGap);
  const takenPt = autoSpace?.takenPt ?? 0;
  const restPt = neededPt - takenPt;

  const isStretching = restPt > 0;
  const isInnerLine = !line.endsWithBreak && !isLastLine;
  const isThai = alignment === "thaiDistribute";
  const endsHere = line.endsWithBreak || (isLastLine && endsAtHardBreak);
  // Characters are not opened on inner Thai or kashida lines, nor on an ending line whose
  // alignment does not stretch it. The predicate below then refuses every character; otherwise the
  // choice is left to `distributeJustificationSlack`.
  const opensCharacters =
    isStretching &&
    !(isInnerLine && (isThai || kashidaLevel(alignment) !== undefined)) &&
    !(endsHere && !stretchesLastLine(request));
  const thaiWidths =
    request.thaiProportionalSpread && isStretching && (line.endsWithBreak || !isLastLine)
      ? planThaiDistribution(segments, isRtlLine)
      : undefined;
  // `restPt` may be negative, and then `minPerGap` limits the shrinking. As y grows downwards, top
  // minus baseline is negative: a top of 100 and a baseline of 112 allow -12 * 0.25 = -3 for a
  // gap. Content in front of the last tab stays out of the distribution.
  const found = distributeJustificationSlack(
    justificationGapItems(segments, trimsSpaces(request, state)),
    restPt,
    {
      firstContentSi: Math.max(firstContentOf(state), firstGap),
      lastDrawnSi: isRtlLine ? order.at(-1) : segments.length,
      minPerGap: (line.topPt - line.baselinePt) * mostShrinking,
      isGapChar: opensCharacters ? undefined : () => false,
      seaClusterGaps: isThai && isStretching,
      gapWidth: thaiWidths,
    },
  );
  const plan = alignGapPlanToClusters(found, segments);
  const stretchPt = (plan ? planTotal(plan) : 0) + takenPt;
  return {
    plan: addTrailingGaps(plan, autoSpace?.trailingByIndex),
    stretchPt,
    contentPt,
    isCentred: centresInstead(state, stretchPt, restPt),
  };
}

function centresInstead(
  { mode, segments }: JustificationState,
  stretchPt: number,
  slackPt: number,
): boolean {
  // A lone word that cannot stretch is centred. A tab anywhere in the line prevents this, since
  // the text then belongs to a stop.
  return (
    mode === "word-or-centre" &&
    stretchPt <= 0 &&
    slackPt > 0 &&
    afterLastTab(segments) === 0 &&
    segments.some((segment) => segment.kind === "text" && /\S/.test(segment.text))
  );
}

export type KashidaLevel = "low" | "medium" | "high";

export function kashidaLevel(alignment: LinePlacementRequest["alignment"]) {
  switch (alignment) {
    case "lowKashida":
      return "low";
    case "mediumKashida":
      return "medium";
    case "highKashida":
      return "high";
    default:
      return undefined;
  }
}

function stretchesLastLine({
  alignment,
  lineEndJustificationBeforeMode15: isBefore15,
}: LinePlacementRequest): boolean {
  // Kashida lines never count as stretching at their end; Thai ones do unless the flag is set.
  return kashidaLevel(alignment) === undefined && !(alignment === "thaiDistribute" && isBefore15);
}

interface WidenedAutoSpace {
  readonly takenPt: number;
  /** By the segment before the space. */
  readonly trailingByIndex: ReadonlyMap<number, number>;
}

/** The distance between East Asian and Latin text grows to twice its size before gaps open. */
function widenAutoSpace(
  segments: readonly RetainedSegment[],
  neededPt: number,
  from: number,
): WidenedAutoSpace | undefined {
  if (neededPt <= 0) return undefined;
  const rooms = new Map<number, number>();
  let totalPt = 0;
  // The space is booked on the segment before it, so the search starts one later; the first
  // segment behind a tab therefore keeps its distance.
  for (let index = from + 1; index < segments.length; index++) {
    const segment = segments[index]!;
    if (segment.kind !== "text" || !segment.autoSpace) continue;
    // Room is measured up to twice the natural distance, from what is already applied: natural 3
    // and applied 1 leave 5.
    const roomPt = 2 * segment.autoSpace.naturalPt - segment.autoSpace.appliedPt;
    if (roomPt <= 0) continue;
    rooms.set(index - 1, roomPt);
    totalPt += roomPt;
  }
  // This also keeps the division below from dividing by zero.
  if (totalPt === 0) return undefined;
  const takenPt = Math.min(neededPt, totalPt);
  // Too little slack is shared in proportion: rooms of 3 and 1 with 2 needed give 1.5 and 0.5.
  const share = takenPt / totalPt;
  return {
    takenPt,
    trailingByIndex: new Map(Array.from(rooms, ([index, roomPt]) => [index, roomPt * share])),
  };
}

/**
 * It is spread into a new object before use and must stay at zero; the copies share its two empty
 * arrays.
 */
const noStretch: MutableStretch = {
  splitBefore: [],
  gapDeltas: [],
  internalStretch: 0,
  trailingGap: false,
  trailingDelta: 0,
};

/** Opens room behind segments, on top of what the plan gives them; negative room closes it. */
export function addTrailingGaps(
  plan: JustificationPlan | undefined,
  trailingByIndex: ReadonlyMap<number, number> | undefined,
): JustificationPlan | undefined {
  if (!trailingByIndex?.size) return plan;
  // The map is copied, so the plan passed in keeps its own entries.
  const perSeg = new Map(plan?.perSeg);
  for (const [index, widthPt] of trailingByIndex) {
    const stretch = perSeg.get(index) ?? noStretch;
    const trailingDelta = stretch.trailingDelta + widthPt;
    perSeg.set(index, { ...stretch, trailingGap: true, trailingDelta });
  }
  return { perGap: plan?.perGap ?? 0, perSeg };
}
