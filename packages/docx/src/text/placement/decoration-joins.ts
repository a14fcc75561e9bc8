// Underlines of neighbouring items are one line where they look alike and touch, so that
// it runs through at one height.

import { withWavePath } from "./decoration-lines.ts";
import type { DecorationLine, RetainedPlacement, RetainedSegment } from "./placement-records.ts";

interface OpenLine {
  readonly owner: number;
  readonly index: number;
}

/** Rewrites the decorations of the placements, which stand from left to right. */
export function joinContinuousDecorations(
  placements: RetainedPlacement[],
  isOverSide: boolean,
): void {
  let open: OpenLine[] = [];
  for (const [index, placement] of placements.entries()) {
    const own = decorationsOf(placement);
    if (!own?.length) {
      open = [];
      continue;
    }
    const kept: DecorationLine[] = [];
    const next: OpenLine[] = [];
    const free = [...open];
    for (const line of own) {
      const at = free.findIndex((candidate) => continuesLine(lineAt(placements, candidate), line));
      const match = free[at];
      if (match) {
        free.splice(at, 1);
        replaceLine(placements, match, joinLines(lineAt(placements, match), line, isOverSide));
        next.push(match);
      } else {
        next.push({ owner: index, index: kept.length });
        kept.push(line);
      }
    }
    if (kept.length < own.length) setDecorations(placements, index, kept);
    open = next;
  }
}

function decorationsOf(placement: RetainedPlacement): readonly DecorationLine[] | undefined {
  return placement.kind === "text" || placement.kind === "tab" ? placement.decorations : undefined;
}

function lineAt(placements: readonly RetainedPlacement[], { owner, index }: OpenLine) {
  return decorationsOf(placements[owner]!)![index]!;
}

function replaceLine(placements: RetainedPlacement[], open: OpenLine, line: DecorationLine): void {
  const lines = decorationsOf(placements[open.owner]!)!;
  setDecorations(placements, open.owner, lines.with(open.index, line));
}

function setDecorations(
  placements: RetainedPlacement[],
  index: number,
  decorations: readonly DecorationLine[],
): void {
  const placement = placements[index]!;
  if (placement.kind !== "text" && placement.kind !== "tab") return;
  placements[index] = { ...placement, decorations };
}

/** Whether the second underline goes on where the first one ends. */
function continuesLine(line: DecorationLine, next: DecorationLine): boolean {
  return (
    line.kind === "underline" &&
    line.authoredStyle === next.authoredStyle &&
    line.style === next.style &&
    line.color === next.color &&
    (line.widthPt === next.widthPt || line.yields !== next.yields) &&
    touches(line, next)
  );
}

function touches(line: DecorationLine, next: DecorationLine): boolean {
  return next.kind === line.kind && Math.abs(line.to.xPt - next.from.xPt) < 1e-6;
}

function joinLines(
  line: DecorationLine,
  next: DecorationLine,
  isOverSide: boolean,
): DecorationLine {
  const pick = isOverSide ? Math.min : Math.max;
  const leading = line.yields ? next : line;
  const isLevel = line.yields === next.yields;
  const yPt = isLevel ? pick(line.from.yPt, next.from.yPt) : leading.from.yPt;
  const from = { xPt: line.from.xPt, yPt };
  return withWavePath({ ...leading, from, to: { xPt: next.to.xPt, yPt } });
}

/**
 * Underlines of text in the cells of a grid end with its last glyph, unless they go on under
 * the next text. Each placement is that of the segment with its index.
 */
export function endUnderlinesAtGlyphs(
  placements: RetainedPlacement[],
  segments: readonly RetainedSegment[],
): void {
  for (const [index, segment] of segments.entries()) {
    if (segment.kind !== "text" || segment.glyphEndPt === undefined) continue;
    const placement = placements[index]!;
    const own = decorationsOf(placement);
    if (!own?.length) continue;
    const xPt = placement.bounds.xPt + segment.glyphEndPt;
    const next = placements[index + 1];
    const after = (next && decorationsOf(next)) ?? [];
    const ended = own.map((line) => {
      const goesOn = line.kind !== "underline" || after.some((other) => touches(line, other));
      if (goesOn || line.to.xPt <= xPt) return line;
      return withWavePath({ ...line, to: { ...line.to, xPt } });
    });
    setDecorations(placements, index, ended);
  }
}

/** In vertical text, some lines stand on the other side. */
export function mirrorUnderlines(
  lines: readonly DecorationLine[],
  axisYPt: number,
): DecorationLine[] {
  const mirror = <Place extends { readonly yPt: number }>(place: Place): Place => ({
    ...place,
    yPt: 2 * axisYPt - place.yPt,
  });
  return lines.map((line) =>
    line.kind === "underline"
      ? { ...line, from: mirror(line.from), to: mirror(line.to), path: line.path?.map(mirror) }
      : line,
  );
}
