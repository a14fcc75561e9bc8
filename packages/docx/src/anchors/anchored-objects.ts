// The objects that hang on a paragraph: where each one stands, what is painted there, and
// what text has to keep out of. An object of several members is laid out as one.

import { getOrMake } from "@orvane/core/get-or-make";
import { isDeletion } from "@orvane/core/models/deleted-revision";
import type { AnchorAcquisition } from "@orvane/core/models/word-drawings";
import type { LayoutDiagnostic } from "../paragraph/layout-diagnostic.ts";
import type { ParagraphAcquisitionInput } from "../paragraph/paragraph-acquisition-input.ts";
import type { ParagraphLayoutRequest } from "../paragraph/paragraph-layout-request.ts";
import type { ParagraphLineLayout } from "../paragraph/paragraph-line-layout.ts";
import { alignedSide, frameLength, resolveAnchorAxis } from "../text/floats/anchor-axis.ts";
import type { AnchorProblem } from "../text/floats/anchor-problem.ts";
import { avoidFloatBlockers } from "../text/floats/float-avoidance.ts";
import type { RetainedLine } from "../text/placement/placement-records.ts";
import { objectsOn } from "../text/placement/text-line.ts";
import { type PointPt, type RectPt, transformedBounds } from "../text/rects.ts";
import type { ParagraphRun } from "../text/runs/paragraph-run.ts";
import type {
  AnchorFrames,
  AnchorOwnership,
  AnchorResolution,
  PageAnchorFrames,
  ResolvedAnchorAxis,
} from "./anchor-records.ts";
import type { DrawingCommand } from "./drawing-command.ts";
import type {
  AnchorLayer,
  AnchorOccurrenceLayout,
  DrawingNode,
  SharedEffects,
} from "./drawing-node.ts";
import { shapeCode } from "./late-shapes.ts";
import { type AnchoredMember, type AnchoredRun, wrapExclusion } from "./object-wrap.ts";
import { seenFromText } from "./seen-from-text.ts";
import { placeInFrame } from "./shape-place.ts";
import type { TextBoxNode } from "./text-box-node.ts";
import { lieDown, standingAt, uprightFrames, withUprightText } from "./upright-objects.ts";

/** The objects of one page that text and other objects make room for. More are not counted. */
const MOST_IN_THE_WAY = 1000;

/**
 * A run with its place among the paragraph's runs, which goes into the source path and the ids of
 * what is painted.
 */
interface Member extends AnchoredMember {
  readonly index: number;
}

/**
 * Lays out the objects whose hosts are in the given lines, in the order in which their first runs
 * come. Each one may have to avoid the objects known before and those laid out ahead of it here,
 * so that order decides who gives way. Where text is turned, all of this happens in the upright
 * coordinates of the page, and each result is laid down again at the end.
 */
