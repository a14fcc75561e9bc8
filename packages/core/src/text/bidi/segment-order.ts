// Here the levels of a text become the order of its pieces. Every piece is ordered as a whole,
// by the level of one of its characters: its anchor.

import { reorderVisual } from "./bidi-engine.ts";
import { REMOVED_LEVEL } from "./bidi-levels.ts";

export interface SegmentOrder {
  /** Segment indices from left to right. */
  readonly order: number[];
  readonly segLevels: Uint8Array;
}

export function orderSegmentsByLevels(
  levels: Uint8Array,
  paragraphLevel: number,
  anchors: readonly number[],
): SegmentOrder {
  const segLevels = new Uint8Array(anchors.length);
  for (let index = 0; index < anchors.length; index++) {
    const level = levels[anchors[index]!];
    segLevels[index] =
      level === undefined || level === REMOVED_LEVEL
        ? levelBeside(levels, paragraphLevel, anchors[index]!)
        : level;
  }
  return { order: reorderVisual(segLevels, 0, segLevels.length), segLevels };
}

/** A removed character goes with the one before it, else with the next. */
function levelBeside(levels: Uint8Array, paragraphLevel: number, anchor: number): number {
  let at = anchor;
  while (at >= 0 && levels[at] === REMOVED_LEVEL) at -= 1;
  if (at < 0) {
    at = anchor;
    while (levels[at] === REMOVED_LEVEL) at += 1;
  }
  return levels[at] ?? paragraphLevel;
}

export interface ItemOrder {
  /** Indices from left to right. */
  readonly order: number[];
  /** Whether each item runs from right to left. */
  readonly rtl: boolean[];
}

export interface ItemOrderRules {
  /** One character with an odd level makes an item right-to-left, and orders it. */
  readonly directionFromAnyOdd?: boolean | undefined;
}

/**
 * The order of the slices of `text` from `starts` to `ends`. Where they must be uniform,
 * one that holds both directions leaves the whole without answer.
 */
export function itemOrderFromLevels(
  text: string,
  levels: Uint8Array,
  paragraphLevel: number,
  starts: readonly number[],
  ends: readonly number[],
  { directionFromAnyOdd }: ItemOrderRules,
  mustBeUniform: boolean,
): ItemOrder | undefined {
  const toOrder = (anchors: readonly number[], isRtl?: boolean[]): ItemOrder => {
    const { order, segLevels } = orderSegmentsByLevels(levels, paragraphLevel, anchors);
    return { order, rtl: isRtl ?? anchors.map((_, index) => (segLevels[index]! & 1) === 1) };
  };
  if (!directionFromAnyOdd) return toOrder(starts);

  const anchors: number[] = [];
  const rtl: boolean[] = [];
  for (let index = 0; index < starts.length; index++) {
    const start = starts[index]!;
    let end = ends[index]!;
    while (end > start && text.charCodeAt(end - 1) === 0x20) end -= 1;
    let odd = -1;
    let even = -1;
    for (let at = start; at < end && (odd < 0 || (mustBeUniform && even < 0)); at++) {
      const level = levels[at]!;
      if (level === REMOVED_LEVEL) continue;
      if (level & 1) odd = odd < 0 ? at : odd;
      else even = even < 0 ? at : even;
    }
    if (mustBeUniform && odd >= 0 && even >= 0) return undefined;
    rtl.push(odd >= 0);
    anchors.push(odd >= 0 ? odd : even >= 0 ? even : start);
  }
  return toOrder(anchors, rtl);
}
