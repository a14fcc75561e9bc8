// A border around characters. Neighbours with equal borders stand in one box.

import type { Border } from "@orvane/core/models/word-text";
import { type BorderLine, borderLineOf, borderWidthByStyle } from "./border-lines.ts";
import type { RetainedPlacement, TabPlacement, TextPlacement } from "./placement-records.ts";

export function addRunBorders(placements: RetainedPlacement[]): void {
  for (let from = 0, to = 0; from < placements.length; from = to) {
    const first = placements[from]!;
    to = from + 1;
    if (first.kind !== "text" || !first.runBorder) continue;
    let last: TextPlacement | TabPlacement = first;
    for (; to < placements.length; to++) {
      const next = placements[to]!;
      if (next.kind !== "text" && next.kind !== "tab") break;
      if (!isEqualBorder(first.runBorder, next.runBorder)) break;
      last = next;
    }
    const runBorderFragments = borderBox(first, last, first.runBorder);
    placements[from] = { ...first, runBorderFragments };
  }
}

function isEqualBorder(one: Border, other: Border | undefined): boolean {
  return (
    one.style === other?.style &&
    one.width === other.width &&
    one.color === other.color &&
    one.space === other.space
  );
}

function borderBox(
  first: TextPlacement,
  last: Pick<TextPlacement, "bounds">,
  border: Border,
): BorderLine[] {
  const outsetPt = (border.space ?? 0) + borderWidthByStyle(border.style, border.width) / 2;
  const { xPt, yPt, heightPt } = first.highlightBounds;
  const left = xPt - outsetPt;
  const right = last.bounds.xPt + last.bounds.widthPt + outsetPt;
  const top = yPt - outsetPt;
  const bottom = yPt + heightPt + outsetPt;
  const corners = [
    { xPt: left, yPt: top },
    { xPt: right, yPt: top },
    { xPt: right, yPt: bottom },
    { xPt: left, yPt: bottom },
  ];
  return corners.flatMap(
    (from, index) => borderLineOf(border, from, corners[(index + 1) % 4]!) ?? [],
  );
}
