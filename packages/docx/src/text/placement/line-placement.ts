// Puts the items of one broken line in their places: aligned, justified, in visual order,
// with all that is drawn about them. Points; y grows downwards.

import type { JustificationPlan } from "@orvane/core/text/justification-gaps";
import { justificationModeOf, justifiedAlignments } from "../lines/line-edge-policy.ts";
import {
  bidiOrderingModel,
  visualOrderWithRubyGroups,
  visualOrderWithSpaces,
} from "../rubies/visual-order.ts";
import { decimalPlace } from "../segments/decimal-place.ts";
import { endUnderlinesAtGlyphs, joinContinuousDecorations } from "./decoration-joins.ts";
import { justifyLine } from "./line-justification.ts";
import { cutForOrder, orderedItem } from "./line-pieces.ts";
import { placeObject, placeTab, placeText } from "./placed-items.ts";
import type {
  PlacedLine,
  RetainedPlacement,
  RetainedSegment,
  TextPlacement,
} from "./placement-records.ts";
import type { LinePlacementRequest, OrderedLine } from "./placement-request.ts";
import { addRunBorders } from "./run-borders.ts";
import {
  advanceFrom,
  clipPlacement,
  isRtlSegment,
  noHang,
  type SpaceHang,
  trailingSpaceHang,
  trailingSpacePt,
  trailingSpaceStart,
  trimTrailingSpaceDecorations,
} from "./trailing-spaces.ts";
import { levelWordUnderlines } from "./word-underlines.ts";

/**
 * Turns one broken line into a placed one: it settles the room, the visual order, the hanging
 * spaces, the stretch and the pen's start, then places the segments from left to right. The order
 * must be known first, since it decides on which side spaces hang, and the hang must be known
 * before the free space is. Segments stay in text order while a list of indexes gives the visual
 * one, so direction and stretch are looked up by segment index. The placements come out in visual
 * order, and the last passes change that list in place.
 */
type PhysicalAlignment = "left" | "center" | "right" | "justify";

export function buildLinePlacement(request: LinePlacementRequest): PlacedLine {
  const { line, baseRtl, indentPt } = request;
  const lineStartPt = request.textXPt + line.xOffsetPt;
  const widthPt =
    Math.min(request.availableWidthPt, line.availableWidthPt) + (line.marginExtensionPt ?? 0);
  // The indent moves the start only in a left-to-right paragraph; otherwise it comes off the right
  // edge through the smaller room. With a start of 72, a width of 400 and an indent of 20, the
  // line has 92 to 472 or 72 to 452.
  const startPt = lineStartPt + (baseRtl ? 0 : indentPt);
  const roomPt = widthPt - indentPt;

  const alignment = physicalAlignment(request);
  const wanted =
    alignment === "justify" ? justificationModeOf(request, line.endsWithBreak) : undefined;
  const ordered = orderLine(request, wanted === "character");
  const { isRtlLine } = ordered;
  const hang = hangOf(request, ordered);
  const hangPt = hang.leftPt + hang.rightPt;
  // A line with right-to-left text is stretched between words where characters were wanted,
  // although its ordering was told of the character mode.
  const stretched = justifyLine(request, {
    ...ordered,
    mode: isRtlLine && wanted === "character" ? "word" : wanted,
    roomPt,
    hang,
  });
  const { stretchPt, isCentred, contentPt } = stretched;
  // Hanging spaces take no room, so their width is given back. With a room of 400, content of 300
  // and 5 hanging on the right, 105 is free: right-aligned words end at 400 and the space reaches
  // 405.
  const freePt = roomPt - contentPt - stretchPt + hangPt;
  // The tab takes free room only where the line is neither stretched nor centred. What it takes is
  // withheld from the alignment offset below, or the same points would be used twice.
  const { segments, widenedPt } =
    stretchPt > 0 || isCentred
      ? { segments: stretched.segments, widenedPt: 0 }
      : widenAlignedTab(stretched.segments, freePt);

  const placedPt = contentPt + stretchPt + widenedPt;
  const penPt =
    request.decimalTabPt === undefined
      ? startPt + alignmentOffset(alignment, isCentred, baseRtl, freePt - widenedPt) - hang.leftPt
      : numberStart(request.textXPt + request.decimalTabPt);
  // The order and directions date from before the stretching and still index these segments, so
  // the steps in between must keep their number and sequence.
  const placements = placeItems(request, { ...ordered, segments, plan: stretched.plan, penPt });
  // Hanging spaces are trimmed first, so that the passes below work on decorations that already
  // have their cut ends.
  if (hang.rightPt > 0) trimHangingSpaces(placements, request, "ltr", lineStartPt + widthPt);
  if (hang.leftPt > 0) trimHangingSpaces(placements, request, "rtl", lineStartPt);
  if (!isRtlLine) endUnderlinesAtGlyphs(placements, segments);
  addRunBorders(placements);
  joinContinuousDecorations(placements, request.underlineOverSide);
  levelWordUnderlines(placements, request.underlineOverSide);
  return {
    range: line.range,
    bounds: { xPt: penPt, yPt: line.topPt, widthPt: placedPt, heightPt: line.advancePt },
    baselinePt: line.baselinePt,
    advancePt: line.advancePt,
    justificationExpansionPt: stretched.expansionPt > 1e-9 ? stretched.expansionPt : undefined,
    placements,
    endsWithBreak: line.endsWithBreak,
  };

  /** The decimal sign stands at the stop, as long as the whole number is on the line. */
  function numberStart(stopPt: number): number {
    // With 30 placed, 12 of it from the decimal place on, and a stop at 100, the line starts at
    // 82, which puts the 18 before the decimal place to its left.
    const wantedPt = stopPt - placedPt + widthBehindDecimalPlace(segments);
    // The start edge is the outer limit, so it wins when the free space is negative and the line
    // is too long.
    return Math.max(startPt, Math.min(wantedPt, startPt + freePt));
  }
}