export function layoutAnchoredObjects(
  paragraph: ParagraphAcquisitionInput,
  request: ParagraphLayoutRequest,
  measured: ParagraphLineLayout,
  lines: readonly RetainedLine[],
): readonly AnchorOccurrenceLayout[] {
  const occurrences = occurrencesIn(paragraph);
  if (occurrences.size === 0) return [];
  const standUp = request.anchorFrames?.standUp;
  const hosts = hostsIn(lines, paragraph.runs, standUp !== undefined);
  const own = standUp ? withUprightText(request) : request;
  const known = request.anchorCollisions;
  // A new list, since the objects of this paragraph are added to it below. Known bounds lie with
  // the text and are stood up first, so that all of them can be compared.
  const placed = known.map(({ bounds }) => (standUp ? transformedBounds(bounds, standUp) : bounds));
  const knownIds = new Set(known.map(({ occurrenceId }) => occurrenceId));
  // When a paragraph is cut, each part shows the objects of its own lines.
  const shown = Array.from(occurrences).flatMap(([occurrenceId, all]) => {
    // Objects without a host in these lines, and deferred ones, are left out without a report.
    const host = hosts.get(occurrenceId);
    if (!host || request.deferredAnchorIds?.has(occurrenceId)) return [];
    // An object can lose some of its members to deletion. It goes away when none is left.
    const members = all.filter(({ run }) => !isDeleted(run, request));
    return members.length > 0 ? { occurrenceId, members, host } : [];
  });
  return shown.flatMap(({ occurrenceId, members, host }, order) => {
    // An object known from an earlier pass must not avoid itself. Places in the list past the
    // known ones belong to this paragraph and match no id, so they stay.
    const others = knownIds.has(occurrenceId)
      ? placed.filter((_bounds, at) => known[at]?.occurrenceId !== occurrenceId)
      : placed;
    // With 998 objects known, the first two here still count and the third does not.
    const isInTheWay = known.length + order < MOST_IN_THE_WAY;
    const layout = layoutObject(members, own, measured, host, others, isInTheWay);
    // Added before the layout is laid down, because the list holds upright bounds.
    if (layout.collision) placed.push(layout.collision.bounds);
    return standUp ? lieDown(layout, standUp) : layout;
  });
}

type Occurrences = ReadonlyMap<string, readonly Member[]>;

/** Every page that a paragraph goes on to asks for them again. */
const knownOccurrences = new WeakMap<ParagraphAcquisitionInput["runs"], Occurrences>();

/**
 * The result is kept for the list of runs itself, so a list must not be changed once it has been
 * asked about.
 */
function occurrencesIn({ runs }: ParagraphAcquisitionInput): Occurrences {
  const known = knownOccurrences.get(runs);
  if (known) return known;
  const occurrences = new Map<string, Member[]>();
  runs.forEach((run, index) => {
    const anchor = "anchorAcquisitionInput" in run ? run.anchorAcquisitionInput : undefined;
    if (!anchor || !isDrawn(run)) return;
    // Runs with the same occurrence id are members of one object, and gather in the order of the
    // text.
    getOrMake(occurrences, anchor.occurrenceId, () => []).push({ run, index, anchor });
  });
  knownOccurrences.set(runs, occurrences);
  return occurrences;
}

/** The place in the text that an object hangs on. */
interface AnchorHost {
  readonly lineIndex: number;
  readonly line: RectPt;
  readonly character: RectPt;
}

/**
 * Finds the line and the letter for each object. The first host found for an id stays, except that
 * the room of a group replaces it.
 */
function hostsIn(
  lines: readonly RetainedLine[],
  runs: readonly ParagraphRun[],
  isTurned: boolean,
): ReadonlyMap<string, AnchorHost> {
  const hosts = new Map<string, AnchorHost>();
  for (const [lineIndex, line] of lines.entries()) {
    // Starts anew with each line: a letter of the line before is no neighbour.
    let letterXPt: number | undefined;
    for (const item of objectsOn(line)) {
      // The start of the last letter, not its end: a text at 30 whose last cluster is offset by 12
      // gives 42.
      if (item.kind === "text") letterXPt = item.bounds.xPt + (item.clusters.at(-1)?.offsetPt ?? 0);
      const roomOf = item.kind === "drawing" && ownerOfRoom(runs, item.sourceRunIndex);
      // Wherever its room stands, there the group is.
      if (roomOf) hosts.set(roomOf, { lineIndex, line: item.bounds, character: item.bounds });
      const id = item.kind === "anchor-host" ? item.anchorOccurrenceId : undefined;
      if (id === undefined || hosts.has(id)) continue;
      // Among lines that run down or up, an object hangs on the letter before it.
      const xPt = isTurned ? (letterXPt ?? line.bounds.xPt) : item.bounds.xPt;
      hosts.set(id, { lineIndex, line: line.bounds, character: { ...item.bounds, xPt } });
    }
  }
  return hosts;
}

