// Lays a paragraph out among the floats of its page, its own included: an object hangs on
// a line, and the lines flow around the object.

import {
  assembleLines,
  assembleParagraph,
  borderEdgeExtent,
} from "../paragraph/assemble-paragraph.ts";
import { layoutParagraphLines } from "../paragraph/layout-paragraph-lines.ts";
import type { ParagraphLineContext } from "../paragraph/line-context.ts";
import { textBandOf } from "../paragraph/lines-request.ts";
import { layoutNumberingMarker, withNumberingMarker } from "../paragraph/numbering-marker.ts";
import { planNumberingFirstLine } from "../paragraph/numbering-placement.ts";
import type { ParagraphAcquisitionInput } from "../paragraph/paragraph-acquisition-input.ts";
import type {
  ParagraphLayoutRequest,
  ReflowedParagraph,
} from "../paragraph/paragraph-layout-request.ts";
import type {
  ParagraphContinuation,
  ParagraphLineLayout,
  ParagraphPlacement,
} from "../paragraph/paragraph-line-layout.ts";
import type { ParagraphNode } from "../paragraph/paragraph-node.ts";
import { buildParagraphWrap } from "../paragraph/paragraph-wrap.ts";
import { least } from "../text/extremes.ts";
import type { WrapFrame } from "../text/floats/float-records.ts";
import type { NumberingFirstLine } from "../text/lines/line-records.ts";
import type { RetainedLine } from "../text/placement/placement-records.ts";
import type { PointPt } from "../text/rects.ts";
import { layoutAnchoredObjects } from "./anchored-objects.ts";
import type { AnchorOccurrenceLayout } from "./drawing-node.ts";
import { type ExemptLines, findExemptLines, stillExempt, withExemptLines } from "./exempt-lines.ts";
import { withFittedShapes } from "./inline-shapes.ts";
import { areSameExclusions, changesBetween, type WrapExclusion } from "./wrap-exclusion.ts";

/** Most paragraphs settle in two or three. */
const MAX_PASSES = 16;
/** So many lines get their place before what hangs on them; further ones have it already. */
const MOST_HELD_LINES = 6;
/** Sums of the same lengths differ by less. */
const TOLERANCE_PT = 0.001;

/**
 * Runs in passes: the lines are measured around the page's exclusions and the paragraph's own,
 * objects are placed on those lines, and what they push aside is compared with what the lines were
 * measured around. If both agree, the lines and objects of that pass are returned; otherwise the
 * next pass starts from the new exclusions. `own` is empty at first, so a paragraph whose objects
 * push nothing aside is done after one pass.
 */
