// The one bidirectional engine that everything with text shares. It keeps nothing
// between calls, so pages and workers may use it at any time.

import { bidiClassTable } from "../unicode/character-properties.ts";
import { mirroredPairs } from "../unicode/mirrored-characters-data.ts";
import {
  type BidiClassOverrides,
  type BidiDirection,
  type BidiLevels,
  resolveBidiLevels,
  USUAL_LENGTH,
} from "./bidi-levels.ts";
import { classCode, maskOf } from "./isolating-runs.ts";

const sharedCharacters = new Uint32Array(USUAL_LENGTH);

/** A level for each UTF-16 unit; the two units of a pair have the same. */
export function computeLevels(
  text: string,
  direction: BidiDirection,
  overrides?: BidiClassOverrides,
): BidiLevels {
  const { length } = text;
  const characters = length > USUAL_LENGTH ? new Uint32Array(length) : sharedCharacters;
  for (let at = 0; at < length; at++) {
    const unit = text.charCodeAt(at);
    characters[at] = unit;
    if (unit < 0xd800 || unit > 0xdbff) continue;
    const character = text.codePointAt(at)!;
    if (character === unit) continue;
    // No character beyond the first plane is a separator or a bracket, so standing
    // there twice changes nothing for its neighbours.
    characters[at] = character;
    characters[++at] = character;
  }
  return resolveBidiLevels(characters, direction, overrides, length);
}

/** L2: the indices from `start` up to `end` as they stand from left to right. */
export function reorderVisual(levels: ArrayLike<number>, start: number, end: number): number[] {
  const order: number[] = [];
  let highest = 0;
  let lowestOdd = 255;
  for (let index = start; index < end; index++) {
    const level = levels[index]!;
    order.push(index);
    if (level > highest) highest = level;
    if (level & 1 && level < lowestOdd) lowestOdd = level;
  }
  for (let level = highest; level >= lowestOdd; level--) {
    for (let from = 0; from < order.length; from++) {
      // Runs stay together in the lower rounds, so the order's own levels tell them.
      if (levels[order[from]!]! < level) continue;
      let to = from + 1;
      while (to < order.length && levels[order[to]!]! >= level) to += 1;
      reverse(order, from, to);
      from = to;
    }
  }
  return order;
}

function reverse(order: number[], from: number, to: number): void {
  for (let left = from, right = to - 1; left < right; left++, right--) {
    const index = order[left]!;
    order[left] = order[right]!;
    order[right] = index;
  }
}

let mirrors: Map<number, number> | undefined;

/** The mirror image of a character that has one. */
export function getMirror(codePoint: number): number | undefined {
  if (!mirrors) {
    mirrors = new Map();
    for (const pair of mirroredPairs.match(/../gu) ?? []) {
      const [left, right] = Array.from(pair, (character) => character.codePointAt(0)!);
      mirrors.set(left!, right!).set(right!, left!);
    }
  }
  return mirrors.get(codePoint);
}

const givesOddLevels = maskOf(
  classCode.R,
  classCode.AL,
  classCode.RLE,
  classCode.RLO,
  classCode.RLI,
);

/** Whether some character can run from right to left in left-to-right text. */
export function hasRtlText(text: string): boolean {
  const classes = bidiClassTable();
  for (let at = 0; at < text.length; at++) {
    const unit = text.charCodeAt(at);
    // The Hebrew block is the first with such characters.
    if (unit < 0x590) continue;
    if ((1 << classes[text.codePointAt(at)!]!) & givesOddLevels) return true;
  }
  return false;
}
