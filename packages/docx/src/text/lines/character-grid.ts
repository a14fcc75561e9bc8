// A grid of characters that text snaps to. Each East Asian character fills whole cells of
// its own. Latin words that follow each other share theirs, and stand in their middle;
// so does text of complex scripts, from the first cell on.

import type { LineGrid } from "../runs/text-environment.ts";
import { segmentAdvance, standsInOnePiece } from "../segments/segment-advance.ts";
import type { MeasuredSegment, SnapGridPlace, TextSegment } from "../segments/segment-records.ts";
import { scriptGroup } from "../shaping/shape-request.ts";
import type { ShapedCluster } from "../shaping/shaping-records.ts";
import type { Breaker } from "./breaker-records.ts";
import { isInvisible } from "./line-widths.ts";

const TOLERANCE = 1e-9;

/** Whether characters are spaced by it, in cells or not. */
export function hasCharacterGrid(grid: LineGrid | undefined): boolean {
  return grid?.type === "linesAndChars" || grid?.type === "snapToChars";
}

/** Undefined for grids without cells. */
export function cellPitch(grid: LineGrid | undefined): number | undefined {
  return grid?.type === "snapToChars" ? grid.characterPitchPt : undefined;
}

/** Undefined for text that keeps its own width. */
export function gridCellClass(
  segment: TextSegment,
  grid: LineGrid | undefined,
): SnapGridPlace["class"] | undefined {
  const { metricOnly, fitText, script } = segment;
  const isFree =
    segment.style.snapToGrid === false || metricOnly || fitText || standsInOnePiece(segment);
  return isFree || cellPitch(grid) === undefined ? undefined : scriptGroup(script);
}

/** The least number of cells that hold the width. */
export function gridCellCount(width: number, pitch: number): number {
  return Math.max(1, Math.ceil(width / pitch - TOLERANCE));
}

export function clusterCellCount(
  segment: TextSegment,
  { range, advancePt }: ShapedCluster,
  grid: LineGrid | undefined,
  pitch: number,
): number {
  return gridCellCount(segmentAdvance(segment, range.start, range.end, advancePt, grid), pitch);
}

/** How much wider the head of the text makes the line; it may fill up a cell that is begun. */
export function advanceOnLine(
  breaker: Breaker,
  segment: TextSegment,
  end = segment.text.length,
): number {
  return advanceTogether(breaker, [{ segment, text: segment.text.slice(0, end) }]);
}

/** How much wider the heads of some neighbours make the line. */
export function advanceTogether(
  { state: { snapBlock }, measurer, request: { characterGrid: grid } }: Breaker,
  pieces: readonly { readonly segment: TextSegment; readonly text: string }[],
): number {
  let block: Pick<NonNullable<typeof snapBlock>, "kind" | "naturalWidthPt"> | undefined = snapBlock;
  let allocatedPt = snapBlock?.allocatedWidthPt ?? 0;
  let width = 0;
  for (const { segment, text } of pieces) {
    if (isInvisible(segment)) continue;
    const kind = gridCellClass(segment, grid);
    if (!kind || kind === "eastAsia") {
      width += measurer.advance(segment, 0, text.length);
      block = undefined;
      continue;
    }
    if (block?.kind !== kind) [block, allocatedPt] = [{ kind, naturalWidthPt: 0 }, 0];
    const pitch = cellPitch(grid)!;
    const naturalWidthPt = block.naturalWidthPt + measurer.naturalAdvance(segment, 0, text.length);
    const cellsPt = gridCellCount(naturalWidthPt, pitch) * pitch;
    width += cellsPt - allocatedPt;
    [block, allocatedPt] = [{ kind, naturalWidthPt }, cellsPt];
  }
  return width;
}

/** Puts text into the cells behind those of the line; returns how much wider the line becomes. */
export function placeInCells(breaker: Breaker, item: MeasuredSegment): number {
  const { state, measurer, request } = breaker;
  const { characterGrid: grid } = request;
  if (isInvisible(item)) return item.measuredWidth;
  const cellClass = item.kind === "text" ? gridCellClass(item, grid) : undefined;
  if (item.kind !== "text" || !cellClass) {
    state.snapBlock = undefined;
    return item.measuredWidth;
  }
  const cellPitchPt = cellPitch(grid)!;
  const addedPt = advanceOnLine(breaker, item);
  const naturalWidthPt = measurer.naturalAdvance(item);
  const place = { class: cellClass, cellPitchPt };
  if (cellClass === "eastAsia") {
    item.snapGrid = {
      ...place,
      leadingPadPt: 0,
      trailingPadPt: addedPt - naturalWidthPt,
      clusterCells: measurer
        .clusters(item)
        .map((cluster) => clusterCellCount(item, cluster, grid, cellPitchPt)),
    };
    item.measuredWidth = addedPt;
    state.snapBlock = undefined;
    return addedPt;
  }

  const block = state.snapBlock?.kind === cellClass ? state.snapBlock : undefined;
  const naturalPt = (block?.naturalWidthPt ?? 0) + naturalWidthPt;
  const allocatedPt = (block?.allocatedWidthPt ?? 0) + addedPt;
  const padPt = allocatedPt - naturalPt;
  const leadingPadPt = cellClass === "latin" ? padPt / 2 : 0;
  const trailingPadPt = padPt - leadingPadPt;
  if (block) {
    pad(block.first, "leadingPadPt", leadingPadPt);
    pad(block.last, "trailingPadPt", 0);
  }
  const ownLeadingPt = block ? 0 : leadingPadPt;
  item.snapGrid = { ...place, leadingPadPt: ownLeadingPt, trailingPadPt };
  item.measuredWidth = naturalWidthPt + ownLeadingPt + trailingPadPt;
  state.snapBlock = {
    kind: cellClass,
    naturalWidthPt: naturalPt,
    allocatedWidthPt: allocatedPt,
    first: block?.first ?? item,
    last: item,
  };
  return addedPt;
}

function pad(segment: TextSegment, side: "leadingPadPt" | "trailingPadPt", width: number): void {
  const place = segment.snapGrid!;
  segment.measuredWidth += width - place[side];
  place[side] = width;
}

/** Cells leave no room between East Asian and other text. */
export function closeAutoSpaces(segments: readonly MeasuredSegment[]): void {
  for (const segment of segments) {
    if (segment.kind === "text") segment.autoSpaceBeforePt = undefined;
  }
}
