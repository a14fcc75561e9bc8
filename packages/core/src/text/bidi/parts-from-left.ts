// Texts of different looks that share a line, as they stand from left to right. Those
// that hold both directions are cut, since their halves may go to different places.

import { shownTexts } from "../shown-texts.ts";
import { computeLevels, hasRtlText } from "./bidi-engine.ts";
import { REMOVED_LEVEL } from "./bidi-levels.ts";
import {
  type BidiItemOptions,
  bidiItemCells,
  hasRtlItems,
  reorderBidiItems,
} from "./item-order.ts";

export interface DirectedPart<Item> {
  readonly part: Item;
  /** Its text with what its letters need to join those next to it. */
  readonly shown: string;
  /** The direction in which the canvas has to write it. */
  readonly isRtl: boolean;
}

/** Whether the first letter that has a direction runs from right to left. */
export function beginsRtl(text: string): boolean {
  return hasRtlText(text) && computeLevels(text, undefined).paragraphLevel === 1;
}

export function partsFromLeft<Item extends { readonly text: string }>(
  items: readonly Item[],
  isRtlParagraph: boolean,
): DirectedPart<Item>[] {
  // The canvas orders a single text by itself.
  const isOrdered = items.length < 2 || (!isRtlParagraph && !hasRtlItems(items));
  const parts = isOrdered ? items : cutByDirection(items, isRtlParagraph);
  const shown = shownTexts(parts.map(({ text }) => text));
  if (isOrdered) {
    return parts.map((part, index) => ({ part, shown: shown[index]!, isRtl: isRtlParagraph }));
  }
  const { order, rtl } = reorderBidiItems(parts, isRtlParagraph);
  return order.map((index) => ({
    part: parts[index]!,
    shown: shown[index]!,
    isRtl: rtl[index]!,
  }));
}

function cutByDirection<Item extends { readonly text: string }>(
  items: readonly Item[],
  isRtlParagraph: boolean,
): Item[] {
  const cuts = directionCuts(items, isRtlParagraph);
  return items.flatMap((item, index) => {
    const own = cuts[index]!;
    return [0, ...own].map((start, at) => ({ ...item, text: item.text.slice(start, own[at]) }));
  });
}

/** Finds the offsets in each item's text at which the direction changes. */
export function directionCuts<Item>(
  items: readonly Item[],
  isRtlParagraph: boolean,
  options: BidiItemOptions<Item> = {},
): number[][] {
  const cuts = items.map((): number[] => []);
  let level: number | undefined;
  for (const cell of bidiItemCells(items, isRtlParagraph, options)) {
    // Joiners and the like go with the text before them.
    if (cell.level === REMOVED_LEVEL) continue;
    if (cell.startUTF16 > 0 && cell.level !== level) cuts[cell.parentIndex]!.push(cell.startUTF16);
    level = cell.level;
  }
  return cuts;
}
