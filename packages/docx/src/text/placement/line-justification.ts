// How a justified line fills its width: by its autospace first, then by its gaps.
// Lengths are points; less than a line needs is negative.

import {
  distributeJustificationSlack,
  type JustificationGap,
  type JustificationPlan,
} from "@orvane/core/text/justification-gaps";
import type { JustificationMode } from "../lines/line-edge-policy.ts";
import type { LineGapPlan } from "../lines/line-records.ts";
import { isFreeCharacter } from "../shaping/text-classes.ts";
import {
  alignGapPlanToClusters,
  justificationGapItems,
  type MutableStretch,
  planCharacterDistribution,
  planTotal,
} from "./justification-plans.ts";
import { type KashidaLevel, stretchWithKashida } from "./kashida.ts";
import type { RetainedSegment } from "./placement-records.ts";
import type { LinePlacementRequest, OrderedLine } from "./placement-request.ts";
import { planThaiDistribution } from "./thai-distribution.ts";
import { type SpaceHang, trailingSpaceStart } from "./trailing-spaces.ts";

export interface JustificationState extends OrderedLine {
  readonly mode: JustificationMode | undefined;
  /** The room for the line's content. */
  readonly roomPt: number;
  readonly hang: SpaceHang;
}

export interface JustifiedLine {
  readonly segments: readonly RetainedSegment[];
  readonly plan?: JustificationPlan;
  /** What the plan adds to the content. */
  readonly stretchPt: number;
  readonly contentPt: number;
  /** Lengthened strokes included. */
  readonly expansionPt: number;
  /** There was nothing to stretch. */
  readonly isCentred: boolean;
}

/**
 * How much of its width a space gives up for a mark that hangs over the line's end. The words
 * stay apart, and what is left of the mark hangs.
 */
const MOST_SHRINKING = 0.25;
/** About as wide are spaces, as a share of their line's ascent. */
const SPACE_WIDTH = 0.3;

/**
 * The first case that fits decides. Character mode comes first unless the line was compressed;
 * then right-to-left lines, which leave the breaker's gap plan aside; then that plan, which
 * distribute and lowKashida lines use only when compressed. What remains looks for gaps of its own
 * if it has a mode, and otherwise stays as it is.
 */
export function justifyLine(
  request: LinePlacementRequest,
  state: JustificationState,
): JustifiedLine {
  const { line, alignment } = request;
  const { mode, isRtlLine } = state;
  const { gapPlan, justifiedCompressionPt = 0 } = line;
  const isCompressed = justifiedCompressionPt > 0;
  if (mode === "character" && !isCompressed) return spreadCharacters(request, state);
  if (isRtlLine) return mode || isCompressed ? fillRtlLine(request, state) : closeInterior(state);
  const usesBreakersGaps =
    isCompressed || (alignment !== "distribute" && alignment !== "lowKashida");
  if (gapPlan && usesBreakersGaps) return fillRetainedGaps(request, gapPlan, state);
  return mode ? fillFreeGaps(request, state) : unstretched(state);
}

function contentWidth(segments: readonly RetainedSegment[]): number {
  return segments.reduce((sum, { measuredWidthPt }) => sum + measuredWidthPt, 0);
}

function unstretched({ segments }: JustificationState): JustifiedLine {
  const contentPt = contentWidth(segments);
  return { segments, stretchPt: 0, contentPt, expansionPt: 0, isCentred: false };
}

/** What the line lacks, or has too much of, without the spaces that hang beyond it. */
function slackOf({ segments, roomPt, hang }: JustificationState): number {
  // Hanging spaces are part of the segments' widths, so they are added back: 105 points of content
  // in a room of 100, with 5 hanging on the right, leave a slack of 0.
  return roomPt - contentWidth(segments) + hang.leftPt + hang.rightPt;
}

/**
 * fillRetainedGaps hands in the visible width as contentPt where its plan was reckoned from that,
 * and not from the full width of the segments.
 */
