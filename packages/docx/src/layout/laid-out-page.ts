// A document as pagination leaves it: what stands on each page, in reading order. The
// painter, the text layer and the searches all read these records. Points; a page's own
// coordinates start at its top left corner.

import type { Affine } from "@orvane/core/canvas/affine";
import type { BlockNode } from "../paragraph/paragraph-node.ts";
import type { PageBackgroundPaint } from "../prepare/page-background.ts";
import type { BorderLine } from "../text/placement/border-lines.ts";
import type { ShownPage } from "../text/runs/text-environment.ts";

/** A place that links can lead to. */
export interface PageBookmark {
  readonly name: string;
  /** Of the line that it stands in, from the page's upper edge. */
  readonly topPt: number;
}

/** A finished page. Whoever lets go of it to save memory can have it again. */
export interface FreshPage {
  readonly page: LaidOutPage;
  readonly bookmarks: readonly PageBookmark[];
  layOutAgain(): LaidOutPage;
}

/**
 * A page that an earlier pass over the document has shown, and that stays. It can be laid out
 * anew where its header or footer shows something else.
 */
export interface StayingPage {
  readonly pageIndex: number;
  readonly layOutAgain?: () => LaidOutPage;
  /** The same page with nothing but its header and footer, for those who know the rest. */
  readonly layOutBands?: () => LaidOutPage;
}

export interface LaidOutPage {
  readonly pageIndex: number;
  readonly widthPt: number;
  readonly heightPt: number;
  readonly sectionOccurrenceId: string;
  /** The number as fields on the page show it. */
  readonly pageNumber: PageNumber;
  /** Everything on the page, in reading order. */
  readonly roots: readonly PageRoot[];
  /** Lines between columns. */
  readonly rules: readonly PageRule[];
  readonly background?: PageBackgroundPaint;
  readonly border?: PageBorder;
}
export type PageNumber = ShownPage;

export interface PageRoot {
  readonly layer: PageLayer;
  readonly node: BlockNode;
  /** Text can run down the page. This leads from the node's own axes to those of the page. */
  readonly pointToPage: Affine;
}
export type PageLayer = "background" | "header" | "body" | "notes" | "footer";

interface PageRule {
  readonly line: BorderLine;
  readonly pointToPage: Affine;
}
export interface PageBorder {
  readonly zOrder: "back" | "front";
  readonly lines: readonly BorderLine[];
  readonly pointToPage: Affine;
}
