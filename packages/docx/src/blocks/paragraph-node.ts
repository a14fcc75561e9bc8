// A paragraph that has its place: what pages are made of and painted from. Points.

import type { DocumentLink } from "@orvane/core/viewer/document-format";
import type { AnchorCollision, AnchorResolution } from "../anchors/anchor-records.ts";
import type { DrawingNode } from "../anchors/drawing-node.ts";
import type { TextBoxNode } from "../anchors/text-box-node.ts";
import type { WrapExclusion } from "../anchors/wrap-exclusion.ts";
import type { TableNode } from "../tables/table-node.ts";
import type { RetainedLine } from "../text/placement/placement-records.ts";
import type { Point, Rect } from "../text/rects.ts";
import type { BorderLine } from "./border-lines.ts";
import type { LayoutDiagnostic } from "./layout-diagnostic.ts";
import type { StorySource } from "./story-source.ts";

export type BlockNode = ParagraphNode | TableNode;

export interface NodeBase {
  /** Unique on its page. */
  readonly id: string;
  readonly source: StorySource;
  /** The column, cell or other area that the node flows in. */
  readonly flowDomainId: string;
  readonly flowBounds: Rect;
  readonly inkBounds: Rect;
  readonly clipBounds?: Rect;
  /** By how much the flow moves on. */
  readonly advancePt: number;
  readonly diagnostics?: readonly LayoutDiagnostic[];
}

export interface ParagraphNode extends NodeBase {
  readonly kind: "paragraph";
  readonly paragraphId?: string;
  readonly styleId?: string;
  /** Of a heading, and of an item in a list; from 0. */
  readonly outlineLevel?: number;
  readonly listLevel?: number;
  /** What pictures and formulas say to those who can't see them, by the index of their run. */
  readonly descriptions?: ReadonlyMap<number, string>;
  /** Where pictures lead, in the same way. */
  readonly pictureLinks?: ReadonlyMap<number, DocumentLink>;
  readonly bookmarkStarts?: readonly string[];
  readonly bookmarkRuns?: readonly number[];
  /** Of frames in notes and other stories. "page": it stays when the flow around it moves. */
  readonly sectionFlowOwnership?: "page" | "host-flow";
  readonly spacing: { readonly beforePt: number; readonly afterPt: number };
  readonly contextualSpacing: boolean;
  /** Its lines are not counted. */
  readonly suppressLineNumbers?: true;
  readonly lines: readonly RetainedLine[];
  /** Of a paragraph without lines. */
  readonly paragraphMark?: ParagraphMark;
  readonly continuation: ContinuationEnds;
  readonly shading?: { readonly color: string };
  readonly borders: readonly BorderLine[];
  /** One box goes about this paragraph and the one before it. */
  readonly joinsBoxAbove?: true;
  readonly drawings: readonly DrawingNode[];
  readonly textBoxes: readonly TextBoxNode[];
  /** Those of others first, then the paragraph's own. */
  readonly exclusions: readonly WrapExclusion[];
  readonly anchorCollisions: readonly AnchorCollision[];
  readonly anchorFrames: readonly AnchorResolution[];
  readonly lineNumbers?: readonly LineNumber[];
}

export interface ContinuationEnds {
  readonly continuesFromPrevious: boolean;
  readonly continuesOnNext: boolean;
}
interface ParagraphMark {
  readonly bounds: Rect;
  readonly hidden: boolean;
  readonly wrapBounds?: Rect;
  readonly gridAfterLeadingPt?: number;
}
export interface LineNumber {
  readonly text: string;
  readonly origin: Point;
  readonly font: string;
  readonly color: string;
  readonly textAlign: "left" | "right";
}
