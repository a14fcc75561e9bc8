// What the text layer, searches and comments know of placed text: each grapheme's box,
// and the runs of the document that the text came from.

import { hasRtlText } from "@orvane/core/text/bidi/bidi-engine";
import { greatest, least } from "../extremes.ts";
import type { RectPt } from "../rects.ts";
import type { TextRange } from "../shaping/shaping-records.ts";
import type { SourceRun, TextPlacement } from "./placement-records.ts";
import { advanceFrom } from "./trailing-spaces.ts";
import { bidiLevelsOf, visualOrderFromLevels } from "./visual-positions.ts";

/** Offsets count from the run's start, places from the corner of its bounds. */
export interface ClusterBox {
  readonly start: number;
  readonly end: number;
  readonly xPt: number;
  readonly widthPt: number;
  readonly rtl: boolean;
  /** Across the line, for characters that stand side by side in a vertical one. */
  readonly crossPt?: number;
  readonly crossWidthPt?: number;
}

/** Text of one source run that stands in one piece. */
export interface TextPaintRun extends Omit<TextPlacement, "paintOps" | "clusters" | "sourceRuns"> {
  readonly letterSpacingPt: number;
  readonly clusterBoxes: readonly ClusterBox[];
  /** What the text of a field depends on. */
  readonly dependency?: string;
}

interface ClusterCell extends TextRange {
  readonly xPt: number;
  readonly widthPt: number;
  readonly rtl: boolean;
}

const TOUCHING = 1e-6;

export function splitTextPaintRuns(placement: TextPlacement): TextPaintRun[] {
  const { paintOps, clusters, sourceRuns, ...text } = placement;
  const cells = clusterCells(placement);
  const common = { ...text, letterSpacingPt: paintOps[0]?.letterSpacingPt ?? 0 };
  if (!sourceRuns) {
    return [{ ...common, clusterBoxes: buildClusterBoxes(placement, cells, placement) }];
  }
  let first = 0;
  return sourceRuns.flatMap((source) => {
    const { range } = source;
    while (first < cells.length && cells[first]!.end <= range.start) first += 1;
    const own: number[] = [];
    for (let at = first; at < cells.length && cells[at]!.start < range.end; at++) own.push(at);
    const groups = contiguousGroups(own, cells);
    return groups.map((group): TextPaintRun => {
      const part = groups.length === 1 ? range : clip(range, group, cells);
      return { ...common, ...runPart(placement, source, part, group, cells) };
    });
  });
}

/** The texts of the same runs, as long as all of them run from left to right. */
export function textsOfRuns(
  text: string,
  { start }: TextRange,
  sourceRuns: readonly SourceRun[] | undefined,
): readonly string[] {
  if (!sourceRuns) return [text];
  return sourceRuns.map(({ range }) => text.slice(range.start - start, range.end - start));
}

function clip(range: TextRange, group: readonly number[], cells: readonly ClusterCell[]) {
  const start = Math.max(range.start, cells[group[0]!]!.start);
  return { start, end: Math.min(range.end, cells[group.at(-1)!]!.end) };
}

function runPart(
  placement: TextPlacement,
  { sourceRunIndex, role, dependency }: SourceRun,
  range: TextRange,
  group: readonly number[],
  cells: readonly ClusterCell[],
) {
  const { text, bounds, highlightBounds, origin } = placement;
  const own = group.map((index) => cells[index]!);
  const xPt = own.length > 0 ? least(own.map((cell) => cell.xPt)) : bounds.xPt;
  const right = own.length > 0 ? greatest(own.map((cell) => cell.xPt + cell.widthPt)) : xPt;
  const across = <Box extends RectPt>(box: Box): Box => ({ ...box, xPt, widthPt: right - xPt });
  const at = range.start - placement.range.start;
  return {
    sourceRunIndex,
    role: role ?? ("content" as const),
    dependency,
    range,
    text: text.slice(at, at + range.end - range.start),
    origin: { xPt, yPt: origin.yPt },
    bounds: across(bounds),
    highlightBounds: across(highlightBounds),
    advancePt: right - xPt,
    trailingSpaceCompressionPt: compressionShare(placement, range),
    clusterBoxes: buildClusterBoxes(placement, own, { range, bounds: across(bounds) }),
  };
}

