// Where the notes of a document stand, how they count and what separates them.

import type { DocModel } from "@orvane/core/models/word-document";
import type { Mark, NoteLayoutSettings, NoteNumbering } from "@orvane/core/models/word-notes";
import type { Paragraph } from "@orvane/core/models/word-text";
import { noteNumberFormat } from "../text/note-marks.ts";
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
  const { footnotePosition, endnotePosition = "docEnd", sectionNoteNumbering = [] } = settings;
  // These are the document's own values, left undefined where it states none. They serve twice:
  // alone for the document, and as what each section falls back on.
  const footnote: NoteNumbering = {
    format: settings.footnoteNumberFormat,
    customFormat: settings.footnoteNumberCustomFormat,
    start: settings.footnoteNumberStart,
    restart: settings.footnoteNumberRestart,
  };
  const endnote: NoteNumbering = {
    format: settings.endnoteNumberFormat,
    customFormat: settings.endnoteNumberCustomFormat,
    start: settings.endnoteNumberStart,
    restart: settings.endnoteNumberRestart,
  };
  // The document's position comes first. Without it, the first section that states something other
  // than the bottom of the page decides for all: with nothing, pageBottom and beneathText stated
  // in turn, the result is beneathText.
  const stated = sectionNoteNumbering.map((section) => section.footnotePosition);
  return {
    footnotePosition:
      footnotePosition ?? stated.find((one) => one && one !== "pageBottom") ?? "pageBottom",
    endnotePosition,
    numbering: {
      footnote: numberingOf("footnote", footnote),
      endnote: numberingOf("endnote", endnote),
    },
    sections: sectionNoteNumbering.map(
      (section): SectionNoteSettings => ({
        numbering: {
          footnote: numberingOf("footnote", footnote, section.footnote),
          endnote: numberingOf("endnote", endnote, section.endnote),
        },
        footnotePosition: section.footnotePosition ?? footnotePosition ?? "pageBottom",
        footnoteColumnsOverride: Number(section.footnoteColumns ?? 0) !== 0,
      }),
    ),
    separators: { footnote: footnoteSeparators(settings), endnote: endnoteSeparators(settings) },
    footnoteContinuationUsesSeparator: settings.footnoteContinuationUsesSeparator === true,
  };
}

/** What a section does not state, the document does. */
function numberingOf(
  kind: NoteKind,
  common: NoteNumbering,
  own: NoteNumbering = {},
): NoteNumberingSettings {
  // The format and its custom pattern come from the same place. A section with a format of its own
  // must not pick up the document's pattern, while its start and restart are each looked up
  // separately.
  const { format: authored, customFormat } = own.format ? own : common;
  const restart = own.restart ?? common.restart;
  // Only footnotes can begin anew on each page. For endnotes that setting turns into continuous,
  // as does a missing one.
  const isByPage = restart === "eachPage" && kind === "footnote";
  return {
    format:
      authored === "custom" && customFormat
        ? `custom:${customFormat}`
        : noteNumberFormat(kind, authored),
    start: own.start ?? common.start ?? 1,
    restart: restart === "eachSect" || isByPage ? restart : "continuous",
  };
}

/**
 * Each separator is left out of the result where the settings hold neither a mark nor paragraphs
 * for it, so a reader finds no key rather than an undefined one.
 */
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
  // A notice has only paragraphs and no mark, hence none. An empty list gives 0 here, and
  // spreading 0 below adds nothing.
  const continuationNotice =
    notice?.length && storyOf("footnote", "continuationNotice", "none", notice);
  return {
    ...(separator && { separator }),
    ...(continuationSeparator && { continuationSeparator }),
    ...(continuationNotice && { continuationNotice }),
  };
}

/**
 * As for footnotes, but with no notice of continuation.
 */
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
  // An empty list of paragraphs still counts as a story; only when both are missing is there none.
  // With paragraphs alone the mark becomes none, and the paragraphs are passed on as they are.
  if (!mark && !paragraphs) return undefined;
  return {
    role,
    mark: mark ?? "none",
    source: { story: kind, storyInstance: `selected:${role}`, path: [] },
    ...(paragraphs && { paragraphs }),
  };
}
