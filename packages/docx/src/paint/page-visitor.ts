// One walk over a page serves painting, the text layer, searches and the preparation of
// pictures: what is seen is what is found. The walk knows order, places and clips; its
// visitors do the rest and implement what they need.

import type { Affine } from "@orvane/core/canvas/affine";
import type { DrawingNode, SharedEffects } from "../anchors/drawing-node.ts";
import type { PageLayer } from "../layout/laid-out-page.ts";
import type { LineNumber, ParagraphNode } from "../paragraph/paragraph-node.ts";
import type { BorderLine } from "../text/placement/border-lines.ts";
import type { RetainedLine, RetainedPlacement } from "../text/placement/placement-records.ts";
import type { ReadText } from "../text/placement/text-line.ts";
import type { RectPt } from "../text/rects.ts";

/** Where the walk is. Equal surroundings share one record, so identity tells of a change. */
export interface PaintFrame {
  readonly pointToPage: Affine;
  /** Clips stand from the outside in. */
  readonly clips: readonly PaintClip[];
  /** Text without a colour of its own has this one. Where only its ground counts, there is none. */
  readonly defaultTextColor?: string;
  /** The text is painted by a drawing, and only read here. */
  readonly isPainted?: true;
  /** The colour behind the text, where there is one. */
  readonly ground?: string;
}
export interface PaintClip {
  readonly pointToPage: Affine;
  /** What lies in one of them is seen. */
  readonly rects: readonly RectPt[];
}

/** Calls come in the order of painting. */
export interface PageVisitor {
  fill?(rects: readonly RectPt[], color: string, frame: PaintFrame): void;
  /** The lines of all other paragraphs are passed over: placing them takes long. */
  wants?(paragraph: ParagraphNode): boolean;
  /** What lies behind the text of a paragraph, before any of it: letters and lines reach over. */
  grounds?(lines: readonly RetainedLine[], frame: PaintFrame): void;
  lineNumbers?(numbers: readonly LineNumber[], frame: PaintFrame): void;
  /** Pictures of a line may come apart from it, when they are clipped differently. */
  placements?(placements: readonly RetainedPlacement[], line: LineContext, frame: PaintFrame): void;
  /**
   * Whoever has this gets lines here whose text can be read without placing it, and of which
   * nothing is cut off: the texts of their runs.
   */
  texts?(texts: readonly ReadText[], line: LineContext): void;
  /** Whoever has this does without the lines that would have to be placed first. */
  unplaced?(): void;
  /** All borders of one paragraph, cell or page come together, so that their corners can meet. */
  borders?(borders: readonly BorderLine[], frame: PaintFrame): void;
  /** The ground of the page comes as a drawing, too. */
  drawing?(
    drawing: Pick<DrawingNode, "commands"> & Partial<Pick<DrawingNode, "flowBounds">>,
    frame: PaintFrame,
  ): void;
  /** Whoever has this paints a drawing, and with it the text that shares its effects. */
  together?(drawing: TogetherDrawing, frame: PaintFrame, paint: () => void): void;
}
export interface TogetherDrawing extends Pick<DrawingNode, "commands" | "flowBounds"> {
  readonly shared: SharedEffects;
}
/** A cell of a table, as it is counted. */
export interface CountedCell {
  readonly table: string;
  readonly row: number;
  readonly column: number;
  readonly columns?: number | undefined;
  readonly isHeader: boolean;
  /** The page before has shown the row already. */
  readonly isRepeated: boolean;
}
export interface LineContext {
  readonly paragraph: ParagraphNode;
  readonly line: RetainedLine;
  /** What the paragraph stands in, also within a drawing. */
  readonly layer: PageLayer;
  /** Those around it, from the outside in. */
  readonly cells: readonly CountedCell[];
}
