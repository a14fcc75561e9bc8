// A drawing on the page. Without an anchor layer it stands in the line; the others are
// painted behind or before the text, by height and then in the order of the source.

import type { Affine } from "@orvane/core/canvas/affine";
import type { NodeBase } from "../blocks/paragraph-node.ts";
import type { Rect } from "../text/float-records.ts";
import type { Point } from "../text/placement-records.ts";
import type { AnchorCollision, AnchorOwnership, AnchorResolution } from "./anchor-records.ts";
import type { DrawingCommand } from "./drawing-command.ts";
import type { TextBoxNode } from "./text-box-node.ts";
import type { WrapExclusion } from "./wrap-exclusion.ts";

export interface DrawingNode extends NodeBase {
  readonly kind: "drawing";
  /** On pages with vertical lines: from the upright drawing to the flow. */
  readonly transform?: Affine;
  readonly commands: readonly DrawingCommand[];
  readonly anchorLayer?: AnchorLayer;
  /** Text boxes of the same paragraph that are painted with it. */
  readonly textBoxIds: readonly string[];
}

export interface AnchorLayer extends AnchorOwnership {
  readonly occurrenceId: string;
  readonly behindDoc: boolean;
  /** Smaller is further behind. */
  readonly relativeHeight: number;
  readonly sourceOrder: number;
  readonly pageDependent?: true;
  readonly cell?: CellAnchorage;
}

/** Of an object that is laid out in the table cell around its paragraph. */
export interface CellAnchorage {
  /** Kept inside the cell, which grows for it. */
  readonly contained?: true;
  /** Placed against the cell's top in place of the page or its margin. */
  readonly cellTopVertical?: true;
  /** To where it would stand on the page; applied when the row is split. */
  readonly splitRowTranslationPt?: Point;
  /** Members of groups are cut off at rows of an exact height. */
  readonly exactRowBlockClip?: true;
}

/** All that one anchored object brings to its paragraph. */
export interface AnchorOccurrenceLayout {
  readonly result: AnchorResolution;
  readonly drawing?: DrawingNode;
  readonly textBoxes: readonly TextBoxNode[];
  readonly exclusion?: WrapExclusion;
  readonly collision?: AnchorCollision;
  readonly cellContainmentBounds?: Rect;
  readonly hostLineIndex: number;
}

/** The line that an object hangs on, held fast while the lines around it change. */
export interface HostLineFrame {
  readonly bounds: Rect;
  readonly firstLine: boolean;
}