/** The group in the text whose room this run takes. */
function ownerOfRoom(runs: readonly ParagraphRun[], index = 0): string | undefined {
  // The room comes right after a member of its group. For the first run, or a missing index, there
  // is nothing before it and so no owner.
  const [member, room] = [runs[index - 1], runs[index]];
  const isRoom = room?.type === "shape" && room.holdsRoom;
  if (!isRoom || !member || !("anchorAcquisitionInput" in member)) return undefined;
  return member.anchorAcquisitionInput?.occurrenceId;
}

/** Gone with the other changes where those are hidden. */
function isDeleted({ revision }: AnchoredRun, { environment }: ParagraphLayoutRequest): boolean {
  return isDeletion(revision) && !environment.showTrackedChanges;
}

/**
 * These types are the cases that paintMembers knows. One added here alone would take up room and
 * paint nothing.
 */
function isDrawn(run: ParagraphRun): run is AnchoredRun {
  return ["image", "chart", "shape", "unavailableDrawing"].includes(run.type);
}

/**
 * Finds the object's place, settles it among the others and paints it. Painting may show that its
 * text box has another size, and then all three steps run again. What text must avoid, and what
 * later objects must, is taken from the last frame, so it has to come after these steps.
 */
function layoutObject(
  members: readonly Member[],
  request: ParagraphLayoutRequest,
  measured: ParagraphLineLayout,
  host: AnchorHost,
  others: readonly RectPt[],
  isInTheWay: boolean,
): AnchorOccurrenceLayout {
  // Members of a group are painted in the order of the group. Without a group all compare as
  // equal, and a stable sort leaves them in the order of the text.
  const ordered = members.toSorted(
    (one, other) => (one.anchor.group?.sourceIndex ?? 0) - (other.anchor.group?.sourceIndex ?? 0),
  );
  // The first member speaks for the whole object. There is one, as objects without members were
  // dropped before.
  const { anchor: authored, index: sourceOrder } = ordered[0]!;
  // A share of the height means that of the page, however high the cell is.
  const pageHeightPt = request.anchorFrames?.page.heightPt ?? 0;
  // The size has to be known before the cell's height, which may depend on it. So the frames are
  // made twice, here with the height of the page.
  const anchor = withOwnSize(
    authored,
    anchorFrames(authored, request, measured, host, pageHeightPt),
  );
  const { occurrenceId, behavior, wrap } = anchor;
  const { lineIndex: hostLineIndex } = host;
  const { widthPt: acrossPt, heightPt: downPt } = anchor.extent;
  // In turned text an upright object reaches down the cell by its width.
  const ownHeightPt = request.anchorFrames?.standUp ? acrossPt : downPt;
  // A cell is at least as high as the object in it: known to be 10 high, it counts as 72 for an
  // object of 72.
  const cellHeightPt = Math.max(request.cell?.heightPt ?? 0, ownHeightPt);
  const frames = anchorFrames(anchor, request, measured, host, cellHeightPt);
  const found = resolvePlace(anchor, frames);
  // Without a place there is no drawing, no exclusion and no collision, so neither text nor other
  // objects make room.
  if ("problem" in found) {
    const diagnostics = [reportOf("An object has no place on its page", request, found.problem)];
    const result: AnchorResolution = { status: "unresolved", occurrenceId, diagnostics };
    return { result, textBoxes: [], hostLineIndex, diagnostics };
  }
  let place = found;
  let settled = settle(place.frame, anchor, request, frames, others);
  let painted = paintMembers(ordered, settled, request);
  // The size of a group is not that of a text box in it, so this is for single objects.
  const fitted = anchor.group ? undefined : painted.textBoxes[0]?.flowBounds;
  if (fitted && !isSameSize(fitted, settled)) {
    // A box that has grown with its text is aligned by its new size.
    const { widthPt, heightPt } = fitted;
    const extent = { ...anchor.extent, widthPt, heightPt };
    const grownPlace = resolvePlace({ ...anchor, extent }, frames);
    // If the new size finds no place, the earlier one stays in use.
    if (!("problem" in grownPlace)) place = grownPlace;
    settled = settle(place.frame, anchor, request, frames, others);
    painted = paintMembers(ordered, settled, request);
  }
  const isInCell = cellOf(request, behavior) !== undefined;
  const risen = isInCell ? undefined : risenOntoPage(settled, painted, place, request, frames);
  if (risen) {
    settled = risen;
    // The commands hold places from the frame they were painted in, so a moved object is painted
    // anew.
    painted = paintMembers(ordered, settled, request);
  }
  const { commands, textBoxes, shared } = painted;
  // An axis goes along with the text if it was measured from the text, or if the cell or turned
  // room around it is what moves.
  const isOwn = (axis: ResolvedAnchorAxis) =>
    isInCell || isHosted(axis) || frames.isTurnedRoom === true;
  // Headers and footers are laid out before it is known how far down they stand.
  const keepsToPage = risen !== undefined && ["header", "footer"].includes(request.source.story);
  const ownership: AnchorOwnership = {
    horizontalOwnership: isOwn(place.horizontal) ? "host" : "page",
    verticalOwnership: isOwn(place.vertical) && !keepsToPage ? "host" : "page",
  };
  const id = `${request.id}:anchor-drawing:${occurrenceId}`;
  const drawing: DrawingNode = {
    kind: "drawing",
    id,
    source: request.source,
    flowDomainId: request.flowDomainId,
    flowBounds: settled,
    inkBounds: settled,
    advancePt: 0,
    commands,
    anchorLayer: {
      ...ownership,
      occurrenceId,
      behindDoc: behavior.behindDoc,
      relativeHeight: behavior.relativeHeight,
      sourceOrder,
      ...(isInCell &&
        !isHosted(place.vertical) && { cellPlace: cellPlaceOf(anchor.vertical, frames) }),
    },
    textBoxIds: textBoxes.map((box) => box.id),
    shared,
  };
  // Past the limit an object is still painted, but text runs over it. That is reported unless it
  // has no wrap anyway.
  const seen = isInTheWay ? seenFromText(settled, ownership, request) : undefined;
  const exclusion = seen && wrapExclusion(request.id, ordered, seen, ownership);
  const diagnostics = [
    ...(isInTheWay || wrap.kind === "none" ? [] : [reportOf("Text covers an object", request)]),
    ...(exclusion?.problem
      ? [reportOf("Text flows around an object's frame", request, exclusion.problem)]
      : []),
  ];
  return {
    result: {
      status: "resolved",
      occurrenceId,
      horizontal: place.horizontal,
      vertical: place.vertical,
      objectFrame: settled,
      wrap: wrap.kind,
      ...(exclusion && { wrapBounds: exclusion.bounds }),
      inkBounds: settled,
    },
    drawing,
    textBoxes,
    exclusion,
    ...(isInTheWay && {
      collision: {
        ...ownership,
        occurrenceId,
        bounds: settled,
        relativeHeight: behavior.relativeHeight,
      },
    }),
    hostLineIndex,
    ...(diagnostics.length > 0 && { diagnostics }),
  };
}

