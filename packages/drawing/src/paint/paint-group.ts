// Groups are dissolved, but some cast a shadow or the like as a whole: their members are
// painted as one, so that none of them throws a shadow on another.

import type { Context2d } from "@orvane/core/canvas/context-2d";
import { paintWithEffects } from "@orvane/core/drawingml/shape-effects";
import type { ElementGroup } from "@orvane/core/models/slide";
import type { SlideTextRunReport } from "./element-text-run.ts";
import { inkBounds } from "./ink-bounds.ts";
import type { ShownElement } from "./math-fallback.ts";

interface PaintedTogether {
  /** The place of the first member among all that is shown. */
  readonly first: number;
  readonly members: readonly ShownElement[];
}

/** Each element by itself, but for the members of such groups. */
export function paintedTogether(shown: readonly ShownElement[]): readonly PaintedTogether[] {
  const parts: { first: number; members: ShownElement[]; key: string | undefined }[] = [];
  for (const [first, one] of shown.entries()) {
    const { group } = one.element;
    const key = group && JSON.stringify(group);
    const last = parts.at(-1);
    if (last && key !== undefined && key === last.key) last.members.push(one);
    else parts.push({ first, members: [one], key });
  }
  return parts;
}

/** Tells texts and failures to those who are given, or else to whoever painted the slide. */
type MembersPainter = (
  target: Context2d,
  tell?: (run: SlideTextRunReport) => void,
  onLoss?: (error: unknown) => void,
) => void;

export function paintGroup(
  context: Context2d,
  { frame: { x, y, width, height }, effects }: ElementGroup,
  scale: number,
  paintMembers: MembersPainter,
): void {
  const unheard = () => {};
  const frame = { x: x * scale, y: y * scale, w: width * scale, h: height * scale };
  const ink = inkBounds(context, (probe) => paintMembers(probe, unheard, unheard));
  let isTold = false;
  paintWithEffects(context, effects, { frame, scale, ink: ink ?? frame }, (layer) => {
    // Some effects need the members more than once.
    if (isTold) paintMembers(layer, unheard, unheard);
    else paintMembers(layer);
    isTold = true;
  });
}
