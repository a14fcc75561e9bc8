// Puts the items of one broken line in their places: aligned, justified, in visual order,
// with all that is drawn about them. Points; y grows downwards.

import type { MathRun } from "@orvane/core/models/word-text";
import { hasRtlText } from "@orvane/core/text/bidi/bidi-engine";
import type { JustificationPlan, SegmentStretch } from "@orvane/core/text/justification-gaps";
import { joinContinuousDecorations } from "./decoration-joins.ts";
import type { JustificationRequest } from "./line-edge-policy.ts";
import { justificationModeOf } from "./line-edge-policy.ts";
import { type JustifiedLine, justifyLine } from "./line-justification.ts";
import type { LineGapPlan } from "./line-records.ts";
import { placeObject, placeTab, placeText } from "./placed-items.ts";
import type { RetainedLine, RetainedPlacement, RetainedSegment } from "./placement-records.ts";
import { addRunBorders } from "./run-borders.ts";
import type { TextRange } from "./shaping-records.ts";
import {
  clipPlacementAt,
  trailingSpacePt,
  trailingSpaceStart,
  trimTrailingSpaceDecorations,
} from "./trailing-spaces.ts";
import { bidiOrderingModel, type OrderedItem, visualOrderWithRubyGroups } from "./visual-order.ts";

export interface LinePlacementRequest extends JustificationRequest {
  readonly line: LineToPlace;
  /** Of the paragraph's text, between its indents. */
  readonly textXPt: number;
  readonly availableWidthPt: number;
  readonly baseRtl: boolean;
  /** Of this line; negative where it hangs. */
  readonly indentPt: number;
  readonly exactLineSpacing: boolean;
  readonly ulTrailSpace: boolean;
  readonly runDirectionUnauthored: boolean;
  readonly wordWrap: boolean;
  readonly thaiProportionalSpread: boolean;
  readonly underlineOverSide: boolean;
  /** Content ends there, counted from the text's start: numbers in a column of their own. */
  readonly decimalTabPt?: number;
  /** The line is nothing but a formula of its own. */
  readonly displayMath?: NonNullable<MathRun["jc"]>;
}

export interface LineToPlace {
  readonly range: TextRange;
  readonly topPt: number;
  readonly baselinePt: number;
  readonly advancePt: number;
  readonly xOffsetPt: number;
  readonly availableWidthPt: number;
  readonly marginExtensionPt?: number;
  /**
   * Missing and 0 mean different things to `justifyLine`, so a 0 must not be dropped on the way.
   */
  readonly justifiedCompressionPt?: number;
  readonly gapPlan?: LineGapPlan;
  readonly endsWithBreak: boolean;
  readonly segments: readonly RetainedSegment[];
}

type PhysicalAlignment = "left" | "center" | "right" | "justify";

/**
 * The order of steps matters. Visual order comes first because justification needs the last drawn
 * segment, tabs grow only once it is known that nothing stretched, and the pen is set from the
 * final width. Borders and joined decorations come last, as they work on placements that are
 * already trimmed.
 */
