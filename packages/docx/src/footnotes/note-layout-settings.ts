// Where notes stand, how they count, and what separates them from the text.

import type { Mark, NoteLayoutSettings } from "@orvane/core/models/word-notes";
import type { Paragraph } from "@orvane/core/models/word-text";
import type { StorySource } from "../paragraph/story-source.ts";
import type { NoteNumberingSettings } from "./note-numbers.ts";

export type NoteKind = "footnote" | "endnote";
type FootnotePosition = NonNullable<NoteLayoutSettings["footnotePosition"]>;

export interface NoteLayoutSettingsInput {
  readonly footnotePosition: FootnotePosition;
  readonly endnotePosition: NonNullable<NoteLayoutSettings["endnotePosition"]>;
  readonly numbering: Readonly<Record<NoteKind, NoteNumberingSettings>>;
  /** One entry for each section. */
  readonly sections: readonly SectionNoteSettings[];
  readonly separators: Readonly<Record<NoteKind, NoteSeparators>>;
}
export interface SectionNoteSettings {
  readonly numbering: Readonly<Record<NoteKind, NoteNumberingSettings>>;
  readonly footnotePosition: FootnotePosition;
  /** Where it differs from the columns of the text. */
  readonly footnoteColumns?: number;
}

export interface NoteSeparators {
  readonly separator: SeparatorStory;
  readonly continuationSeparator: SeparatorStory;
  /** Only footnotes have this one. */
  readonly continuationNotice?: SeparatorStory;
}
export interface SeparatorStory {
  readonly mark: Mark;
  readonly source: StorySource;
  /** Absent where the document has none, or one that can't be laid out here. */
  readonly paragraphs?: readonly Paragraph[];
}