function withPlan(
  state: JustificationState,
  plan: JustificationPlan | undefined,
  contentPt = contentWidth(state.segments),
): JustifiedLine {
  const stretchPt = plan ? planTotal(plan) : 0;
  const { segments } = state;
  return { segments, plan, stretchPt, contentPt, expansionPt: stretchPt, isCentred: false };
}

function spreadCharacters(request: LinePlacementRequest, state: JustificationState) {
  const plan = planCharacterDistribution({
    ...state,
    slackPt: slackOf(state),
    firstContent: firstContentOf(state),
    trimsTrailingSpaces: trimsSpaces(request, state),
  });
  return withPlan(state, plan);
}

/** Lengthened strokes come first, where the author wants them. */
function fillRtlLine(request: LinePlacementRequest, state: JustificationState): JustifiedLine {
  const level = kashidaLevels.get(request.alignment);
  // No strokes are drawn in a line that is full or too long, nor for an alignment without a level.
  const neededPt = slackOf(state);
  const longer =
    level && neededPt > 0
      ? stretchWithKashida(state.segments, neededPt, level, request.text)
      : undefined;
  if (!longer) return fillFreeGaps(request, state);
  // The slack is measured again on the lengthened segments. If 20 points were missing and strokes
  // took 12, the gaps are asked for 8; stretchPt is then 8, as the strokes are already in
  // contentPt, and expansionPt is 20.
  const filled = fillFreeGaps(request, { ...state, segments: longer.segments });
  return { ...filled, expansionPt: filled.expansionPt + longer.appliedPt };
}

/** A space at the end of the text that stands inside the line gives way to what is too long. */
function closeInterior(state: JustificationState): JustifiedLine {
  let excessPt = -slackOf(state);
  if (excessPt <= 0 || state.hang.interior.length === 0) return unstretched(state);
  const closing = new Map<number, number>();
  // An excess of 6 over two spaces of 5 takes 5 from the first and 1 from the second. What the
  // spaces can't cover stays in excess.
  for (const { owner, widthPt } of state.hang.interior) {
    const takenPt = Math.min(widthPt, excessPt);
    excessPt -= takenPt;
    // Spaces may share an owner, so what they give up is summed under it.
    closing.set(owner, (closing.get(owner) ?? 0) - takenPt);
  }
  return withPlan(state, addTrailingGaps(undefined, closing));
}

function trimsSpaces({ wordWrap }: LinePlacementRequest, { isRtlLine }: JustificationState) {
  return !isRtlLine && wordWrap;
}

function firstContentOf({ segments, isRtlLine }: JustificationState): number {
  if (isRtlLine) return 0;
  // For a line of nothing but spaces findIndex gives -1, which becomes 0.
  return Math.max(
    0,
    segments.findIndex((segment) => segment.kind !== "text" || /\S/.test(segment.text)),
  );
}

/**
 * Without a tab this is 0, and the whole line is open.
 */
function afterLastTab(segments: readonly RetainedSegment[]): number {
  return segments.findLastIndex(({ kind }) => kind === "tab") + 1;
}

