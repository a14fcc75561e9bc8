// A part of a laid out paragraph, as a column or a page shows it: some of its lines, and
// the box that shading and borders form around them.

import type { DrawingNode } from "../anchors/drawing-node.ts";
import type { BorderLine } from "../text/placement/border-lines.ts";
import type { RetainedLine } from "../text/placement/placement-records.ts";
import { lineTopPt, objectsOn } from "../text/placement/text-line.ts";
import type { ContinuationEnds, ParagraphNode } from "./paragraph-node.ts";

export function sliceParagraph(
  node: ParagraphNode,
  lineStart: number,
  lineEnd: number,
): ParagraphNode {
  const lines = node.lines.slice(lineStart, lineEnd);
  const first = lines[0];
  const last = lines.at(-1);
  if (!first || !last) return node;
  const continuation: ContinuationEnds = {
    continuesFromPrevious: lineStart > 0 || node.continuation.continuesFromPrevious,
    continuesOnNext: lineEnd < node.lines.length || node.continuation.continuesOnNext,
  };
  const topPt = lineStart > 0 ? lineTopPt(first) : node.flowBounds.yPt;
  const isEnd = lineEnd >= node.lines.length;
  const bottomPt = isEnd
    ? node.flowBounds.yPt + node.flowBounds.heightPt
    : lineTopPt(last) + last.advancePt;
  const flowBounds = { ...node.flowBounds, yPt: topPt, heightPt: bottomPt - topPt };
  return {
    ...node,
    lines,
    continuation,
    flowBounds,
    ...boxAround(node, first, last, continuation),
    advancePt: bottomPt - topPt,
    spacing: {
      beforePt: lineStart > 0 ? 0 : node.spacing.beforePt,
      afterPt: isEnd ? node.spacing.afterPt : 0,
    },
    ...objectsOnLines(node, lines),
  };
}

/** What stands in some of its lines, or hangs on them. */
export function objectsOnLines(
  node: ParagraphNode,
  lines: readonly RetainedLine[],
): Pick<ParagraphNode, "drawings" | "textBoxes"> {
  const ids = new Set(lines.flatMap(anchorIds));
  const inText = new Set(lines.flatMap(drawingIds));
  return drawingsOf(node, ({ id, anchorLayer }) =>
    anchorLayer ? ids.has(anchorLayer.occurrenceId) : inText.has(id),
  );
}

/** The first line on which one of the objects hangs, if one does. */
export function lineWith(
  { lines }: ParagraphNode,
  isWanted: (id: string) => boolean,
): number | undefined {
  const index = lines.findIndex((line) => anchorIds(line).some(isWanted));
  return index < 0 ? undefined : index;
}

/** Some of the objects that hang on it, without any text. */
export function objectsOf(node: ParagraphNode, ids: ReadonlySet<string>): ParagraphNode {
  const { shading: _shading, flowBounds, ...others } = node;
  const nowhere = { ...flowBounds, heightPt: 0 };
  return {
    ...others,
    flowBounds: nowhere,
    inkBounds: nowhere,
    advancePt: 0,
    lines: [],
    borders: [],
    continuation: { ...node.continuation, continuesOnNext: true },
    ...drawingsOf(node, ({ anchorLayer }) => ids.has(anchorLayer?.occurrenceId ?? "")),
  };
}

/** The drawings go along with the text boxes that are painted with them. */
function drawingsOf(
  { drawings: all, textBoxes }: ParagraphNode,
  isKept: (drawing: DrawingNode) => boolean,
): Pick<ParagraphNode, "drawings" | "textBoxes"> {
  const drawings = all.filter(isKept);
  const boxIds = new Set(drawings.flatMap(({ textBoxIds }) => textBoxIds));
  return { drawings, textBoxes: textBoxes.filter(({ id }) => boxIds.has(id)) };
}

/** The box around some of the lines, and the borders that are drawn around them. */
function boxAround(
  { borders, inkBounds }: ParagraphNode,
  first: RetainedLine,
  last: RetainedLine,
  { continuesFromPrevious, continuesOnNext }: ContinuationEnds,
): Pick<ParagraphNode, "inkBounds" | "borders"> {
  const inkEndPt = inkBounds.yPt + inkBounds.heightPt;
  const topPt = continuesFromPrevious ? Math.max(inkBounds.yPt, lineTopPt(first)) : inkBounds.yPt;
  const endPt = continuesOnNext ? Math.min(inkEndPt, lineTopPt(last) + last.advancePt) : inkEndPt;
  const kept = borders.flatMap((line): BorderLine[] => {
    const { edge, from, to } = line;
    if (continuesFromPrevious && (edge === "top" || edge === "between")) return [];
    if (continuesOnNext && edge === "bottom") return [];
    const isSide = edge === "left" || edge === "right";
    const startYPt = isSide && continuesFromPrevious ? topPt : from.yPt;
    const endYPt = isSide && continuesOnNext ? endPt : to.yPt;
    return [{ ...line, from: { ...from, yPt: startYPt }, to: { ...to, yPt: endYPt } }];
  });
  const heightPt = Math.max(0, endPt - topPt);
  return { inkBounds: { ...inkBounds, yPt: topPt, heightPt }, borders: kept };
}

/** The objects that hang on the line. */
export function anchorIds(line: RetainedLine): string[] {
  return objectsOn(line).flatMap((item) =>
    item.kind === "anchor-host" && item.anchorOccurrenceId ? [item.anchorOccurrenceId] : [],
  );
}

function drawingIds(line: RetainedLine): string[] {
  return objectsOn(line).flatMap((item) => (item.kind === "drawing" ? [item.drawingId] : []));
}
