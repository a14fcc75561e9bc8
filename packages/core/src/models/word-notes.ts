// How footnotes and endnotes are placed, numbered and set off from the text.

import type { Paragraph } from "./word-text.ts";

export interface NoteLayoutSettings {
  readonly footnotePosition?: "pageBottom" | "beneathText" | "sectEnd" | "docEnd";
  readonly endnotePosition?: "docEnd" | "sectEnd";
  readonly footnoteNumberFormat?: string;
  readonly footnoteNumberCustomFormat?: string;
  readonly footnoteNumberStart?: number;
  readonly footnoteNumberRestart?: "continuous" | "eachSect" | "eachPage";
  readonly endnoteNumberFormat?: string;
  readonly endnoteNumberCustomFormat?: string;
  readonly endnoteNumberStart?: number;
  readonly endnoteNumberRestart?: "continuous" | "eachSect";
  /**
   * What each section states in place of the whole document's settings, in the order of the
   * sections.
   */
  readonly sectionNoteNumbering?: readonly {
    readonly footnote?: NoteNumbering;
    readonly endnote?: NoteNumbering;
    readonly footnotePosition?: NoteLayoutSettings["footnotePosition"];
    /** In how many columns the section's footnotes stand. "0" means as many as its text has. */
    readonly footnoteColumns?: string;
  }[];
  /** The line between the text and its notes. */
  readonly footnoteSeparator?: Mark;
  /** The line above notes that go on from the page before. */
  readonly footnoteContinuationSeparator?: Mark;
  readonly endnoteSeparator?: Mark;
  readonly endnoteContinuationSeparator?: Mark;
  /**
   * The paragraphs in which that line stands, with whatever their author put beside it. The
   * next three are the same for the other lines.
   */
  readonly footnoteSeparatorStory?: readonly Paragraph[];
  readonly footnoteContinuationSeparatorStory?: readonly Paragraph[];
  readonly endnoteSeparatorStory?: readonly Paragraph[];
  readonly endnoteContinuationSeparatorStory?: readonly Paragraph[];
  /** The paragraphs below notes that go on on the next page. */
  readonly footnoteContinuationNoticeStory?: readonly Paragraph[];
}

/** The line that parts notes from the text: a short one, one as wide as the column, or none. */
export type Mark = "short" | "full" | "none";

export interface NoteNumbering {
  readonly format?: string;
  readonly customFormat?: string;
  readonly start?: number;
  readonly restart?: string;
}