/** The row around it may become higher than it is known to be. */
function cellPlaceOf(
  { choice }: AnchorAcquisition["vertical"],
  { margin, pageParity }: AnchorFrames,
): AnchorLayer["cellPlace"] {
  // How much of any further height lies above the object: none at the top, half in the middle, all
  // at the foot. An offset counts from the top, so its share is 0. The height goes along as the
  // one that the place was reckoned with.
  const shares = { leading: 0, center: 0.5, trailing: 1 };
  const share = choice.kind === "align" ? shares[alignedSide(choice.value, pageParity)] : 0;
  return { share, heightPt: margin.heightPt };
}

/**
 * Differences below a hundredth of a point come from rounding and are not worth a second layout.
 */
function isSameSize(one: RectPt, other: RectPt): boolean {
  return (
    Math.abs(one.widthPt - other.widthPt) < 0.01 && Math.abs(one.heightPt - other.heightPt) < 0.01
  );
}

function reportOf(
  message: string,
  { source }: ParagraphLayoutRequest,
  problem?: AnchorProblem,
): LayoutDiagnostic {
  const report = { code: "UNSUPPORTED_FEATURE", severity: "warning", message, source } as const;
  return problem ? { ...report, problem } : report;
}

/** In a table, the cell stands for the page, unless the object asks for the page itself. */
function cellOf(
  { cell, anchorFrames: around }: ParagraphLayoutRequest,
  { layoutInCell }: AnchorAcquisition["behavior"],
): RectPt | undefined {
  // Inside a turned room the cell counts even for an object that asks for the page. Outside a
  // table there is no cell, and the result is undefined.
  return layoutInCell || around?.isTurnedRoom ? cell : undefined;
}

