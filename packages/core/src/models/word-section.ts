// Sections of a document. A break carries the section that ends there; the last
// section stands on the document itself. Lengths are points.

import type { StorySet } from "./word-document.ts";
import type { ParagraphBorders } from "./word-text.ts";

export interface PageGeometry {
  readonly pageWidth: number;
  readonly pageHeight: number;
  readonly marginTop: number;
  readonly marginRight: number;
  readonly marginBottom: number;
  readonly marginLeft: number;
  /**
   * How far the header begins below the top of the page. `footerDistance` counts from its
   * bottom.
   */
  readonly headerDistance: number;
  readonly footerDistance: number;
}

/** The last section of a document. It also has what the others keep in `__sectionPlacement`. */
export interface FinalSection extends PageGeometry {
  readonly sectionStart?: SectionStart;
  readonly columns?: Columns;
  readonly textDirection?: TextDirection;
  readonly pageNumType?: PageNumbering;
  /** The first page has a header and a footer of its own. */
  readonly titlePage?: boolean;
  /** Even pages have headers and footers of their own. */
  readonly evenAndOddHeaders?: boolean;
  /**
   * Where a page's text stands that doesn't fill it. "both" spreads the paragraphs over the
   * whole height.
   */
  readonly vAlign?: "top" | "center" | "both" | "bottom";
  readonly lineNumbering?: LineNumbering;
  /** The grid on which lines or letters stand, as East Asian documents have it. */
  readonly docGridType?: "default" | "lines" | "linesAndChars" | "snapToChars";
  /** The distance from one line of the grid to the next. */
  readonly docGridLinePitch?: number;
  readonly docGridCharSpace?: number;
  readonly pageBorders?: PageBorders;
  readonly __sectionPlacement?: SectionPlacement;
}

export interface PageNumbering {
  readonly start?: number;
  readonly fmt?: string;
  readonly chapter?: ChapterNumbering;
}

/** Pages that count within chapters show the number of theirs first: "3-12". */
export interface ChapterNumbering {
  /** The paragraph style of the headings that begin chapters. */
  readonly styleId: string;
  readonly separator: string;
}

/**
 * Where a section begins: right below the one before, or on the next page or column of this
 * kind.
 */
export type SectionStart = "continuous" | "nextPage" | "nextColumn" | "evenPage" | "oddPage";

/**
 * Where a line leads, and then where the next line stands: "tbRl" is written from top to
 * bottom, line after line from right to left. In cells, "tbRlV" leaves East Asian signs
 * upright.
 */
export type TextDirection = "lrTb" | "tbRl" | "btLr" | "lrTbV" | "tbRlV" | "tbLrV";

/** Ends a section. Its members say how the section before it is laid out. */
export interface SectionBreak
  extends Pick<FinalSection, "columns" | "textDirection" | "pageNumType" | "titlePage"> {
  readonly type: "sectionBreak";
  readonly kind?: SectionStart;
  readonly headers?: StorySet;
  readonly footers?: StorySet;
  readonly __sectionPlacement?: SectionPlacement;
}

export interface Columns {
  readonly count?: number;
  /** The space between columns of equal width. Others name theirs in `cols`. */
  readonly spacePt?: number;
  readonly equalWidth?: boolean;
  readonly cols?: { readonly widthPt: number; readonly spacePt?: number }[];
  /** A line stands between the columns. */
  readonly sep?: boolean;
}

export interface LineNumbering {
  /** Only numbers that this one divides are shown. */
  readonly countBy: number;
  readonly start?: number;
  readonly restart?: "newPage" | "newSection" | "continuous";
  /** The space between the numbers and the text. */
  readonly distancePt?: number;
}

export interface PageBorders extends Pick<ParagraphBorders, "top" | "bottom" | "left" | "right"> {
  /** What the borders keep their distance from: the edge of the page, or its text. */
  readonly offsetFrom?: "page" | "text";
  readonly zOrder?: "front" | "back";
  readonly display?: "allPages" | "firstPage" | "notFirstPage";
}

export interface SectionPlacement {
  /** The columns follow each other from right to left. */
  readonly sectionBidi?: boolean;
  readonly vAlign?: FinalSection["vAlign"];
  readonly lineNumbering?: LineNumbering;
  readonly docGridType?: FinalSection["docGridType"];
  readonly docGridLinePitch?: number;
  readonly docGridCharSpace?: number;
  /** Room beside the text, or above it, at which the pages are bound. */
  readonly gutterPt?: number;
  /** The pages are bound on the right. */
  readonly rtlGutter?: boolean;
  readonly pageBorders?: PageBorders;
  readonly pageGeometry?: Partial<PageGeometry>;
  readonly pageOrient?: "portrait" | "landscape";
}