/**
 * The spaces at the text's end gave something up. This is the part of it that falls to the
 * range.
 */
function compressionShare(
  { text, range: whole, trailingSpaceCompressionPt }: TextPlacement,
  { start, end }: TextRange,
): number | undefined {
  if (!trailingSpaceCompressionPt) return undefined;
  const spacesFrom = whole.start + text.replace(/ +$/, "").length;
  const spaces = end - Math.max(start, spacesFrom);
  if (spaces <= 0) return undefined;
  return (trailingSpaceCompressionPt * spaces) / (whole.end - spacesFrom);
}

/** In right-to-left text the graphemes of a run need not stand side by side. */
function contiguousGroups(own: readonly number[], cells: readonly ClusterCell[]): number[][] {
  const groups: number[][] = [[]];
  for (const index of own) {
    const group = groups.at(-1)!;
    const before = group.length > 0 ? cells[group.at(-1)!] : undefined;
    if (before && !touches(before, cells[index]!)) groups.push([index]);
    else group.push(index);
  }
  return groups;
}

function touches(one: ClusterCell, other: ClusterCell): boolean {
  return (
    (one.rtl === other.rtl && !one.rtl) ||
    Math.abs(one.xPt + one.widthPt - other.xPt) < TOUCHING ||
    Math.abs(other.xPt + other.widthPt - one.xPt) < TOUCHING
  );
}

function buildClusterBoxes(
  placement: TextPlacement,
  cells: readonly ClusterCell[],
  { range, bounds }: Pick<TextPlacement, "range" | "bounds">,
): ClusterBox[] {
  if (placement.tateChuYoko) return sideBySideBoxes(placement, range);
  return cells.map(({ start, end, xPt, widthPt, rtl }) => ({
    start: Math.max(start, range.start) - range.start,
    end: Math.min(end, range.end) - range.start,
    xPt: xPt - bounds.xPt,
    widthPt,
    rtl,
  }));
}

/** Each grapheme's share of the placement, in logical order, and in its place on the line. */
function clusterCells(placement: TextPlacement): ClusterCell[] {
  const { clusters, bounds, text, range, direction, ownedTrailingSlackPt = 0 } = placement;
  const widths = clusters.map(({ offsetPt, advancePt }, index) => {
    const next = clusters[index + 1]?.offsetPt;
    if (next === undefined) return Math.max(0, bounds.widthPt - offsetPt);
    return Math.max(advancePt, next - offsetPt, 0);
  });
  const isMixed = direction === "rtl" || hasRtlText(text);
  const levels = isMixed ? bidiLevelsOf(text, direction) : [];
  const pieces = clusters.map((cluster, index) => ({
    xPt: cluster.offsetPt,
    advancePt: widths[index]!,
    level: levels[cluster.range.start] ?? (direction === "rtl" ? 1 : 0),
  }));
  const positions = isMixed ? visualOrderFromLevels(pieces) : pieces.map(({ xPt }) => xPt);
  const last = positions.indexOf(greatest(positions));
  return clusters.map((cluster, index) => ({
    start: range.start + cluster.range.start,
    end: Math.min(range.start + cluster.range.end, range.end),
    xPt: bounds.xPt + positions[index]!,
    widthPt: widths[index]! + (index === last ? ownedTrailingSlackPt : 0),
    rtl: pieces[index]!.level % 2 === 1,
  }));
}

/** Horizontal text inside a vertical line: all of it takes the same place along the line. */
function sideBySideBoxes(
  { clusters, bounds, origin, paintOps, range: whole }: TextPlacement,
  { start: from, end: to }: TextRange,
): ClusterBox[] {
  const firstPt = clusters[0]?.offsetPt ?? 0;
  const endPt = origin.yPt + (paintOps[0]?.offset.yPt ?? 0) + advanceFrom(clusters, 0) / 2;
  return clusters.flatMap(({ range, offsetPt, advancePt }) => {
    const start = whole.start + range.start;
    const end = whole.start + range.end;
    if (start < from || end > to) return [];
    return {
      start: start - from,
      end: end - from,
      xPt: 0,
      widthPt: bounds.widthPt,
      rtl: false,
      crossPt: endPt - bounds.yPt - (offsetPt - firstPt) - advancePt,
      crossWidthPt: advancePt,
    };
  });
}
