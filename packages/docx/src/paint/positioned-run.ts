// Text as it stands on a painted page, in CSS pixels: what the selectable layer, the
// highlights and the comments are made from.

import type { StorySource } from "../blocks/story-source.ts";
import type { SegmentStyle } from "../text/segment-records.ts";

export interface PositionedRun extends PositionedBox {
  readonly source: StorySource;
  readonly paragraphId?: string;
  readonly sourceRunIndex?: number;
  /** Empty for a hyphen that only the line's end shows, and for tabs and objects. */
  readonly text: string;
  readonly inlineContent?: "tab" | "object";
  readonly fontSize: number;
  /** A canvas font. */
  readonly font: string;
  readonly lang?: string;
  readonly direction?: "ltr" | "rtl";
  readonly letterSpacingPx?: number;
  readonly trailingSpaceCompressionPx?: number;
  readonly highlightBounds?: PixelRect;
  readonly clusterBoxes?: readonly PositionedCluster[];
  readonly hyperlink?: SegmentStyle["hyperlink"];
  /** Characters side by side in a vertical line. */
  readonly eastAsianVert?: true;
}

/** Its corner on the page, its size along its own axes. */
export interface PositionedBox extends PixelRect {
  /** A CSS transform about the corner; absent when the box is upright. */
  readonly transform?: string;
  /** From the outside in. */
  readonly clips?: readonly PositionedClip[];
}
export interface PositionedClip extends PixelRect {
  readonly transform?: string;
  /** Counted from the clip's corner; only what lies in one of them is seen. */
  readonly rects?: readonly PixelRect[];
}
export interface PixelRect {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

/** Offsets into the run's text; boxes along the run. */
export interface PositionedCluster {
  readonly start: number;
  readonly end: number;
  readonly x: number;
  readonly width: number;
  readonly rtl: boolean;
  /** Of the ink, where it differs. */
  readonly glyphX?: number;
  readonly glyphWidth?: number;
  /** Across the run, where it is not the run's own height. */
  readonly y?: number;
  readonly height?: number;
}
