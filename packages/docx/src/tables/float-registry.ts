// The floats of a page, in the order in which they were placed. A measurement returns
// what it would add; only the flow that accepts the measurement adds it.

import type { AnchorCollision, AnchorOwnership } from "../anchors/anchor-records.ts";
import type { WrapExclusion } from "../anchors/wrap-exclusion.ts";
import type { RectPt } from "../text/rects.ts";

export type FloatRegistry = readonly FloatRegistryEntry[];
export type FloatRegistryEntry = FrameFloat | ShapeFloat | TableFloat;

type ExclusionMode = "square" | "topAndBottom";

interface FloatBase {
  readonly occurrenceId: string;
  readonly bounds: RectPt;
  readonly exclusionBounds: RectPt;
}
export interface FrameFloat extends FloatBase {
  readonly kind: "frame";
  readonly exclusionMode: ExclusionMode;
}
export interface ShapeFloat extends FloatBase, Partial<AnchorOwnership> {
  readonly kind: "shape";
  readonly exclusion: WrapExclusion;
}
export interface TableFloat extends FloatBase {
  readonly kind: "table";
  readonly exclusionMode: ExclusionMode;
  readonly overlap: "never" | "overlap";
}

export interface FlowRegistryDelta {
  readonly floats: readonly FloatRegistryEntry[];
  readonly drawingCollisions: readonly AnchorCollision[];
}
