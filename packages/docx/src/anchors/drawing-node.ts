// A drawing on the page. Without an anchor layer it stands in the line; the others are
// painted behind or before the text, by height and then in the order of the source.

import type { Affine } from "@orvane/core/canvas/affine";
import type { ShapeEffects } from "@orvane/core/drawingml/effect-records";
import type { ShapeTransform } from "@orvane/core/drawingml/shape-geometry";
import type { LayoutDiagnostic } from "../paragraph/layout-diagnostic.ts";
import type { NodeBase } from "../paragraph/paragraph-node.ts";
import type { RectPt } from "../text/rects.ts";
import type { AnchorCollision, AnchorOwnership, AnchorResolution } from "./anchor-records.ts";
import type { DrawingCommand } from "./drawing-command.ts";
import type { TextBoxNode } from "./text-box-node.ts";
import type { WrapExclusion } from "./wrap-exclusion.ts";

export interface DrawingNode extends NodeBase {
  readonly kind: "drawing";
  readonly commands: readonly DrawingCommand[];
  readonly anchorLayer?: AnchorLayer;
  /** Where its commands paint, and the way from there into lying text. */
  readonly upright?: { readonly transform: Affine; readonly bounds: RectPt };
  /** Text boxes of the same paragraph that are painted with it. */
  readonly textBoxIds: readonly string[];
  readonly shared?: SharedEffects;
}

/** Shadows and the like that a drawing casts as a whole, its text included. */
export interface SharedEffects {
  readonly effects: ShapeEffects;
  /** They turn with a single shape. */
  readonly turn?: ShapeTransform;
}

export interface AnchorLayer extends AnchorOwnership {
  readonly occurrenceId: string;
  readonly behindDoc: boolean;
  /** Smaller is further behind. */
  readonly relativeHeight: number;
  readonly sourceOrder: number;
  /**
   * Something in a table cell can stand as on a page. It has this share of the free height
   * above it.
   */
  readonly cellPlace?: { readonly share: number; readonly heightPt: number };
}

/** All that one anchored object brings to its paragraph. */
export interface AnchorOccurrenceLayout {
  readonly result: AnchorResolution;
  readonly drawing?: DrawingNode;
  readonly textBoxes: readonly TextBoxNode[];
  readonly exclusion?: WrapExclusion;
  readonly collision?: AnchorCollision;
  readonly diagnostics?: readonly LayoutDiagnostic[];
  readonly hostLineIndex: number;
}
