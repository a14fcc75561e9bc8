// The objects that hang on a paragraph: where each one stands, what is painted there, and
// what text has to keep out of. An object of several members is laid out as one.

import type { AnchorAcquisition } from "@orvane/core/models/word-drawings";
import { assembleLines } from "../blocks/assemble-paragraph.ts";
import type { ParagraphAcquisitionInput } from "../blocks/paragraph-acquisition-input.ts";
import type { ParagraphLayoutRequest } from "../blocks/paragraph-layout-request.ts";
import type { ParagraphLineLayout } from "../blocks/paragraph-line-layout.ts";
import { cornersOf } from "../blocks/paragraph-wrap.ts";
import { imageResourceKey } from "../blocks/resource-keys.ts";
import { resolveAnchorAxis } from "../text/anchor-axis.ts";
import { avoidFloatBlockers } from "../text/float-avoidance.ts";
import type { Rect } from "../text/float-records.ts";
import type { ParagraphRun } from "../text/paragraph-run.ts";
import type { Point, RetainedLine } from "../text/placement-records.ts";
import type {
  AnchorCollision,
  AnchorFrames,
  AnchorOwnership,
  AnchorResolution,
  ResolvedAnchorAxis,
} from "./anchor-records.ts";
import type { DrawingCommand } from "./drawing-command.ts";
import type { AnchorOccurrenceLayout, DrawingNode } from "./drawing-node.ts";
import { planShapePaint } from "./shape-paint.ts";
import type { TextBoxNode } from "./text-box-node.ts";
import { layoutTextBoxStory } from "./text-box-story.ts";
import type { WrapExclusion } from "./wrap-exclusion.ts";

type AnchoredRun = Extract<
  ParagraphRun,
  { type: "image" | "chart" | "shape" | "unavailableDrawing" }
>;

interface Member {
  readonly run: AnchoredRun;
  readonly index: number;
  readonly anchor: AnchorAcquisition;
}

export function layoutAnchoredObjects(
  paragraph: ParagraphAcquisitionInput,
  request: ParagraphLayoutRequest,
  measured: ParagraphLineLayout,
): readonly AnchorOccurrenceLayout[] {
  const occurrences = new Map<string, Member[]>();
  for (const [index, run] of paragraph.runs.entries()) {
    const anchor = "anchorAcquisitionInput" in run ? run.anchorAcquisitionInput : undefined;
    if (!anchor || !isDrawn(run)) continue;
    const members = occurrences.get(anchor.occurrenceId) ?? [];
    members.push({ run, index, anchor });
    occurrences.set(anchor.occurrenceId, members);
  }
  if (occurrences.size === 0) return [];
  const lines = assembleLines(paragraph, request, measured);
  const placed: AnchorCollision[] = [];
  return Array.from(occurrences).flatMap(([occurrenceId, members]) => {
    // Of a paragraph that is cut, each part shows the objects of its own lines.
    const isHere = lines.some(({ placements }) =>
      placements.some((item) => isHost(item, occurrenceId)),
    );
    if (!isHere || request.deferredAnchorIds?.has(occurrenceId)) return [];
    const layout = layoutObject(members, request, measured, lines, placed);
    if (layout.collision) placed.push(layout.collision);
    return layout;
  });
}

function isDrawn(run: ParagraphRun): run is AnchoredRun {
  return ["image", "chart", "shape", "unavailableDrawing"].includes(run.type);
}