export function reflowParagraphAnchors(
  acquired: ParagraphAcquisitionInput,
  request: ParagraphLayoutRequest,
  continuation?: ParagraphContinuation,
): ReflowedParagraph {
  const paragraph = withFittedShapes(acquired, request);
  const context = ownContext(paragraph, request);
  const edges = request.paragraphBorderEdges;
  const paragraphBorderEdges = request.continuesFromPrevious
    ? { ...edges, top: "none" as const }
    : edges;
  const ownRequest = { ...request, context, paragraphBorderEdges };
  const known = new Set(request.exclusions.map(({ anchorOccurrenceId }) => anchorOccurrenceId));
  let own: readonly WrapExclusion[] = [];
  let frozenAnchorFrames = request.frozenAnchorFrames;
  // For the objects alone. The lines are measured from the placement in `ownRequest` in each pass,
  // so moving the objects below a table doesn't move the text a second time.
  let { placement } = request;
  let columnStart: Pick<ParagraphLayoutRequest, "columnStartXPt"> = {};
  let exemptLines: ExemptLines = new Map();
  let reach: Pick<ParagraphPlacement, "textEnd"> = {};
  let heldLines = 0;
  const tried: (readonly WrapExclusion[])[] = [];
  // The limit is checked before a pass is added to `tried`: the 18th pass finds 17 entries, more
  // than 16, so the 19th is the last at the latest.
  for (let isLast = false; ; ) {
    const isFirst = tried.length === 0;
    const exclusions = [...request.exclusions, ...own];
    const measured = layoutParagraphLines(
      paragraph,
      context,
      { ...placementAround(paragraph, ownRequest, exclusions), ...reach },
      request.environment,
      continuation,
    );
    const lines = assembleLines(paragraph, ownRequest, measured);
    // Both origins come from the lines before the paragraph's own objects push them. Taken anew
    // later, they would move with the text, and the objects with them.
    if (isFirst) {
      columnStart = columnStartOf(ownRequest, measured);
      placement = belowTables(request, measured);
    }
    const placed = layoutAnchoredObjects(
      paragraph,
      { ...ownRequest, ...columnStart, placement, frozenAnchorFrames },
      measured,
      lines,
    );
    if (isFirst) {
      const textEnd = measured.lines.at(-1)?.layout.consumedEnd;
      if (textEnd) reach = { textEnd };
      exemptLines = findExemptLines(paragraph, ownRequest, lines, placed);
    } else if (exemptLines.size > 0 && !isLast) {
      exemptLines = stillExempt(exemptLines, paragraph, lines, placed);
    }
    const anchors = withExemptLines(placed, exemptLines);
    // What the page knows already is not counted twice.
    const exclusionsOf = (some: readonly AnchorOccurrenceLayout[]) =>
      some.flatMap(({ exclusion }) =>
        exclusion && !known.has(exclusion.anchorOccurrenceId) ? [exclusion] : [],
      );
    // Loose objects are placed, but their exclusions stay out of `found` until they are held. So
    // the text settles around the others first.
    const loose = anchors.filter((anchor) => followsLine(anchor, frozenAnchorFrames));
    let found = exclusionsOf(anchors.filter((anchor) => !loose.includes(anchor)));
    const isPatient = heldLines < MOST_HELD_LINES;
    const changes = changesBetween(own, found);
    // If nine lines have loose objects and nothing else changes, six passes hold one line each,
    // from the top, and the seventh holds the objects of the other three together.
    const held = isPatient ? settledOnLine(loose, lines, changes) : loose;
    if (held.length > 0) {
      heldLines += 1;
      // From the next pass on, these objects stay where they are now and `followsLine` no longer
      // counts them as loose. Their exclusions join `found` at once, so that pass measures the
      // text around them.
      frozenAnchorFrames = withPlaces(frozenAnchorFrames, held);
      found = exclusionsOf(anchors.filter((one) => held.includes(one) || !loose.includes(one)));
    }
    if (isLast || areSameExclusions(found, own)) {
      const layout = assembleParagraph(paragraph, ownRequest, measured, lines, anchors);
      return { layout, lineEnds: lineEndsOf(measured, layout) };
    }
    // Objects and lines may follow each other forever. Then the objects stay, and the text
    // makes room for them there.
    isLast = tried.length > MAX_PASSES || tried.some((one) => areSameExclusions(one, found));
    // When exclusions go from A to B and back to A, `tried` has A already and further passes would
    // go round in circles. Loose objects are frozen here too; those that push nothing aside may
    // still follow their lines.
    if (isLast) {
      frozenAnchorFrames = withPlaces(frozenAnchorFrames, placed);
      found = exclusionsOf(anchors);
    }
    tried.push(found);
    own = found;
  }
}

/**
 * What hangs on a line and pushes it aside would follow the line forever. It has to stay once the
 * line has its place.
 */
function followsLine(
  { result, exclusion }: AnchorOccurrenceLayout,
  frozen: ParagraphLayoutRequest["frozenAnchorFrames"],
): boolean {
  // An object without an exclusion can follow its line and disturb nothing.
  if (!exclusion || result.status !== "resolved" || frozen?.has(result.occurrenceId)) return false;
  return result.vertical.referenceFrame === "line";
}

/** The objects on the first line that has any, if nothing is going to move it. */
function settledOnLine(
  loose: readonly AnchorOccurrenceLayout[],
  lines: readonly RetainedLine[],
  changes: readonly WrapExclusion[],
): readonly AnchorOccurrenceLayout[] {
  const first = least(loose.map(({ hostLineIndex }) => hostLineIndex));
  const line = lines[first];
  if (!line) return loose;
  // For a line at 100 that is 14 high, a change beginning at 110 makes its objects wait. One
  // beginning at 114 doesn't, as it lies below the line.
  const endPt = line.bounds.yPt + line.bounds.heightPt;
  if (changes.some(({ bounds }) => bounds.yPt < endPt)) return [];
  // Objects further down wait, because those held now may push their lines.
  return loose.filter(({ hostLineIndex }) => hostLineIndex === first);
}

/** Word processors of 2010 count an offset in the column from where the text can begin. */
function columnStartOf(
  { context, placement, environment, ordinaryFlow }: ParagraphLayoutRequest,
  { lines: [first] }: ParagraphLineLayout,
): Pick<ParagraphLayoutRequest, "columnStartXPt"> {
  const isCounted = environment.compat.mode14ColumnLineStartOrigin && ordinaryFlow;
  if (!isCounted || !first || first.layout.xOffset <= 0) return {};
  return { columnStartXPt: textBandOf(context, placement).xPt + first.layout.xOffset };
}

