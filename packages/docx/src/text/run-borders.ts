// A border around characters. Neighbours with equal borders stand in one box.

import type { Border } from "@orvane/core/models/word-text";
import type { DecorationLine, RetainedPlacement, TextPlacement } from "./placement-records.ts";

/**
 * Changes the array in place. Only the first placement of a box receives the lines, and the walk
 * goes on behind the last one, so a box is never drawn twice.
 */
export function addRunBorders(placements: RetainedPlacement[]): void {
  for (let from = 0, to = 0; from < placements.length; from = to) {
    const first = placements[from]!;
    to = from + 1;
    if (first.kind !== "text" || !first.runBorder) continue;
    let last = first;
    for (; to < placements.length; to++) {
      const next = placements[to]!;
      // Anything that isn't text ends the box, even if the same border goes on behind it.
      if (next.kind !== "text" || !isEqualBorder(first.runBorder, next.runBorder)) break;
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

function borderBox(first: TextPlacement, last: TextPlacement, border: Border): DecorationLine[] {
  const { style, width, space = 0, color = "000000" } = border;
  if (style === "none" || style === "nil") return [];
  // Half the line width is added because the line is centred on its path: space 1 and width 0.5
  // put it 1.25 outside. Top and bottom come from the first placement alone.
  const outsetPt = space + width / 2;
  const { xPt: left, yPt, heightPt } = first.highlightBounds;
  const xPt = left - outsetPt;
  const right = last.bounds.xPt + last.bounds.widthPt + outsetPt;
  const top = yPt - outsetPt;
  const bottom = yPt + heightPt + outsetPt;
  const corners = [
    { xPt, yPt: top },
    { xPt: right, yPt: top },
    { xPt: right, yPt: bottom },
    { xPt, yPt: bottom },
  ];
  // Joins each corner to the next, and the fourth back to the first. "dot" is tested before
  // "dash", so "dotDash" becomes dotted.
  return corners.map((from, index) => ({
    kind: "border",
    from,
    to: corners[(index + 1) % 4]!,
    color: `#${color}`,
    widthPt: width,
    style: style.startsWith("dot") ? "dotted" : style.includes("dash") ? "dashed" : "solid",
    authoredStyle: style,
  }));
}