function layoutObject(
  members: readonly Member[],
  request: ParagraphLayoutRequest,
  measured: ParagraphLineLayout,
  lines: readonly RetainedLine[],
  placedBefore: readonly AnchorCollision[],
): AnchorOccurrenceLayout {
  const ordered = members.toSorted(
    (one, other) => (one.anchor.group?.sourceIndex ?? 0) - (other.anchor.group?.sourceIndex ?? 0),
  );
  const { anchor, index: sourceOrder } = ordered[0]!;
  const { occurrenceId, behavior, wrap } = anchor;
  const { frames, hostLineIndex } = anchorFrames(anchor, request, measured, lines);
  const place = resolvePlace(anchor, frames);
  if (!place) {
    const result: AnchorResolution = { status: "unresolved", occurrenceId, diagnostics: [] };
    return { result, textBoxes: [], hostLineIndex };
  }
  const isInCell = cellOf(request, behavior) !== undefined;
  const isOwn = (axis: ResolvedAnchorAxis) => isInCell || isHosted(axis);
  const ownership: AnchorOwnership = {
    horizontalOwnership: isOwn(place.horizontal) ? "host" : "page",
    verticalOwnership: isOwn(place.vertical) ? "host" : "page",
  };
  const blockers = [...request.anchorCollisions, ...placedBefore].filter(
    (other) => other.occurrenceId !== occurrenceId,
  );
  const settled = settle(place.frame, anchor, request, frames, blockers);
  const { commands, textBoxes } = paintMembers(ordered, settled, request);
  const frame = (!anchor.group && textBoxes[0]?.flowBounds) || settled;
  const id = `${request.id}:anchor-drawing:${occurrenceId}`;
  const drawing: DrawingNode = {
    kind: "drawing",
    id,
    source: request.source,
    flowDomainId: request.flowDomainId,
    flowBounds: frame,
    inkBounds: frame,
    advancePt: 0,
    commands,
    anchorLayer: {
      ...ownership,
      occurrenceId,
      behindDoc: behavior.behindDoc,
      relativeHeight: behavior.relativeHeight,
      sourceOrder,
    },
    textBoxIds: textBoxes.map((box) => box.id),
  };
  // A cell's text never meets what stands elsewhere on the page.
  const isElsewhere = request.cell && ownership.verticalOwnership === "page";
  const exclusion = isElsewhere ? undefined : wrapExclusion(request.id, anchor, frame, ownership);
  return {
    result: {
      status: "resolved",
      occurrenceId,
      horizontal: place.horizontal,
      vertical: place.vertical,
      objectFrame: frame,
      wrap: wrap.kind,
      ...(exclusion && { wrapBounds: exclusion.bounds }),
      inkBounds: frame,
    },
    drawing,
    textBoxes,
    ...(exclusion && { exclusion }),
    collision: {
      ...ownership,
      occurrenceId,
      bounds: frame,
      relativeHeight: behavior.relativeHeight,
    },
    hostLineIndex,
  };
}

/** In a table, the cell stands for the page, unless the object asks for the page itself. */
function cellOf(
  { cell }: ParagraphLayoutRequest,
  { layoutInCell }: AnchorAcquisition["behavior"],
): Rect | undefined {
  return layoutInCell ? cell : undefined;
}

function anchorFrames(
  { occurrenceId, extent, behavior }: AnchorAcquisition,
  request: ParagraphLayoutRequest,
  measured: ParagraphLineLayout,
  lines: readonly RetainedLine[],
): { readonly frames: AnchorFrames; readonly hostLineIndex: number } {
  const { placement } = request;
  const cell = cellOf(request, behavior);
  // The paragraph begins above its space, and above the objects that push its lines down.
  const { paragraphXPt: xPt, startYPt: yPt, availableWidthPt: widthPt } = placement;
  const heightPt = Math.max(0, measured.contentEndYPt - yPt);
  const paragraph: Rect = { xPt, yPt, widthPt, heightPt };
  const found = lines.findIndex(({ placements }) =>
    placements.some((item) => isHost(item, occurrenceId)),
  );
  const hostLineIndex = Math.max(0, found);
  const line = lines[hostLineIndex];
  const host = line?.placements.find((item) => isHost(item, occurrenceId));
  const own = { page: paragraph, margin: paragraph, column: paragraph, pageParity: "odd" } as const;
  const page = request.anchorFrames ?? own;
  const box = cell && { ...cell, heightPt: Math.max(cell.heightPt, extent.heightPt) };
  const outer = box ? { ...page, page: box, margin: box, column: box } : page;
  return {
    hostLineIndex,
    frames: {
      ...outer,
      paragraph,
      line: line?.bounds ?? paragraph,
      character: host?.bounds ?? line?.bounds ?? paragraph,
    },
  };
}

function isHost(item: RetainedLine["placements"][number], occurrenceId: string): boolean {
  return item.kind === "anchor-host" && item.anchorOccurrenceId === occurrenceId;
}

interface ResolvedPlace {
  readonly frame: Rect;
  readonly horizontal: ResolvedAnchorAxis;
  readonly vertical: ResolvedAnchorAxis;
}

function resolvePlace(anchor: AnchorAcquisition, frames: AnchorFrames): ResolvedPlace | undefined {
  const { extent, relativeSize, simplePosition } = anchor;
  const widthPt = relativeLength(relativeSize?.width, frames, "widthPt") ?? extent.widthPt;
  const heightPt = relativeLength(relativeSize?.height, frames, "heightPt") ?? extent.heightPt;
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
  if (!horizontal || !vertical) return undefined;
  const frame = { xPt: horizontal.originPt, yPt: vertical.originPt, widthPt, heightPt };
  return { frame, horizontal, vertical };
}

