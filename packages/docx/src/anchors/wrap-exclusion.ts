// An area that text keeps out of, as paragraphs report and receive it. The line breaker
// sees it as a `FloatRecord`.

import type { AnchorAcquisition } from "@orvane/core/models/word-drawings";
import type { AnchorProblem } from "../text/floats/anchor-problem.ts";
import type { PointPt, RectPt } from "../text/rects.ts";
import type { AxisOwnership } from "./anchor-records.ts";

export interface WrapExclusion {
  readonly id: string;
  readonly wrap: Exclude<AnchorAcquisition["wrap"]["kind"], "none">;
  readonly wrapSide?: AnchorAcquisition["wrap"]["side"];
  /** The bounds include the distances from text. */
  readonly bounds: RectPt;
  readonly polygon: readonly PointPt[];
  /** Why it isn't the outline that the document asks for. */
  readonly problem?: AnchorProblem;
  readonly anchorOccurrenceId?: string;
  readonly verticalOwnership?: AxisOwnership;
  /** One line keeps its full width: that with this top, in the column that begins here. */
  readonly exemptLinePt?: PointPt;
}

export function areSameExclusions(
  one: readonly WrapExclusion[],
  other: readonly WrapExclusion[],
): boolean {
  return one.length === other.length && one.every((exclusion, at) => isSame(exclusion, other[at]));
}

/** Those that have come, gone or moved. */
export function changesBetween(
  before: readonly WrapExclusion[],
  now: readonly WrapExclusion[],
): readonly WrapExclusion[] {
  if (areSameExclusions(before, now)) return [];
  const byId = (list: readonly WrapExclusion[]) => new Map(list.map((one) => [one.id, one]));
  const [old, fresh] = [byId(before), byId(now)];
  return [
    ...before.filter((one) => !isSame(one, fresh.get(one.id))),
    ...now.filter((one) => !isSame(one, old.get(one.id))),
  ];
}

/** Up to a thousandth of a point. */
function isSame(one: WrapExclusion, other: WrapExclusion | undefined): boolean {
  const { id, bounds, wrap, exemptLinePt } = one;
  const rounded = (length: number) => Math.round(length * 1000);
  return (
    other?.id === id &&
    other.wrap === wrap &&
    other.exemptLinePt?.yPt === exemptLinePt?.yPt &&
    rounded(other.bounds.xPt) === rounded(bounds.xPt) &&
    rounded(other.bounds.yPt) === rounded(bounds.yPt) &&
    rounded(other.bounds.widthPt) === rounded(bounds.widthPt) &&
    rounded(other.bounds.heightPt) === rounded(bounds.heightPt)
  );
}
