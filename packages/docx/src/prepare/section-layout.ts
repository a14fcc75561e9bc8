// Sections as the layout reads them. Points; text directions and columns as authored.

import type { FinalSection, LineNumbering, PageGeometry } from "@orvane/core/models/word-section";
import type { StoryKind } from "../paragraph/story-source.ts";

/** Lines run down the page and follow each other from either side, or run up it. */
export type SectionWritingMode = "vertical-rl" | "vertical-lr" | "sideways-lr";

export interface SectionLayout {
  /** The page as the lines see it: on a vertical page, the two axes have changed places. */
  readonly geometry: PageGeometry;
  /** Absent where lines run across the page. */
  readonly vertical?: { readonly writingMode: SectionWritingMode; readonly sheet: SectionLayout };
  readonly columns: readonly SectionColumn[];
  readonly columnSeparator: boolean;
  readonly grid: SectionGrid;
  readonly textDirection: NonNullable<FinalSection["textDirection"]>;
  readonly sectionBidi: boolean;
  readonly verticalAlignment: NonNullable<FinalSection["vAlign"]>;
  readonly lineNumbering?: LineNumbering;
}

export interface SectionColumn {
  readonly xPt: number;
  readonly wPt: number;
}

export interface SectionGrid {
  readonly kind: "none" | "lines" | "linesAndChars" | "snapToChars";
  readonly linePitchPt?: number;
  readonly charSpacePt?: number;
}

/** Where a paragraph or table stands, from the story's root down. */
export interface StoryContext {
  readonly story: StoryKind;
  /** Cells and text boxes around it, the outermost first. */
  readonly containers: readonly StoryContainer[];
  /** A header or footer is around it, however deep. */
  readonly headerFooterHosted?: true;
  readonly mainBodyFlow?: true;
}
export interface StoryContainer {
  readonly kind: "tableCell" | "textbox" | "note";
}
