// A border around characters. Neighbours with equal borders stand in one box.

import type { Border } from "@orvane/core/models/word-text";
import { greatest, least } from "../extremes.ts";
import { type BorderLine, borderLineOf, borderWidthByStyle } from "./border-lines.ts";
import type { RetainedPlacement, TabPlacement, TextPlacement } from "./placement-records.ts";

type BorderedPlacement = TextPlacement | TabPlacement;

/**
 * Changes the array in place. Neighbours with the same border are gathered into one stretch, and
 * the box goes on the first of them alone; the others stay as they are.
 */
export function addRunBorders(placements: RetainedPlacement[]): void {
  for (let from = 0, to = 0; from < placements.length; from = to) {
    const first = placements[from]!;
    to = from + 1;
    if (!mayHaveBorder(first) || !first.runBorder) continue;
    const { runBorder } = first;
    const framed = [first];
    // Leaves `to` at the first item outside the stretch, where the outer loop goes on. An object
    // or an anchor host ends a stretch, even between texts with equal borders.
    for (; to < placements.length; to++) {
      const next = placements[to]!;
      if (!mayHaveBorder(next) || !isEqualBorder(runBorder, next.runBorder)) break;
      framed.push(next);
    }
    placements[from] = { ...first, runBorderFragments: borderBox(framed, runBorder) };
  }
}

function mayHaveBorder(item: RetainedPlacement): item is BorderedPlacement {
  return item.kind === "text" || item.kind === "tab";
}

function isEqualBorder(one: Border, other: Border | undefined): boolean {
  return (
    one.style === other?.style &&
    one.width === other.width &&
    one.color === other.color &&
    one.space === other.space
  );
}

/** As high as the largest letters in it; a tab alone takes the height of its line. */
function borderBox(framed: readonly BorderedPlacement[], border: Border): BorderLine[] {
  // Half the line's width is added to the space: a space of 1 and a width of 0.5 move each side
  // out by 1.25.
  const outsetPt = (border.space ?? 0) + borderWidthByStyle(border.style, border.width) / 2;
  const texts = framed.filter((item) => item.kind === "text");
  const boxes = texts.length > 0 ? texts.map((text) => text.highlightBounds) : [framed[0]!.bounds];
  const last = framed.at(-1)!.bounds;
  // Relies on the placements running from left to right.
  const left = framed[0]!.bounds.xPt - outsetPt;
  const right = last.xPt + last.widthPt + outsetPt;
  const top = least(boxes.map(({ yPt }) => yPt)) - outsetPt;
  const bottom = greatest(boxes.map(({ yPt, heightPt }) => yPt + heightPt)) + outsetPt;
  const corners = [
    { xPt: left, yPt: top },
    { xPt: right, yPt: top },
    { xPt: right, yPt: bottom },
    { xPt: left, yPt: bottom },
  ];
  // Clockwise from the top left; the remainder leads the fourth corner back to the first. A side
  // without a line is left out.
  return corners.flatMap(
    (from, index) => borderLineOf(border, from, corners[(index + 1) % 4]!) ?? [],
  );
}
