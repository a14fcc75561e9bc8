// Where the notes of a document stand, how they count and what separates them.

import type { DocModel } from "@orvane/core/models/word-document";
import type { Mark, NoteLayoutSettings, NoteNumbering } from "@orvane/core/models/word-notes";
import type { Paragraph } from "@orvane/core/models/word-text";
import type {
  NoteKind,
  NoteLayoutSettingsInput,
  NoteSeparators,
  SectionNoteSettings,
  SeparatorRole,
  SeparatorStory,
} from "./note-layout-settings.ts";
import type { NoteNumberingSettings } from "./note-numbers.ts";

export function buildNoteLayoutSettingsInput(document: DocModel): NoteLayoutSettingsInput {
  const settings = document.__noteLayoutSettings ?? {};
  const { footnotePosition = "pageBottom", endnotePosition = "docEnd" } = settings;
  const numbering = {
    footnote: {
      format: settings.footnoteNumberFormat ?? "decimal",
      start: settings.footnoteNumberStart ?? 1,
      restart: settings.footnoteNumberRestart ?? "continuous",
    },
    endnote: {
      format: settings.endnoteNumberFormat ?? "lowerRoman",
      start: settings.endnoteNumberStart ?? 1,
      restart: settings.endnoteNumberRestart ?? "continuous",
    },
  } satisfies Record<NoteKind, NoteNumberingSettings>;
  return {
    footnotePosition,
    endnotePosition,
    numbering,
    sections: (settings.sectionNoteNumbering ?? []).map(
      (section): SectionNoteSettings => ({
        numbering: {
          footnote: { ...numbering.footnote, ...ownNumbering(section.footnote) },
          endnote: { ...numbering.endnote, ...ownNumbering(section.endnote) },
        },
        footnotePosition: section.footnotePosition ?? footnotePosition,
        footnoteColumnsOverride: section.footnoteColumns !== undefined,
      }),
    ),
    separators: { footnote: footnoteSeparators(settings), endnote: endnoteSeparators(settings) },
    footnoteContinuationUsesSeparator: settings.footnoteContinuationUsesSeparator === true,
  };
}

function ownNumbering({
  format,
  start,
  restart,
}: NoteNumbering = {}): Partial<NoteNumberingSettings> {
  const isKnown = restart === "continuous" || restart === "eachSect" || restart === "eachPage";
  return {
    ...(format && { format }),
    ...(start !== undefined && { start }),
    ...(isKnown && { restart }),
  };
}

function footnoteSeparators(settings: NoteLayoutSettings): NoteSeparators {
  const separator = storyOf(
    "footnote",
    "separator",
    settings.footnoteSeparator,
    settings.footnoteSeparatorStory,
  );
  const continuationSeparator = storyOf(
    "footnote",
    "continuationSeparator",
    settings.footnoteContinuationSeparator,
    settings.footnoteContinuationSeparatorStory,
  );
  const notice = settings.footnoteContinuationNoticeStory;
  const continuationNotice =
    notice?.length && storyOf("footnote", "continuationNotice", "none", notice);
  return {
    ...(separator && { separator }),
    ...(continuationSeparator && { continuationSeparator }),
    ...(continuationNotice && { continuationNotice }),
  };
}

function endnoteSeparators(settings: NoteLayoutSettings): NoteSeparators {
  const separator = storyOf(
    "endnote",
    "separator",
    settings.endnoteSeparator,
    settings.endnoteSeparatorStory,
  );
  const continuationSeparator = storyOf(
    "endnote",
    "continuationSeparator",
    settings.endnoteContinuationSeparator,
    settings.endnoteContinuationSeparatorStory,
  );
  return {
    ...(separator && { separator }),
    ...(continuationSeparator && { continuationSeparator }),
  };
}

function storyOf(
  kind: NoteKind,
  role: SeparatorRole,
  mark: Mark | undefined,
  paragraphs: readonly Paragraph[] | undefined,
): SeparatorStory | undefined {
  if (!mark && !paragraphs) return undefined;
  return {
    role,
    mark: mark ?? "none",
    source: { story: kind, storyInstance: `selected:${role}`, path: [] },
    ...(paragraphs && { paragraphs }),
  };
}
