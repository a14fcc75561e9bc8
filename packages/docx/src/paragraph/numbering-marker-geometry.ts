// A list label's place on the first line. Distances run along the line, from the text
// area's leading indent.

import type { ShapedCluster, ShapedSpan, ShapedText } from "../text/shaping/shaping-records.ts";

export interface NumberingMarkerGeometry {
  /** Where the text of the first line starts. */
  readonly bodyOffsetPt: number;
  /** What is drawn; empty for a picture bullet. */
  readonly markerText: string;
  readonly markerWidthPt: number;
  /** 0, or how far a right-aligned or centred label reaches back. */
  readonly markerShiftPt: number;
  readonly shape?: ShapedLabel;
  /** The graphemes of the shaped label. */
  readonly clusters?: readonly ShapedCluster[];
  readonly lineBox?: MarkerLineBox;
}

export interface ShapedLabel extends ShapedText {
  readonly spans: readonly LabelSpan[];
}

interface LabelSpan extends ShapedSpan {
  /** Small capitals are of two sizes. */
  readonly fontSizePt: number;
  readonly letterSpacingPt: number;
}

export interface MarkerLineBox {
  readonly ascentPt: number;
  readonly descentPt: number;
  readonly intendedSinglePt: number;
}