/** The line was broken with its gaps in mind, and gives up what was agreed there. */
function fillRetainedGaps(
  request: LinePlacementRequest,
  { gaps, expansionGaps, visibleWidthPt, lineEndSeparatorPt }: LineGapPlan,
  state: JustificationState,
): JustifiedLine {
  const { justifiedCompressionPt: compressionPt = 0 } = request.line;
  const { segments, mode, roomPt, hang } = state;
  // Slack is counted here from the visible width in the gap plan, not by slackOf.
  const slackPt = roomPt - visibleWidthPt;
  const isCompressed = compressionPt > 0;
  if (!mode && !isCompressed) return withPlan(state, undefined, visibleWidthPt);

  // A compressed line may close gaps before its tabs, too; a stretched one opens only those behind
  // the last tab.
  const firstGap = isCompressed ? 0 : afterLastTab(segments);
  const autoSpace = mode && widenAutoSpace(segments, slackPt, firstGap);
  const takenPt = autoSpace?.takenPt ?? 0;
  // A compressed line closes by no more than was agreed: a slack of -8 with a compression of 5
  // aims at -5. A positive slack passes unchanged.
  const targetPt = Math.max(slackPt, isCompressed ? -compressionPt : -Infinity);
  const isOpen = ({ segIndex }: JustificationGap) => segIndex >= firstGap;
  // While spaces hang on the right, gaps from the last visible character on are kept out of the
  // unweighted expansion, as they would open room behind the visible text.
  const lastContent = hang.rightPt > 0 ? lastVisiblePlace(segments) : undefined;
  const isBeforeLast = ({ segIndex, cpOffset }: JustificationGap) =>
    !lastContent ||
    segIndex < lastContent.segIndex ||
    (segIndex === lastContent.segIndex && cpOffset < lastContent.cpOffset);
  const contentPt = contentWidth(segments);
  // A compressed line passes no minFactor, because targetPt is already held to the agreed
  // compression; other lines pass -0.25. The unweighted slack starts from the full content width
  // and counts the spaces hanging on the right up to lineEndSeparatorPt.
  const found = distributeJustificationSlack(
    segments.map(() => ({})),
    targetPt - takenPt,
    {
      gapModel: { gaps: gaps.filter(isOpen) },
      proportional: true,
      minFactor: isCompressed ? undefined : -MOST_SHRINKING,
      unweightedExpansion: {
        gaps: expansionGaps.filter((gap) => isOpen(gap) && isBeforeLast(gap)),
        slack: roomPt - contentPt + Math.min(hang.rightPt, lineEndSeparatorPt) - takenPt,
      },
    },
  );
  const plan = addTrailingGaps(alignGapPlanToClusters(found, segments), autoSpace?.trailingByIndex);
  // The width has to match the slack that was spread: the full content after an unweighted
  // expansion, otherwise the visible width.
  const filled = withPlan(state, plan, found?.usedUnweightedExpansion ? contentPt : visibleWidthPt);
  return { ...filled, isCentred: centresInstead(state, filled.stretchPt, slackPt) };
}

/** The last character that is no space at the line's end. */
function lastVisiblePlace(segments: readonly RetainedSegment[]) {
  // Walks back over anchor hosts and texts of spaces alone. Offsets count code points: for "ab "
  // the answer is 1, the place of the b. With nothing visible both numbers are 0, and no gap lies
  // before that.
  for (let segIndex = segments.length - 1; segIndex >= 0; segIndex--) {
    const segment = segments[segIndex]!;
    if (segment.kind === "anchor-host") continue;
    if (segment.kind !== "text") return { segIndex, cpOffset: 0 };
    const visible = trailingSpaceStart(segment.text);
    if (visible > 0) {
      return { segIndex, cpOffset: Array.from(segment.text.slice(0, visible)).length - 1 };
    }
  }
  return { segIndex: 0, cpOffset: 0 };
}

function fillFreeGaps(request: LinePlacementRequest, state: JustificationState): JustifiedLine {
  const { alignment, line, isLastLine, endsAtHardBreak } = request;
  const { segments, isRtlLine } = state;
  const firstGap = afterLastTab(segments);
  const neededPt = slackOf(state);
  const autoSpace = widenAutoSpace(segments, neededPt, firstGap);
  const takenPt = autoSpace?.takenPt ?? 0;
  const restPt = neededPt - takenPt;

  const isStretching = restPt > 0;
  const isInnerLine = !line.endsWithBreak && !isLastLine;
  const isThai = alignment === "thaiDistribute";
  const endsHere = line.endsWithBreak || (isLastLine && endsAtHardBreak);
  // Characters move apart only in a line that is too short. Inner lines of the Thai and kashida
  // alignments don't use this way. At a break or at the paragraph's hard end stretchesLastLine
  // decides, which refuses kashida alignments, and the Thai one under isBefore15.
  const opensCharacters =
    isStretching &&
    !(isInnerLine && (isThai || kashidaLevels.has(alignment))) &&
    !(endsHere && !stretchesLastLine(request));
  const thaiWidths =
    request.thaiProportionalSpread && isStretching && (line.endsWithBreak || !isLastLine)
      ? planThaiDistribution(segments, isRtlLine)
      : undefined;
  // Heights grow downwards, so minPerGap is negative: with the line's top 10 points above its
  // baseline it is -10 * 0.3 * 0.25 = -0.75.
  const found = distributeJustificationSlack(
    justificationGapItems(segments, trimsSpaces(request, state)),
    restPt,
    {
      firstContentSi: Math.max(firstContentOf(state), firstGap),
      lastDrawnSi: segments.length,
      minPerGap: (line.topPt - line.baselinePt) * SPACE_WIDTH * MOST_SHRINKING,
      isGapChar: opensCharacters ? isFreeCharacter : () => false,
      seaClusterGaps: isThai && isStretching,
      gapWidth: thaiWidths,
    },
  );
  const plan = addTrailingGaps(alignGapPlanToClusters(found, segments), autoSpace?.trailingByIndex);
  const filled = withPlan(state, plan);
  return { ...filled, isCentred: centresInstead(state, filled.stretchPt, restPt) };
}

