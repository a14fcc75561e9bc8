/**
 * Whether a shape that is turned so far clockwise is as wide as it seems high. Groups, anchors
 * and older files treat such shapes apart, and all have the limits in common.
 */
export function liesOnSide(degrees: number): boolean {
  // Half a turn changes nothing.
  const turn = ((degrees % 180) + 180) % 180;
  return turn >= 45 && turn < 135;
}