/**
 * Gathers the rectangles that a place can be measured from. In a cell, that cell stands for page,
 * margin and column at once, while paragraph, line and character stay what they are.
 */
function anchorFrames(
  { extent, behavior, horizontal }: AnchorAcquisition,
  request: ParagraphLayoutRequest,
  measured: ParagraphLineLayout,
  { line, character }: AnchorHost,
  cellHeightPt: number,
): AnchorFrames {
  const { placement } = request;
  const cell = cellOf(request, behavior);
  // The paragraph begins above its space, and above the objects that push its lines down.
  const { paragraphXPt: xPt, startYPt: yPt, availableWidthPt: widthPt } = placement;
  // Reaches down to where the lines end so far, and is never negative.
  const heightPt = Math.max(0, measured.contentEndYPt - yPt);
  const paragraph: RectPt = { xPt, yPt, widthPt, heightPt };
  // If nobody has told the frames of the page, the paragraph stands in for them.
  const own = { page: paragraph, margin: paragraph, column: paragraph, pageParity: "odd" } as const;
  const page: PageAnchorFrames = request.anchorFrames ?? own;
  const box = cell && { ...cell, heightPt: cellHeightPt };
  const { columnStartXPt } = request;
  // The column's own start counts for offsets alone. An alignment keeps to the column as the page
  // knows it.
  const isFromStart = columnStartXPt !== undefined && horizontal.choice.kind === "offset";
  const column = isFromStart ? { ...page.column, xPt: columnStartXPt } : page.column;
  // A cell has no header or footer, so their distances must not be taken from the page.
  const noBands = { headerPt: 0, footerPt: 0 };
  const outer = box
    ? { ...page, page: box, margin: box, column: box, pageBandDistances: noBands }
    : { ...page, column };
  const frames = { ...outer, paragraph, line, character };
  return page.standUp ? uprightFrames(frames, extent.widthPt, page.standUp) : frames;
}

/**
 * Replaces the written size by a share of a frame, for each axis by itself. An axis without a
 * usable share keeps the written one.
 */
function withOwnSize(anchor: AnchorAcquisition, frames: AnchorFrames): AnchorAcquisition {
  const { relativeSize, extent } = anchor;
  if (!relativeSize) return anchor;
  const { width, height } = relativeSize;
  const widthPt = relativeLength("horizontal", width, frames) ?? extent.widthPt;
  const heightPt = relativeLength("vertical", height, frames) ?? extent.heightPt;
  return { ...anchor, extent: { ...extent, widthPt, heightPt } };
}

interface ResolvedPlace {
  readonly frame: RectPt;
  readonly horizontal: ResolvedAnchorAxis;
  readonly vertical: ResolvedAnchorAxis;
}

/**
 * Gives the frame as authored, before other objects are avoided. If both axes fail, the problem of
 * the horizontal one is told.
 */
