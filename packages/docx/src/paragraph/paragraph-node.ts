// A paragraph that has its place: what pages are made of and painted from. Points.

import type { DocumentLink } from "@orvane/core/viewer/document-format";
import type { AnchorCollision, AnchorResolution } from "../anchors/anchor-records.ts";
import type { DrawingNode } from "../anchors/drawing-node.ts";
import type { TextBoxNode } from "../anchors/text-box-node.ts";
import type { WrapExclusion } from "../anchors/wrap-exclusion.ts";
import type { TableNode } from "../tables/table-node.ts";
import type { BorderLine } from "../text/placement/border-lines.ts";
import type { RetainedLine } from "../text/placement/placement-records.ts";
import type { PointPt, RectPt } from "../text/rects.ts";
import type { LayoutDiagnostic } from "./layout-diagnostic.ts";
import type { StorySource } from "./story-source.ts";

export type BlockNode = ParagraphNode | TableNode;

export interface NodeBase {
  /** No other node of the page has the same id. */
  readonly id: string;
  /** The place in the document that the node comes from. */
  readonly source: StorySource;
  /** The column, cell or other area that the node flows in. */
  readonly flowDomainId: string;
  /** The room that the node takes in the flow. `inkBounds` surrounds all that is painted. */
  readonly flowBounds: RectPt;
  readonly inkBounds: RectPt;
  readonly clipBounds?: RectPt;
  /** How much further down the flow goes on. */
  readonly advancePt: number;
  readonly diagnostics?: readonly LayoutDiagnostic[];
}

export interface ParagraphNode extends NodeBase {
  readonly kind: "paragraph";
  readonly paragraphId?: string;
  readonly styleId?: string;
  /** Headings have an outline level, items of lists a list level. Both count from 0. */
  readonly outlineLevel?: number;
  readonly listLevel?: number;
  /** The number or bullet, as it was typed. */
  readonly label?: string;
  /** What pictures and formulas say to those who can't see them, by the index of their run. */
  readonly descriptions?: ReadonlyMap<number, string>;
  /** Where a click on a picture leads, by the index of its run. */
  readonly pictureLinks?: ReadonlyMap<number, DocumentLink>;
  /** What was typed, where capitals are shown in its place. */
  readonly typedText?: string;
  /** In which most of it is written, as the web names languages. */
  readonly language?: string;
  readonly bookmarkStarts?: readonly string[];
  readonly bookmarkRuns?: readonly number[];
  /**
   * Only paragraphs of text frames have an owner. A frame that belongs to the "page" stays when
   * the flow around it moves.
   */
  readonly sectionFlowOwnership?: "page" | "host-flow";
  readonly spacing: { readonly beforePt: number; readonly afterPt: number };
  readonly contextualSpacing: boolean;
  /** The lines have no numbers beside them, and are not counted. */
  readonly suppressLineNumbers?: true;
  readonly lines: readonly RetainedLine[];
  /** A paragraph without lines still has the room of its mark. */
  readonly paragraphMark?: ParagraphMark;
  readonly continuation: ContinuationEnds;
  readonly shading?: { readonly color: string };
  readonly borders: readonly BorderLine[];
  /** One box surrounds this paragraph and the one before it. */
  readonly joinsBoxAbove?: true;
  readonly drawings: readonly DrawingNode[];
  readonly textBoxes: readonly TextBoxNode[];
  /**
   * The areas that text flows around: first those of earlier paragraphs, then the ones that
   * this paragraph adds.
   */
  readonly exclusions: readonly WrapExclusion[];
  readonly anchorCollisions: readonly AnchorCollision[];
  readonly anchorFrames: readonly AnchorResolution[];
  readonly lineNumbers?: readonly LineNumber[];
}

/**
 * A paragraph can be cut by the end of a page or column. Each part says on which side it is
 * cut.
 */
export interface ContinuationEnds {
  readonly continuesFromPrevious: boolean;
  readonly continuesOnNext: boolean;
}
interface ParagraphMark {
  readonly bounds: RectPt;
  readonly hidden: boolean;
  readonly wrapBounds?: RectPt;
  readonly gridAfterLeadingPt?: number;
  readonly multipleLeadingPt?: number;
}
export interface LineNumber {
  readonly text: string;
  readonly origin: PointPt;
  readonly font: string;
  readonly color: string;
  readonly textAlign: "left" | "right";
}
