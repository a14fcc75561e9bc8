// The floats of a page, in the order in which they were placed. A measurement returns
// what it would add; only the flow that accepts the measurement adds it.

import type { PointPt, RectPt } from "../text/rects.ts";
import type { AnchorCollision, AnchorOwnership } from "./anchor-records.ts";
import type { WrapExclusion } from "./wrap-exclusion.ts";

export type FloatRegistry = readonly FloatRegistryEntry[];
export type FloatRegistryEntry = FrameFloat | ShapeFloat | TableFloat;

/** "none" is for what text does not make room for, or cannot yet. */
type ExclusionMode = "square" | "topAndBottom" | "none";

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
export interface TableFloat extends FloatBase, Partial<AnchorOwnership> {
  readonly kind: "table";
  readonly exclusionMode: ExclusionMode;
  readonly overlap: "never" | "overlap";
}

export interface FlowRegistryDelta {
  readonly floats: readonly FloatRegistryEntry[];
  readonly drawingCollisions: readonly AnchorCollision[];
}

/** What stands beside the text of a flow already. Replaced, never changed. */
export interface FloatScene extends FlowRegistryDelta {
  /** Objects that keep the place they had when the flow was last tried, by their occurrence. */
  readonly frozenAnchorFrames: ReadonlyMap<string, PointPt>;
}

export function withFloats<Scene extends FloatScene>(
  scene: Scene,
  { floats, drawingCollisions }: FlowRegistryDelta,
): Scene {
  if (floats.length === 0 && drawingCollisions.length === 0) return scene;
  return {
    ...scene,
    floats: replaced(scene.floats, floats),
    drawingCollisions: replaced(scene.drawingCollisions, drawingCollisions),
  };
}

/** Objects that were known before their line came are the same objects still. */
function replaced<T extends { readonly occurrenceId: string }>(
  known: readonly T[],
  added: readonly T[],
): readonly T[] {
  const ids = new Set(added.map(({ occurrenceId }) => occurrenceId));
  return [...known.filter(({ occurrenceId }) => !ids.has(occurrenceId)), ...added];
}