function resolvePlace(
  anchor: AnchorAcquisition,
  frames: AnchorFrames,
): ResolvedPlace | { readonly problem: AnchorProblem } {
  const { simplePosition } = anchor;
  const { widthPt, heightPt } = anchor.extent;
  // A simple position counts from the corner of the page and passes over both axes. A missing
  // coordinate is 0.
  if (simplePosition.enabled) {
    const axis = { relativeFrom: "page", referenceFrame: "page" } as const;
    const { xPt = 0, yPt = 0 } = simplePosition;
    return {
      frame: { xPt, yPt, widthPt, heightPt },
      horizontal: { ...axis, originPt: xPt },
      vertical: { ...axis, originPt: yPt },
    };
  }
  const horizontal = resolveAnchorAxis("horizontal", anchor, widthPt, frames);
  const vertical = resolveAnchorAxis("vertical", anchor, heightPt, frames);
  if ("problem" in horizontal) return horizontal;
  if ("problem" in vertical) return vertical;
  const frame = { xPt: horizontal.originPt, yPt: vertical.originPt, widthPt, heightPt };
  return { frame, horizontal, vertical };
}

function relativeLength(
  axis: "horizontal" | "vertical",
  size: { readonly relativeFrom: string; readonly fraction: number } | undefined,
  frames: AnchorFrames,
): number | undefined {
  // Written this way round, the test also turns away NaN.
  if (!size || !(size.fraction > 0)) return undefined;
  // Half of 400 points gives 200. A frame without a length gives 0, which becomes undefined so
  // that the caller falls back to the written size.
  return size.fraction * (frameLength(axis, size.relativeFrom, frames) ?? 0) || undefined;
}

/**
 * The frames that move with the text. Page, margin and column do not.
 */
function isHosted({ referenceFrame }: ResolvedAnchorAxis): boolean {
  return (
    referenceFrame === "paragraph" || referenceFrame === "line" || referenceFrame === "character"
  );
}

/** Where an earlier try left it, or beside what it may not overlap. */
function settle(
  authored: RectPt,
  { occurrenceId, behavior, wrap }: AnchorAcquisition,
  request: ParagraphLayoutRequest,
  { page, standUp }: AnchorFrames,
  blockers: readonly RectPt[],
): RectPt {
  const cell = cellOf(request, behavior);
  // Only an object with a wrap is held in its cell. One without may hang out, as no text makes
  // room for it.
  const frame = cell && !standUp && wrap.kind !== "none" ? keptInCell(authored, cell) : authored;
  const frozen: PointPt | undefined = request.frozenAnchorFrames?.get(occurrenceId);
  // A frozen place replaces the corner and keeps the present size. It comes before the search for
  // a free place, so that another try does not move the object again.
  if (frozen) return standUp ? standingAt(frame, frozen, standUp) : { ...frame, ...frozen };
  if (behavior.allowOverlap || blockers.length === 0) return frame;
  const limit = cell ?? page;
  // The result is a shift, not a place, and is added to the frame below.
  const { xPt, yPt } = avoidFloatBlockers({
    moving: frame,
    blockers,
    rightBoundaryPt: limit.xPt + limit.widthPt,
    // A cell grows with what stands in it.
    ...(request.anchorFrames &&
      !cell && {
        pageVerticalBoundsPt: { topPt: page.yPt, bottomPt: page.yPt + page.heightPt },
      }),
  });
  return { ...frame, xPt: frame.xPt + xPt, yPt: frame.yPt + yPt };
}

/** The text of the cell makes room for it, so it has to be seen there. */
function keptInCell(frame: RectPt, { xPt, widthPt }: RectPt): RectPt {
  // In a cell from 70 to 120, an object 40 wide at 100 moves back to 80. One 72 wide cannot fit
  // and stays where it is.
  const lastPt = xPt + widthPt - frame.widthPt;
  return lastPt < xPt ? frame : { ...frame, xPt: Math.min(frame.xPt, lastPt) };
}

