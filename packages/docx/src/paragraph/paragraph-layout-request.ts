// What a flow hands over to have a paragraph laid out: body, story, cell and text box
// all ask with this record. Absent members have no effect.

import type { AnchorCollision, PageAnchorFrames } from "../anchors/anchor-records.ts";
import type { TextPlace } from "../anchors/seen-from-text.ts";
import type { LaidOutStory, TextBoxStoryRequest } from "../anchors/text-box-node.ts";
import type { WrapExclusion } from "../anchors/wrap-exclusion.ts";
import type { PointPt, RectPt } from "../text/rects.ts";
import type { TextEnvironment } from "../text/runs/text-environment.ts";
import type { ParagraphLineContext } from "./line-context.ts";
import type { ParagraphContinuation, ParagraphPlacement } from "./paragraph-line-layout.ts";
import type { ParagraphNode } from "./paragraph-node.ts";
import type { StorySource } from "./story-source.ts";

export type LayoutEnvironment = TextEnvironment;

export interface ParagraphLayoutRequest extends TextPlace {
  readonly id: string;
  readonly source: StorySource;
  readonly flowDomainId: string;
  /** False in frames and other places outside the flow. */
  readonly ordinaryFlow: boolean;
  readonly context: ParagraphLineContext;
  readonly placement: ParagraphPlacement;
  readonly environment: LayoutEnvironment;
  /** The areas that text flows around, as far as they are known already. */
  readonly exclusions: readonly WrapExclusion[];
  readonly anchorCollisions: readonly AnchorCollision[];
  readonly anchorFrames?: PageAnchorFrames;
  /**
   * Earlier floats leave room for the first line from here on. Some documents count the
   * offsets of their objects from it.
   */
  readonly columnStartXPt?: number;
  /** The table cell around the paragraph. Its height depends on what it holds. */
  readonly cell?: RectPt;
  /**
   * An earlier pass left these objects here. They stay, so that text and objects don't push
   * each other for ever.
   */
  readonly frozenAnchorFrames?: ReadonlyMap<string, PointPt>;
  /**
   * The lines that these objects belong to come on the next column or page, and the objects
   * with them.
   */
  readonly deferredAnchorIds?: ReadonlySet<string>;
  /** Lays out the text of a text box that is anchored in the paragraph. */
  readonly acquireCompleteStory: (request: TextBoxStoryRequest) => LaidOutStory;

  readonly paragraphBorderEdges: ParagraphBorderEdges;
  /**
   * The paragraph began on an earlier page or column, and goes on with the letter
   * `sourceRangeStart`.
   */
  readonly continuesFromPrevious?: true;
  readonly sourceRangeStart?: number;
}

/** Paragraphs with equal borders share a box, with lines between them at most. */
export interface ParagraphBorderEdges {
  readonly top: "top" | "between" | "none";
  readonly bottom: "bottom" | "none";
}

export interface ReflowedParagraph {
  readonly layout: ParagraphNode;
  /** Where the text goes on behind each line. The paragraph can be cut there. */
  readonly lineEnds: readonly ParagraphContinuation[];
}
