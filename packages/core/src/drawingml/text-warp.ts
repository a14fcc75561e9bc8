// Shapes into which text is bent. Most are bands: text fills the room between an upper and a
// lower edge. Others are paths, along which text runs in its own size. All of them lie in a
// box of 1 by 1.

import type { Point } from "../canvas/affine.ts";

/** Gives the point at a share of the way, from 0, where text begins, to 1, where it ends. */
export type WarpEdge = (along: number) => Point;

export interface WarpBand {
  readonly top: WarpEdge;
  readonly bottom: WarpEdge;
}

export type TextWarp =
  /** A single band holds all lines; of several, each holds one, and the last one the rest. */
  | { readonly kind: "bands"; readonly bands: readonly WarpBand[] }
  | { readonly kind: "paths"; readonly paths: readonly WarpPath[] };

export interface WarpPath {
  readonly edge: WarpEdge;
  /** The text stands on the path. Otherwise it hangs from it. */
  readonly standsOnPath: boolean;
}
