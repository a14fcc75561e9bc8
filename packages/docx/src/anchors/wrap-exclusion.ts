// An area that text keeps out of, as paragraphs report and receive it. The line breaker
// sees it as a `FloatRecord`.

import type { AnchorAcquisition } from "@orvane/core/models/word-drawings";
import type { AnchorProblem } from "../text/floats/anchor-problem.ts";
import type { Point, RectPt } from "../text/rects.ts";
import type { AxisOwnership } from "./anchor-records.ts";

export interface WrapExclusion {
  readonly id: string;
  readonly wrap: Exclude<AnchorAcquisition["wrap"]["kind"], "none">;
  readonly wrapSide?: AnchorAcquisition["wrap"]["side"];
  /** The bounds include the distances from text. */
  readonly bounds: RectPt;
  readonly polygon: readonly Point[];
  /** Why it isn't the outline that the document asks for. */
  readonly problem?: AnchorProblem;
  readonly anchorOccurrenceId?: string;
  readonly verticalOwnership?: AxisOwnership;
  /** A line with exactly this top keeps its full width. */
  readonly anchorLineExemptTopPt?: number;
  readonly topEdgeInclusiveFromYPt?: number;
}

/** Up to a thousandth of a point. */
export function areSameExclusions(
  one: readonly WrapExclusion[],
  other: readonly WrapExclusion[],
): boolean {
  const rounded = (length: number) => Math.round(length * 1000);
  return (
    one.length === other.length &&
    one.every(({ id, bounds, wrap }, at) => {
      const same = other[at];
      return (
        same?.id === id &&
        same.wrap === wrap &&
        rounded(same.bounds.xPt) === rounded(bounds.xPt) &&
        rounded(same.bounds.yPt) === rounded(bounds.yPt) &&
        rounded(same.bounds.widthPt) === rounded(bounds.widthPt) &&
        rounded(same.bounds.heightPt) === rounded(bounds.heightPt)
      );
    })
  );
}
