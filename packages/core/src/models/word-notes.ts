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
  readonly sectionNoteNumbering?: readonly {
    readonly footnote?: NoteNumbering;
    readonly endnote?: NoteNumbering;
    readonly footnotePosition?: NoteLayoutSettings["footnotePosition"];
    readonly footnoteColumns?: string;
  }[];
  readonly footnoteSeparator?: Mark;
  readonly footnoteContinuationSeparator?: Mark;
  readonly endnoteSeparator?: Mark;
  readonly endnoteContinuationSeparator?: Mark;
  readonly footnoteSeparatorStory?: readonly Paragraph[];
  readonly footnoteContinuationSeparatorStory?: readonly Paragraph[];
  readonly endnoteSeparatorStory?: readonly Paragraph[];
  readonly endnoteContinuationSeparatorStory?: readonly Paragraph[];
  readonly footnoteContinuationNoticeStory?: readonly Paragraph[];
}

export type Mark = "short" | "full" | "none";

export interface NoteNumbering {
  readonly format?: string;
  readonly customFormat?: string;
  readonly start?: number;
  readonly restart?: string;
}