export function buildLinePlacement(request: LinePlacementRequest): RetainedLine {
  const { line, baseRtl, indentPt } = request;
  const lineStartPt = request.textXPt + line.xOffsetPt;
  const widthPt =
    Math.min(request.availableWidthPt, line.availableWidthPt) + (line.marginExtensionPt ?? 0);
  // The indent lies on the side where the paragraph begins. With a width of 200 and an indent of
  // 20, both directions have 180 of room, but only a left-to-right line starts 20 further right. A
  // negative indent adds room.
  const startPt = lineStartPt + (baseRtl ? 0 : indentPt);
  const roomPt = widthPt - indentPt;
  let { segments } = line;
  // One right-to-left segment is enough, even in a left-to-right paragraph.
  const isRtlLine = baseRtl || segments.some(isRtlSegment);

  const alignment = physicalAlignment(request);
  const wanted =
    alignment === "justify" ? justificationModeOf(request, line.endsWithBreak) : undefined;
  // Right-to-left lines are not spread by characters and fall back to words. The ordering model
  // below is still told what was wanted.
  const mode = isRtlLine && wanted === "character" ? "word" : wanted;
  const model = bidiOrderingModel({ ...request, spreadsCharacters: wanted === "character" });
  // `order` lists segment indices from left to right as drawn, while `segments` keeps its logical
  // order, so the plan and `rtl` can be looked up by the same index.
  const { order, rtl } = visualOrderWithRubyGroups(segments.map(orderedItem), baseRtl, model);

  // Elsewhere trailing spaces count as ordinary content, and 0 also switches off the trimming
  // further down.
  const trailingPt = !isRtlLine && request.wordWrap ? trailingSpacePt(segments) : 0;
  const justified = justifyLine(request, {
    segments,
    order,
    isRtlLine,
    mode,
    roomPt,
    contentPt: contentWidth(segments),
    trailingSpacePt: trailingPt,
    hangPt: 0,
  });
  const { stretchPt, isCentred } = justified;
  // On a line narrower than the paragraph the spaces hang over even where `trailingPt` is 0, as on
  // a mixed line or without word wrap.
  const overhangPt =
    line.availableWidthPt < request.availableWidthPt && !baseRtl
      ? trailingSpacePt(segments)
      : trailingPt;
  let { contentPt } = justified;
  if (stretchPt <= 0 && !isCentred) {
    const widened = widenAlignedTab(segments, roomPt - contentPt + overhangPt);
    // Only the difference is added, because `contentPt` may be the visible width and not the sum
    // of the segments.
    contentPt += contentWidth(widened) - contentWidth(segments);
    segments = widened;
  }

  const placedPt = contentPt + stretchPt;
  // Spaces at the end may stand beyond the edge: with room 200 and content 150, of which 5 are
  // spaces, 55 are free. A right-aligned line then starts 55 in, and its visible 145 end at 200.
  const freePt = roomPt - placedPt + overhangPt;
  // With a decimal tab the content ends at that place and alignment is ignored: a tab at 80 and a
  // width of 30 start it at 50, though never before the line's own start.
  const penPt =
    request.decimalTabPt === undefined
      ? startPt + alignmentOffset(alignment, isCentred, baseRtl, stretchPt, freePt)
      : Math.max(startPt, request.textXPt + request.decimalTabPt - placedPt);
  const placements = placeItems(request, { segments, order, rtl, justified, penPt });
  if (trailingPt > 0) trimTrailingSpaces(placements, request, lineStartPt + widthPt);
  addRunBorders(placements);
  joinContinuousDecorations(placements, request.underlineOverSide);
  // The bounds include the stretch. An expansion is reported only when it is more than rounding
  // noise, so a compressed line has none.
  return {
    range: line.range,
    bounds: {
      xPt: penPt,
      yPt: line.topPt,
      widthPt: placedPt,
      heightPt: line.advancePt,
    },
    baselinePt: line.baselinePt,
    advancePt: line.advancePt,
    justificationExpansionPt: stretchPt > 1e-9 ? stretchPt : undefined,
    placements,
  };
}

function isRtlSegment(segment: RetainedSegment): boolean {
  return segment.kind === "text" && (segment.rtl || hasRtlText(segment.text));
}

function contentWidth(segments: readonly RetainedSegment[]): number {
  return segments.reduce((sum, { measuredWidthPt }) => sum + measuredWidthPt, 0);
}

function physicalAlignment({
  alignment,
  baseRtl,
  displayMath,
}: LinePlacementRequest): PhysicalAlignment {
  // A formula's own setting wins over the paragraph's; whatever is neither left nor right is
  // centred.
  if (displayMath) {
    return displayMath === "left" || displayMath === "right" ? displayMath : "center";
  }
  switch (alignment) {
    case "center":
      return "center";
    case "both":
    case "justify":
    case "distribute":
    case "lowKashida":
    case "mediumKashida":
    case "highKashida":
    case "thaiDistribute":
      return "justify";
    // `right` is treated like `end`, and `left` falls to the default with the start, so both
    // change sides in a right-to-left paragraph.
    case "end":
    case "right":
      return baseRtl ? "left" : "right";
    default:
      return baseRtl ? "right" : "left";
  }
}

