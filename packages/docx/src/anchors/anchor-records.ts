// Where an anchored object may be measured from, and where it came to stand. Points;
// rectangles lie in the coordinates of the flow that holds the anchor.

import type { Affine } from "@orvane/core/canvas/affine";
import type { AnchorAcquisition } from "@orvane/core/models/word-drawings";
import type { LayoutDiagnostic } from "../paragraph/layout-diagnostic.ts";
import type { PointPt, RectPt } from "../text/rects.ts";

/** The part that the page or the container knows. */
export interface PageAnchorFrames {
  readonly page: RectPt;
  readonly margin: RectPt;
  readonly column: RectPt;
  /** The first page is odd. */
  readonly pageParity: "odd" | "even";
  /** Leads from lying text to its page. Objects are placed on the page and stand upright. */
  readonly standUp?: Affine;
  /** The page is a cell or box that turns its text. Its objects know no other, and move with it. */
  readonly isTurnedRoom?: true;
  readonly pageBandDistances?: { readonly headerPt: number; readonly footerPt: number };
}

export interface AnchorFrames extends PageAnchorFrames {
  readonly paragraph: RectPt;
  readonly line: RectPt;
  /** The place in the text that the object hangs on. */
  readonly character: RectPt;
}
export type AnchorReferenceFrame =
  "page" | "margin" | "column" | "paragraph" | "line" | "character";

/** Whether an axis follows the paragraph when it moves, or stays on the page. */
export type AxisOwnership = "host" | "page";
export interface AnchorOwnership {
  readonly horizontalOwnership: AxisOwnership;
  readonly verticalOwnership: AxisOwnership;
}

export type AnchorResolution =
  | {
      readonly status: "unresolved";
      readonly occurrenceId: string;
      readonly diagnostics: readonly LayoutDiagnostic[];
    }
  | ResolvedAnchor;

interface ResolvedAnchor {
  readonly status: "resolved";
  readonly occurrenceId: string;
  readonly horizontal: ResolvedAnchorAxis;
  readonly vertical: ResolvedAnchorAxis;
  readonly objectFrame: RectPt;
  readonly wrap: AnchorAcquisition["wrap"]["kind"];
  readonly wrapSide?: AnchorAcquisition["wrap"]["side"];
  /** The bounds include the distances from text. An object without a wrap has none. */
  readonly wrapBounds?: RectPt;
  readonly wrapPolygon?: readonly PointPt[];
  readonly inkBounds: RectPt;
}
export interface ResolvedAnchorAxis {
  readonly relativeFrom: string;
  readonly referenceFrame: AnchorReferenceFrame;
  readonly originPt: number;
  /** The place or the size depends on the page being odd or even. */
  readonly pageDependent?: true;
}

/** An object that others may have to avoid. */
export interface AnchorCollision extends AnchorOwnership {
  readonly occurrenceId: string;
  readonly bounds: RectPt;
  readonly relativeHeight?: number;
}