/** Nobody could read text that stands below its page: it ends where the page does. */
function risenOntoPage(
  frame: RectPt,
  { textBoxes }: PaintedMembers,
  { vertical }: ResolvedPlace,
  { anchorFrames: known, unplaced }: ParagraphLayoutRequest,
  { page, line }: AnchorFrames,
): RectPt | undefined {
  // An object that begins on the page stays, even if it runs over the foot. On a page that ends at
  // 800, one of 100 that begins at 820 rises to 700, and one higher than the page goes to its top.
  const endPt = page.yPt + page.heightPt;
  if (!known || frame.yPt < endPt || !textBoxes.some(holdsText)) return undefined;
  // A line that belongs to the next page takes its objects along.
  if (isHosted(vertical) && (unplaced || line.yPt >= endPt)) return undefined;
  return { ...frame, yPt: Math.max(page.yPt, endPt - frame.heightPt) };
}

function holdsText({ story }: TextBoxNode): boolean {
  // A table counts even if its cells are empty, a paragraph only with something placed on a line.
  return story.blocks.some(
    (block) =>
      block.kind === "table" || block.lines.some(({ placements }) => placements.length > 0),
  );
}

interface PaintedMembers {
  readonly commands: readonly DrawingCommand[];
  readonly textBoxes: readonly TextBoxNode[];
  readonly shared: SharedEffects | undefined;
}

/**
 * Turns the members into commands in their order, which is also the order of painting. The frame
 * is that of the whole object, and each member finds its own place in it.
 */
function paintMembers(
  members: readonly Member[],
  frame: RectPt,
  request: ParagraphLayoutRequest,
): PaintedMembers {
  const commands: DrawingCommand[] = [];
  const textBoxes: TextBoxNode[] = [];
  const groupEffects = members[0]?.anchor.group?.effects;
  // Effects of a group belong to all its members together, so they are known before any is
  // painted.
  let shared: SharedEffects | undefined = groupEffects && { effects: groupEffects };
  for (const { run, index, anchor } of members) {
    // The run's index makes the source lead to the run and not just to its paragraph.
    const source = { ...request.source, path: [...request.source.path, index] };
    const { text } = request.environment.layoutServices;
    const place = placeInFrame(frame, anchor);
    switch (run.type) {
      case "image": {
        const { resourceKey } = run;
        commands.push({ kind: "resource", resourceKind: "image", resourceKey, ...place });
        break;
      }
      case "chart": {
        const { resourceKey } = run;
        commands.push({ kind: "resource", resourceKind: "chart", resourceKey, rect: place.rect });
        break;
      }
      case "unavailableDrawing": {
        const { resourceKind } = run;
        // A drawing without a known kind of resource gets no command, yet the object still has its
        // frame.
        if (resourceKind) {
          commands.push({ kind: "unavailable", resourceKind, rect: place.rect });
        }
        break;
      }
      case "shape": {
        const id = `${request.id}:anchor-textbox:${anchor.occurrenceId}:${index}`;
        // The text is laid out before the shape is painted, since the shape takes the size that
        // the box ends up with.
        const box = shapeCode().layoutTextBoxStory(run, place, id, source, request);
        const fitted = box ? { ...place, rect: box.flowBounds } : place;
        // A single shape with a text box shares its effects with the text. In a group this stays
        // with what the group brought.
        shared ??= box && !anchor.group ? shapeCode().effectsWithText(run, fitted) : undefined;
        // Shared effects are handed on for a single shape, but not for a member of a group.
        commands.push(
          ...shapeCode().planShapePaint(run, fitted, text, anchor.group ? undefined : shared),
        );
        if (box) textBoxes.push(box);
      }
    }
  }
  return { commands, textBoxes, shared };
}