function alignmentOffset(
  alignment: PhysicalAlignment,
  isCentred: boolean,
  baseRtl: boolean,
  stretchPt: number,
  freePt: number,
): number {
  if (isCentred || alignment === "center") return freePt / 2;
  if (alignment === "right") return freePt;
  // A justified line that did not grow still has to begin at the right edge when its paragraph
  // runs from there.
  return alignment === "justify" && baseRtl && stretchPt <= 0 ? freePt : 0;
}

function orderedItem(segment: RetainedSegment): OrderedItem {
  if (segment.kind !== "text") return { isTab: segment.kind === "tab" };
  const { text, rtl, digitsAsAN, rubyCell } = segment;
  return { text, rtl, digitsAsAN, rubyCell };
}

/** The last tab grows as far as its text leaves it room. */
function widenAlignedTab(
  segments: readonly RetainedSegment[],
  roomPt: number,
): readonly RetainedSegment[] {
  const index = segments.findLastIndex(({ kind }) => kind === "tab");
  const tab = segments[index];
  // Without a tab the index is -1, the lookup gives undefined, and the segments come back as they
  // were.
  if (tab?.kind !== "tab" || !tab.alignedGapLimitPt) return segments;
  // A limit of 30 with 12 of room adds 12; negative room adds nothing. `with` then copies the
  // array, so the line's own segments stay unchanged.
  const addedPt = Math.max(0, Math.min(tab.alignedGapLimitPt, roomPt));
  return segments.with(index, { ...tab, measuredWidthPt: tab.measuredWidthPt + addedPt });
}

interface OrderedLine {
  readonly segments: readonly RetainedSegment[];
  readonly order: readonly number[];
  readonly rtl: readonly boolean[];
  readonly justified: JustifiedLine;
  readonly penPt: number;
}

function placeItems(request: LinePlacementRequest, ordered: OrderedLine): RetainedPlacement[] {
  const { segments, order, rtl, justified } = ordered;
  let { penPt } = ordered;
  // The result is in drawing order, no longer in the order of `segments`.
  return order.map((index) => {
    const segment = segments[index]!;
    const stretch = stretchOf(justified.plan, index);
    const trailingPt = stretch?.trailingDelta ?? 0;
    const xPt = penPt;
    // The pen moves after `xPt` is taken, so stretch affects what follows: a width of 30 with 4
    // inside and 2 behind moves it by 36.
    penPt += segment.measuredWidthPt + (stretch?.internalStretch ?? 0) + trailingPt;
    switch (segment.kind) {
      case "text":
        return placeText(segment, { xPt, stretch, isRtl: rtl[index]! }, request);
      case "tab":
        return placeTab(segment, xPt, request);
      default:
        return placeObject(segment, xPt, request.line);
    }
  });
}

function stretchOf(plan: JustificationPlan | undefined, index: number): SegmentStretch | undefined {
  return plan?.perSeg.get(index);
}

/** Underlines, highlights and the like end with the last word, or at the line's end. */
function trimTrailingSpaces(
  placements: RetainedPlacement[],
  { ulTrailSpace }: LinePlacementRequest,
  lineEndPt: number,
): void {
  // Walking from the end is right because trimming is asked for only on left-to-right lines.
  // Segments of nothing but spaces are trimmed and passed; the first with visible text is the last
  // one handled, and a tab or object stops the walk at once.
  for (let at = placements.length - 1; at >= 0; at--) {
    const placement = placements[at]!;
    if (placement.kind === "anchor-host") continue;
    if (placement.kind !== "text") break;
    const visible = trailingSpaceStart(placement.text);
    placements[at] = ulTrailSpace
      ? clipPlacementAt(placement, lineEndPt)
      : trimTrailingSpaceDecorations(placement, visible, false);
    if (visible > 0) break;
  }
}