function widthBehindDecimalPlace(segments: readonly RetainedSegment[]): number {
  const texts = segments.filter((segment) => segment.kind === "text");
  // The offset counts through the joined texts. Without a decimal place it is infinite, so nothing
  // counts as behind and the number ends at the stop.
  let start = decimalPlace(texts)?.offset ?? Number.POSITIVE_INFINITY;
  let widthPt = 0;
  for (const { clusters, text } of texts) {
    widthPt += advanceFrom(clusters, start);
    // Moves the offset into the next text's own count. Once it is zero or less, whole texts are
    // behind the decimal place.
    start -= text.length;
  }
  return widthPt;
}

function orderLine(request: LinePlacementRequest, spreadsCharacters: boolean): OrderedLine {
  const { baseRtl, line } = request;
  const { segments } = line;
  const isRtlLine = baseRtl || segments.some(isRtlSegment);
  const model = bidiOrderingModel({ ...request, spreadsCharacters });
  // Anchor hosts are left out of the ordering of a right-to-left line, so they can't affect it,
  // and are put back at the end.
  const seen = isRtlLine ? segments.filter(isSeen) : segments;
  // A segment may hold both directions, so the line is cut before ordering. That is spared when a
  // right-to-left paragraph has purely right-to-left text.
  const isCut = isRtlLine && !(baseRtl && runsOneWay(seen));
  const pieces = isCut ? cutForOrder(seen, baseRtl, model) : undefined;
  const order = pieces
    ? visualOrderWithSpaces(pieces.map(orderedItem), baseRtl, model)
    : visualOrderWithRubyGroups(seen.map(orderedItem), baseRtl, model);
  const ordered = { ...order, segments: pieces ?? seen, isRtlLine };
  return seen.length < segments.length ? withAnchorHosts(ordered, segments, baseRtl) : ordered;
}

function isSeen({ kind }: RetainedSegment): boolean {
  return kind !== "anchor-host";
}

/**
 * The place of an anchored object stays behind the text before it, wherever that stands. At
 * either end of the line it stands at that end.
 */
function withAnchorHosts(
  line: OrderedLine,
  all: readonly RetainedSegment[],
  baseRtl: boolean,
): OrderedLine {
  const hosts = all.filter((segment) => !isSeen(segment));
  const segments: RetainedSegment[] = [];
  const rtl: boolean[] = [];
  // One for each segment, between those for the line's ends.
  const directions = [baseRtl, ...line.rtl, baseRtl];
  // Group 0 is the line's start, group n + 1 belongs to segment n, and the last is the line's end.
  // Hosts join the group before them and take over its direction.
  const groups = directions.map((): number[] => []);
  const add = (segment: RetainedSegment, group: number) => {
    groups[group]!.push(segments.push(segment) - 1);
    rtl.push(directions[group]!);
  };
  let next = 0;
  for (const [at, segment] of line.segments.entries()) {
    // Both lists must run in text order, as the host index only moves forward. A host that starts
    // with a segment goes before it.
    for (; next < hosts.length && hosts[next]!.range.start <= segment.range.start; next++)
      add(hosts[next]!, at);
    add(segment, at + 1);
  }
  const end = groups.length - 1;
  for (const host of hosts.slice(next)) add(host, end);
  const inner = line.order.map((at) => at + 1);
  const visual = baseRtl ? [end, ...inner, 0] : [0, ...inner, end];
  // Within a right-to-left group the host comes first, on the left, which is behind its text.
  const order = visual.flatMap((at) => (directions[at] ? groups[at]!.toReversed() : groups[at]!));
  return { ...line, segments, rtl, order };
}

