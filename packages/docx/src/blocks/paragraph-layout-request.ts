// What a flow hands over to have a paragraph laid out: body, story, cell and text box
// all ask with this record. Absent members have no effect.

import type { AnchorCollision, PageAnchorFrames } from "../anchors/anchor-records.ts";
import type { TextPlace } from "../anchors/seen-from-text.ts";
import type { LaidOutStory, TextBoxStoryRequest } from "../anchors/text-box-node.ts";
import type { WrapExclusion } from "../anchors/wrap-exclusion.ts";
import type { Point, Rect } from "../text/rects.ts";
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
  /** What stands here already. */
  readonly exclusions: readonly WrapExclusion[];
  readonly anchorCollisions: readonly AnchorCollision[];
  readonly anchorFrames?: PageAnchorFrames;
  /** Where earlier floats leave room for the first line: some documents count offsets from it. */
  readonly columnStartXPt?: number;
  /** The table cell around the paragraph; how high it is depends on what it holds. */
  readonly cell?: Rect;
  /** By occurrence: where an earlier pass left the object. */
  readonly frozenAnchorFrames?: ReadonlyMap<string, Point>;
  /** Objects whose lines belong to the next column or page. */
  readonly deferredAnchorIds?: ReadonlySet<string>;
  readonly acquireCompleteStory: (request: TextBoxStoryRequest) => LaidOutStory;

  readonly paragraphBorderEdges: ParagraphBorderEdges;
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
  /** Where the text goes on behind each of its lines. */
  readonly lineEnds: readonly ParagraphContinuation[];
}
