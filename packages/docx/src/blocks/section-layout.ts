// Sections as the layout reads them. Points; text directions and columns as authored.

import type { FinalSection, LineNumbering, PageGeometry } from "@orvane/core/models/word-section";
import type { StoryKind } from "./story-source.ts";

export interface SectionLayout {
  readonly geometry: PageGeometry;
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
  readonly verticalFrameLines?: "upright" | "rotated";
  readonly mainBodyFlow?: true;
}
export interface StoryContainer {
  readonly kind: "tableCell" | "textbox" | "note";
}