function centresInstead(
  { mode, segments }: JustificationState,
  stretchPt: number,
  slackPt: number,
): boolean {
  // Centring is for a line that still has room after nothing could open. A tab rules it out, since
  // moving the line would take the text off the places its tabs gave it.
  return (
    mode === "word-or-centre" &&
    stretchPt <= 0 &&
    slackPt > 0 &&
    afterLastTab(segments) === 0 &&
    segments.some((segment) => segment.kind === "text" && /\S/.test(segment.text))
  );
}

const kashidaLevels: ReadonlyMap<LinePlacementRequest["alignment"], KashidaLevel> = new Map([
  ["lowKashida", "low"],
  ["mediumKashida", "medium"],
  ["highKashida", "high"],
]);

function stretchesLastLine({
  alignment,
  lineEndJustificationBeforeMode15: isBefore15,
}: LinePlacementRequest): boolean {
  return !kashidaLevels.has(alignment) && !(alignment === "thaiDistribute" && isBefore15);
}

interface WidenedAutoSpace {
  readonly takenPt: number;
  /** Spaces at the end, by the segment that comes before them. */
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
  // The search starts one past from, because the first segment has no neighbour before it in this
  // part of the line. Room is booked on the segment before the seam, where it becomes trailing
  // width.
  for (let index = from + 1; index < segments.length; index++) {
    const segment = segments[index]!;
    if (segment.kind !== "text" || !segment.autoSpace) continue;
    // With 2.5 natural and 2.5 applied, 2.5 more may come; with 5 applied nothing is left, and the
    // segment is passed over.
    const roomPt = 2 * segment.autoSpace.naturalPt - segment.autoSpace.appliedPt;
    if (roomPt <= 0) continue;
    rooms.set(index - 1, roomPt);
    totalPt += roomPt;
  }
  if (totalPt === 0) return undefined;
  const takenPt = Math.min(neededPt, totalPt);
  // Seams share in proportion to their rooms: 3 points over two rooms of 2.5 make a share of 0.6,
  // or 1.5 points each.
  const share = takenPt / totalPt;
  return {
    takenPt,
    trailingByIndex: new Map(Array.from(rooms, ([index, roomPt]) => [index, roomPt * share])),
  };
}

const noStretch: MutableStretch = {
  splitBefore: [],
  gapDeltas: [],
  internalStretch: 0,
  trailingGap: false,
  trailingDelta: 0,
};

/** Opens room behind segments, on top of what the plan gives them; negative room closes it. */
function addTrailingGaps(
  plan: JustificationPlan | undefined,
  trailingByIndex: ReadonlyMap<number, number> | undefined,
): JustificationPlan | undefined {
  if (!trailingByIndex?.size) return plan;
  // Entries are set on a copy, so the plan handed in keeps its own map. Without a plan the copy
  // starts empty.
  const perSeg = new Map(plan?.perSeg);
  for (const [index, widthPt] of trailingByIndex) {
    const stretch = perSeg.get(index) ?? noStretch;
    const trailingDelta = stretch.trailingDelta + widthPt;
    perSeg.set(index, { ...stretch, trailingGap: true, trailingDelta });
  }
  return { perGap: plan?.perGap ?? 0, perSeg };
}
