// Objects that text flows around, and the room they leave beside them. Points; y grows
// downwards.

import type { AnchorAcquisition } from "@orvane/core/models/word-drawings";
import type { PointPt } from "../rects.ts";

/** A float that has its place on the page. */
export interface FloatRecord {
  readonly mode: "square" | "topAndBottom";
  readonly side: NonNullable<AnchorAcquisition["wrap"]["side"]>;
  /** What text keeps away from. */
  readonly xLeft: number;
  readonly xRight: number;
  readonly yTop: number;
  readonly yBottom: number;
  /** The outline of a tight or through wrap; what the edges above leave around it is its distance from text. */
  readonly authoredWrap?: "tight" | "through";
  readonly wrapPolygon?: readonly PointPt[];
  /** The line is not held off that has this top, in the column that begins here: the float hangs on it. */
  readonly exemptLinePt?: PointPt;
}

/** Floats prepared for many questions; made by `compileFloatExclusions`. */
export interface FloatExclusionSet {
  readonly floats: readonly FloatRecord[];
  /** Nothing is held off below. */
  readonly bottomPt: number;
}

/** What wrapping measures sides by: the page's edges, and where lines begin. */
export interface WrapFrame {
  readonly xLeftPt: number;
  readonly xRightPt: number;
  readonly readingDirection: "ltr" | "rtl";
  /** Lines go down beside a through outline in steps; else to where it first leaves them room. */
  readonly stepsBesideThrough?: boolean;
}

export interface LineWindowRequest {
  readonly topYPt: number;
  readonly probeHeightPt: number;
  /** Narrower windows are passed over. */
  readonly minimumStartWidthPt: number;
  /** The band that the line would fill. */
  readonly paragraphXPt: number;
  readonly maximumWidthPt: number;
  readonly columnXPt: number;
  readonly columnWidthPt: number;
  readonly admitsWindow?: (window: LineWindow) => boolean;
}
export interface LineWindow {
  readonly topYPt: number;
  /** The window begins here, from the band's left edge. */
  readonly xOffsetPt: number;
  readonly maximumWidthPt: number;
}