/** Objects go along with text that has to begin below a floating table or a frame. */
function belowTables(
  { placement, exclusions }: ParagraphLayoutRequest,
  { contentStartYPt: startYPt }: ParagraphLineLayout,
): ParagraphPlacement {
  // Tables and frames are told by their lack of an anchor id. One at 200 that is 50 high counts if
  // the text begins at 250; with text at 262, the objects keep the given start.
  const endsThere = ({ anchorOccurrenceId, bounds: { yPt, heightPt } }: WrapExclusion) =>
    anchorOccurrenceId === undefined && Math.abs(yPt + heightPt - startYPt) < TOLERANCE_PT;
  return exclusions.some(endsThere) ? { ...placement, startYPt } : placement;
}

function withPlaces(
  frozen: ParagraphLayoutRequest["frozenAnchorFrames"],
  anchors: readonly AnchorOccurrenceLayout[],
): ParagraphLayoutRequest["frozenAnchorFrames"] {
  const places = anchors.flatMap(({ result, exclusion }): [string, PointPt][] => {
    if (result.status !== "resolved" || !exclusion) return [];
    const { xPt, yPt } = result.objectFrame;
    return [[result.occurrenceId, { xPt, yPt }]];
  });
  // A new map leaves the request's own as it was. For an object that is in both, the newer place
  // wins.
  return places.length > 0 ? new Map([...(frozen ?? []), ...places]) : frozen;
}

/** The pieces of a line beside a float are one line once it is painted. */
function lineEndsOf(
  { lines: measured, uniformRubyAdvancePt }: ParagraphLineLayout,
  { lines }: ParagraphNode,
): readonly ParagraphContinuation[] {
  // A piece is dropped if the next one has the same line index: of pieces with 0, 0 and 1, the
  // second and third stay.
  const ends = measured.filter(
    ({ layout }, at) => measured[at + 1]?.layout.physicalLineIndex !== layout.physicalLineIndex,
  );
  // `at` counts whole lines here, so this relies on the node having one line for each end. The
  // last end takes the end of the text, or 0 if there are no lines.
  return ends.map(({ layout }, at) => ({
    boundary: layout.consumedEnd,
    sourceRangeStart: lines[at + 1]?.range.start ?? lines.at(-1)?.range.end ?? 0,
    uniformRubyAdvancePt,
  }));
}

function ownContext(
  paragraph: ParagraphAcquisitionInput,
  { context, environment, continuesFromPrevious }: ParagraphLayoutRequest,
): ParagraphLineContext {
  // The rest of a split paragraph gets neither its marker nor its first indent again.
  if (continuesFromPrevious) return { ...context, firstIndentPt: 0 };
  return withNumberingMarker(paragraph, context, environment);
}

function placementAround(
  paragraph: ParagraphAcquisitionInput,
  request: ParagraphLayoutRequest,
  exclusions: readonly WrapExclusion[],
) {
  // The wrap frame is the page where that is known, otherwise the paragraph's room: from 72 with
  // 468 available, it reaches to 540. The start moves down by the extent of the top border.
  const { placement, context, anchorFrames, paragraphBorderEdges } = request;
  const topPt = borderEdgeExtent(paragraph, paragraphBorderEdges.top);
  const { paragraphXPt, availableWidthPt } = placement;
  const page = anchorFrames?.page;
  const frame: WrapFrame = {
    xLeftPt: page?.xPt ?? paragraphXPt,
    xRightPt: page ? page.xPt + page.widthPt : paragraphXPt + availableWidthPt,
    readingDirection: context.baseRtl ? "rtl" : "ltr",
    stepsBesideThrough: request.environment.compat.throughWrapStepsLines,
  };
  const wrap = buildParagraphWrap(exclusions, frame, numberingFirstLine(paragraph, request));
  return { ...placement, startYPt: placement.startYPt + topPt, wrap };
}

/** How the breaker finds the start of a list paragraph that a float pushes in. */
function numberingFirstLine(
  paragraph: ParagraphAcquisitionInput,
  request: ParagraphLayoutRequest,
): NumberingFirstLine | undefined {
  const { context, environment, exclusions, continuesFromPrevious } = request;
  if (!paragraph.numbering || continuesFromPrevious) return undefined;
  // A float can change the edge that the marker starts from, so the marker is laid out for the
  // edge asked about. If that gives no body offset, the body begins at the edge itself.
  const bodyOffsetAt = (leadingEdgePt: number, frameOriginPt?: number) =>
    layoutNumberingMarker(paragraph, context, environment, leadingEdgePt, frameOriginPt)
      ?.bodyOffsetPt ?? leadingEdgePt;
  return planNumberingFirstLine(paragraph, request, bodyOffsetAt, exclusions.length === 0);
}