/** Nothing but right-to-left letters, with signs and spaces that go along with them. */
const rightToLeftOnly =
  /^[\u0590-\u065f\u066d-\u06ef\u06fa-\u06ff\u0750-\u077f\u08a0-\u08ff\u200c-\u200d !"'(),.:;?«»-]*$/;

/**
 * Arabic digits are left out of the pattern, since numbers run from left to right even within such
 * text. Empty text passes.
 */
function runsOneWay(segments: readonly RetainedSegment[]): boolean {
  return segments.every(
    (segment) =>
      segment.kind === "text" && isRtlSegment(segment) && rightToLeftOnly.test(segment.text),
  );
}

function hangOf(
  { wordWrap, line, availableWidthPt, displayMath }: LinePlacementRequest,
  { segments, order, isRtlLine }: OrderedLine,
): SpaceHang {
  // Spaces hang where words wrap or where the line is narrower than the room on offer; display
  // math never lets them hang.
  const hangs = wordWrap || line.availableWidthPt < availableWidthPt;
  if (!hangs || displayMath) return noHang;
  if (isRtlLine) return trailingSpaceHang(segments, order);
  return { ...noHang, rightPt: trailingSpacePt(segments) };
}

function physicalAlignment({
  alignment,
  baseRtl,
  displayMath,
}: LinePlacementRequest): PhysicalAlignment {
  if (displayMath) {
    return displayMath === "left" || displayMath === "right" ? displayMath : "center";
  }
  if (justifiedAlignments.has(alignment)) return "justify";
  if (alignment === "center") return "center";
  const isAtEnd = alignment === "end" || alignment === "right";
  // Left and right are read as start and end here: "right" in a right-to-left paragraph gives the
  // left side, and "left" gives the right.
  return isAtEnd === baseRtl ? "left" : "right";
}

function alignmentOffset(
  alignment: PhysicalAlignment,
  isCentred: boolean,
  baseRtl: boolean,
  freePt: number,
): number {
  if (isCentred || alignment === "center") return freePt / 2;
  // A justified line that was not stretched still has free space, and in a right-to-left paragraph
  // that belongs on the left.
  return alignment === "right" || (alignment === "justify" && baseRtl) ? freePt : 0;
}

/** The last tab grows as far as its text leaves it room. */
function widenAlignedTab(segments: readonly RetainedSegment[], roomPt: number) {
  const index = segments.findLastIndex(({ kind }) => kind === "tab");
  const tab = segments[index];
  if (tab?.kind !== "tab" || !tab.alignedGapLimitPt) return { segments, widenedPt: 0 };
  // With a limit of 50 and 30 free the tab grows by 30; on an overfull line it keeps its width
  // instead of shrinking.
  const widenedPt = Math.max(0, Math.min(tab.alignedGapLimitPt, roomPt));
  const measuredWidthPt = tab.measuredWidthPt + widenedPt;
  return { segments: segments.with(index, { ...tab, measuredWidthPt }), widenedPt };
}

interface LineInPlace extends OrderedLine {
  readonly plan: JustificationPlan | undefined;
  readonly penPt: number;
}

function placeItems(request: LinePlacementRequest, line: LineInPlace): RetainedPlacement[] {
  const { segments, order, rtl, plan } = line;
  let { penPt } = line;
  return order.map((index) => {
    const segment = segments[index]!;
    const stretch = plan?.perSeg.get(index);
    const xPt = penPt;
    // The pen moves by the full stretch, gap included, whichever part of it the placed text counts
    // as its own.
    penPt +=
      segment.measuredWidthPt + (stretch?.internalStretch ?? 0) + (stretch?.trailingDelta ?? 0);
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

/** Underlines, highlights and the like end with the last word, or at the line's end. */
function trimHangingSpaces(
  placements: RetainedPlacement[],
  { ulTrailSpace }: LinePlacementRequest,
  direction: TextPlacement["direction"],
  endPt: number,
): void {
  const isRtl = direction === "rtl";
  const [fromPt, toPt] = isRtl ? [endPt, Infinity] : [-Infinity, endPt];
  for (const at of placements.keys()) {
    // The walk starts at the edge where the spaces hang: from the right for left-to-right, from
    // the left otherwise.
    const index = isRtl ? at : placements.length - 1 - at;
    const placement = placements[index]!;
    if (placement.kind === "anchor-host") continue;
    if (placement.kind !== "text") break;
    const visible = trailingSpaceStart(placement.text);
    // Text that runs the other way has its spaces on its other side.
    if (visible > 0 && placement.direction !== direction) break;
    placements[index] = ulTrailSpace
      ? clipPlacement(placement, fromPt, toPt)
      : trimTrailingSpaceDecorations(placement, visible);
    // Text that is all spaces lets the walk go on to its neighbour; the first text with a visible
    // character ends it.
    if (visible > 0) break;
  }
}