function relativeLength(
  size: { readonly relativeFrom: string; readonly fraction: number } | undefined,
  { page, margin }: AnchorFrames,
  side: "widthPt" | "heightPt",
): number | undefined {
  if (!size || !(size.fraction > 0)) return undefined;
  return size.fraction * (size.relativeFrom === "page" ? page : margin)[side];
}

function isHosted({ referenceFrame }: ResolvedAnchorAxis): boolean {
  return (
    referenceFrame === "paragraph" || referenceFrame === "line" || referenceFrame === "character"
  );
}

/** Where an earlier try left it, or beside what it may not overlap. */
function settle(
  frame: Rect,
  { occurrenceId, behavior }: AnchorAcquisition,
  request: ParagraphLayoutRequest,
  { page }: AnchorFrames,
  blockers: readonly AnchorCollision[],
): Rect {
  const frozen: Point | undefined = request.frozenAnchorFrames?.get(occurrenceId);
  if (frozen) return { ...frame, ...frozen };
  if (behavior.allowOverlap || blockers.length === 0) return frame;
  const limit = cellOf(request, behavior) ?? page;
  const { xPt, yPt } = avoidFloatBlockers({
    moving: frame,
    blockers: blockers.map(({ bounds }) => bounds),
    rightBoundaryPt: limit.xPt + limit.widthPt,
  });
  return { ...frame, xPt: frame.xPt + xPt, yPt: frame.yPt + yPt };
}

function paintMembers(
  members: readonly Member[],
  frame: Rect,
  request: ParagraphLayoutRequest,
): { readonly commands: readonly DrawingCommand[]; readonly textBoxes: readonly TextBoxNode[] } {
  const commands: DrawingCommand[] = [];
  const textBoxes: TextBoxNode[] = [];
  for (const { run, index, anchor } of members) {
    const child = anchor.group?.resolvedChildFrame;
    const rect = child
      ? {
          xPt: frame.xPt + child.offsetXPt,
          yPt: frame.yPt + child.offsetYPt,
          widthPt: child.widthPt,
          heightPt: child.heightPt,
        }
      : frame;
    const source = { ...request.source, path: [...request.source.path, index] };
    const { text } = request.environment.layoutServices;
    const services = { text, imageKey: (path: string) => imageResourceKey(source, path) };
    const turn = child && {
      rotationDeg: child.rotationDeg,
      flipH: child.flipH,
      flipV: child.flipV,
    };
    const place = { rect, ...(turn && { turn }) };
    switch (run.type) {
      case "image": {
        const { resourceKey } = run;
        commands.push({ kind: "resource", resourceKind: "image", resourceKey, ...place });
        break;
      }
      case "chart": {
        const { resourceKey } = run;
        commands.push({ kind: "resource", resourceKind: "chart", resourceKey, rect });
        break;
      }
      case "shape": {
        const id = `${request.id}:anchor-textbox:${anchor.occurrenceId}:${index}`;
        const box = layoutTextBoxStory(run, place, id, source, request);
        const fitted = box ? { ...place, rect: box.flowBounds } : place;
        commands.push(...planShapePaint(run, fitted, services));
        if (box) textBoxes.push(box);
      }
    }
  }
  return { commands, textBoxes };
}

function wrapExclusion(
  paragraphId: string,
  { occurrenceId, wrap }: AnchorAcquisition,
  { xPt, yPt, widthPt, heightPt }: Rect,
  { verticalOwnership }: AnchorOwnership,
): WrapExclusion | undefined {
  if (wrap.kind === "none") return undefined;
  const { topPt, rightPt, bottomPt, leftPt } = wrap.distances;
  const bounds = {
    xPt: xPt - leftPt,
    yPt: yPt - topPt,
    widthPt: widthPt + leftPt + rightPt,
    heightPt: heightPt + topPt + bottomPt,
  };
  const { polygon, side } = wrap;
  const outline = polygon?.points.map(({ x, y }) => ({
    xPt: xPt + (x / polygon.coordinateSpace.width) * widthPt,
    yPt: yPt + (y / polygon.coordinateSpace.height) * heightPt,
  }));
  return {
    id: `${paragraphId}:anchor-exclusion:${occurrenceId}`,
    wrap: wrap.kind,
    ...(side && { wrapSide: side }),
    bounds,
    polygon: outline && outline.length > 2 ? outline : cornersOf(bounds),
    anchorOccurrenceId: occurrenceId,
    verticalOwnership,
  };
}
