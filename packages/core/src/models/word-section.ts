// Sections of a document. A break carries the section that ends there; the last
// section stands on the document itself. Lengths are points.

import type { StorySet } from "./word-document.ts";
import type { Border } from "./word-text.ts";

export interface PageGeometry {
  readonly pageWidth: number;
  readonly pageHeight: number;
  readonly marginTop: number;
  readonly marginRight: number;
  readonly marginBottom: number;
  readonly marginLeft: number;
  readonly headerDistance: number;
  readonly footerDistance: number;
}

export interface FinalSection extends PageGeometry {
  readonly sectionStart?: SectionStart;
  readonly columns?: Columns;
  readonly textDirection?: TextDirection;
  readonly pageNumType?: { readonly start?: number; readonly fmt?: string };
  readonly titlePage?: boolean;
  readonly evenAndOddHeaders?: boolean;
  readonly vAlign?: "top" | "center" | "both" | "bottom";
  readonly lineNumbering?: LineNumbering;
  readonly docGridType?: "default" | "lines" | "linesAndChars" | "snapToChars";
  readonly docGridLinePitch?: number;
  readonly docGridCharSpace?: number;
  readonly pageBorders?: PageBorders;
  readonly __sectionPlacement?: SectionPlacement;
}

export type SectionStart = "continuous" | "nextPage" | "nextColumn" | "evenPage" | "oddPage";

export type TextDirection = "lrTb" | "tbRl" | "btLr" | "lrTbV" | "tbRlV" | "tbLrV";

export interface SectionBreak {
  readonly type: "sectionBreak";
  readonly kind?: SectionStart;
  readonly columns?: Columns;
  readonly textDirection?: TextDirection;
  readonly pageNumType?: { readonly start?: number; readonly fmt?: string };
  readonly titlePage?: boolean;
  readonly headers?: StorySet;
  readonly footers?: StorySet;
  readonly __sectionPlacement?: SectionPlacement;
}

export interface Columns {
  readonly count?: number;
  readonly spacePt?: number;
  readonly equalWidth?: boolean;
  readonly cols?: { readonly widthPt: number; readonly spacePt?: number }[];
  readonly sep?: boolean;
}

export interface LineNumbering {
  readonly countBy: number;
  readonly start?: number;
  readonly restart?: "newPage" | "newSection" | "continuous";
  readonly distancePt?: number;
}

export interface PageBorders {
  readonly offsetFrom?: "page" | "text";
  readonly zOrder?: "front" | "back";
  readonly display?: "allPages" | "firstPage" | "notFirstPage";
  readonly top?: Border | null;
  readonly bottom?: Border | null;
  readonly left?: Border | null;
  readonly right?: Border | null;
}

export interface SectionPlacement {
  readonly sectionBidi?: boolean;
  readonly vAlign?: FinalSection["vAlign"];
  readonly lineNumbering?: LineNumbering;
  readonly docGridType?: FinalSection["docGridType"];
  readonly docGridLinePitch?: number;
  readonly docGridCharSpace?: number;
  readonly gutterPt?: number;
  readonly rtlGutter?: boolean;
  readonly pageBorders?: PageBorders;
  readonly pageGeometry?: Partial<PageGeometry>;
  readonly pageOrient?: "portrait" | "landscape";
}
