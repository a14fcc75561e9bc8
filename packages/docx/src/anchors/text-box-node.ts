// The text of a shape. It is laid out as if the shape stood upright and its lines ran
// from left to right; the transform brings it into place.

import type { Affine } from "@orvane/core/canvas/affine";
import type { Block } from "@orvane/core/models/word-document";
import type { LayoutDiagnostic } from "../paragraph/layout-diagnostic.ts";
import type { BlockNode, NodeBase } from "../paragraph/paragraph-node.ts";
import type { StorySource } from "../paragraph/story-source.ts";
import type { TurnedLines } from "../prepare/line-direction.ts";
import type { RectPt } from "../text/rects.ts";
import type { TextPlace } from "./seen-from-text.ts";

export interface TextBoxNode extends NodeBase {
  readonly kind: "textbox";
  readonly story: LaidOutStory;
  readonly transform: Affine;
  readonly defaultTextColor?: string;
  /** The drawing paints the text bent; here it is only read. */
  readonly isBent?: true;
  /** The colour that the shape gives its text to stand on. */
  readonly ground?: string;
  /** Clips are given in the story's coordinates, like its blocks. */
  readonly clipRects?: readonly RectPt[];
}

/** Blocks below each other in a container of their own. */
export interface LaidOutStory {
  readonly source: StorySource;
  readonly blocks: readonly BlockNode[];
  readonly flowBounds: RectPt;
  readonly inkBounds: RectPt;
  readonly clipBounds?: RectPt;
  readonly advancePt: number;
  /** Something in it is placed by the page, so it changes when the story moves. */
  readonly bandDependent?: true;
  readonly diagnostics: readonly LayoutDiagnostic[];
}

export interface TextBoxStoryRequest {
  readonly source: StorySource;
  readonly blocks: readonly Block[];
  readonly containerId: string;
  readonly bounds: RectPt;
  /** Other boxes show the text that they have room for. */
  readonly earlierRooms?: readonly Pick<RectPt, "widthPt" | "heightPt">[];
  readonly linkedText?: string;
  /** Absent where the lines run across the box. */
  readonly lines?: TurnedLines;
  readonly noWrap?: true;
  /** The shape stands upright, whatever the direction of the lines around it. */
  readonly isUpright?: true;
  readonly unplaced?: TextPlace["unplaced"];
}
