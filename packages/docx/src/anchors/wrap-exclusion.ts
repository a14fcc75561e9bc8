// An area that text keeps out of, as paragraphs report and receive it. The line breaker
// sees it as a `FloatRecord`.

import type { AnchorAcquisition } from "@orvane/core/models/word-drawings";
import type { Rect } from "../text/float-records.ts";
import type { Point } from "../text/placement-records.ts";
import type { AxisOwnership } from "./anchor-records.ts";

export interface WrapExclusion {
  readonly id: string;
  readonly wrap: Exclude<AnchorAcquisition["wrap"]["kind"], "none">;
  readonly wrapSide?: AnchorAcquisition["wrap"]["side"];
  /** With the distances from text. */
  readonly bounds: Rect;
  readonly polygon: readonly Point[];
  readonly anchorOccurrenceId?: string;
  readonly verticalOwnership?: AxisOwnership;
  /** A line with exactly this top keeps its full width. */
  readonly anchorLineExemptTopPt?: number;
  readonly topEdgeInclusiveFromYPt?: number;
}
