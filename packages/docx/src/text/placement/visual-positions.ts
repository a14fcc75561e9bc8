// Where pieces of one text stand once those of odd levels run from right to left. Every
// stretch of a level is mirrored inside its own extent, from the highest level down.

import { computeLevels } from "@orvane/core/text/bidi/bidi-engine";
import { REMOVED_LEVEL } from "@orvane/core/text/bidi/bidi-levels";
import { greatest, least } from "../extremes.ts";
import type { BaseDirection } from "../shaping/shaping-records.ts";

export interface LevelledPiece {
  readonly xPt: number;
  readonly advancePt: number;
  readonly level: number;
}

/** The left edge of each piece; they come in logical order. */
export function visualOrderFromLevels(pieces: readonly LevelledPiece[]): number[] {
  const positions = pieces.map(({ xPt }) => xPt);
  const levels = pieces.map(({ level }) => level);
  const lowestOdd = least(levels.filter((level) => level % 2 === 1));
  const order = pieces.map((_, index) => index);
  for (let level = greatest(levels); level >= lowestOdd; level--) {
    for (let from = 0; from < order.length; from++) {
      let to = from;
      while (to < order.length && levels[order[to]!]! >= level) to++;
      if (to === from) continue;
      const members = order.slice(from, to);
      mirror(members, pieces, positions);
      for (const [at, member] of members.reverse().entries()) order[from + at] = member;
      from = to;
    }
  }
  return positions;
}

function mirror(
  members: readonly number[],
  pieces: readonly LevelledPiece[],
  positions: number[],
): void {
  const endOf = (index: number) => positions[index]! + pieces[index]!.advancePt;
  const low = least(members.map((index) => positions[index]!));
  const high = greatest(members.map(endOf));
  for (const index of members) positions[index] = low + high - endOf(index);
}

/** One for each UTF-16 unit; characters that only steer directions go with their neighbours. */
export function bidiLevelsOf(text: string, direction: BaseDirection): readonly number[] {
  const { levels, paragraphLevel } = computeLevels(text, direction);
  const first = levels.find((level) => level !== REMOVED_LEVEL) ?? paragraphLevel;
  let before = first;
  return Array.from(levels, (level) => {
    if (level !== REMOVED_LEVEL) before = level;
    return before;
  });
}
