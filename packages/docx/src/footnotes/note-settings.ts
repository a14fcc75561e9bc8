// Where the notes of a document stand, how they count and what separates them.

import type { DocModel } from "@orvane/core/models/word-document";
import type { Mark, NoteNumbering } from "@orvane/core/models/word-notes";
import type { Paragraph } from "@orvane/core/models/word-text";
import { resolveAutoSpacing } from "../prepare/auto-spacing.ts";
import { noteNumberFormat } from "../text/runs/note-marks.ts";
import type {
  NoteKind,
  NoteLayoutSettingsInput,
  NoteSeparators,
  SectionNoteSettings,
  SeparatorStory,
} from "./note-layout-settings.ts";
import type { NoteNumberingSettings } from "./note-numbers.ts";

/**
 * Turns the raw note settings of the document into complete ones. Each section's numbering has the
 * document's values already filled in, so readers fall back to the common numbering only where a
 * section has no entry.
 */
export function buildNoteLayoutSettingsInput(document: DocModel): NoteLayoutSettingsInput {
  const settings = document.__noteLayoutSettings ?? {};
  const { footnotePosition, endnotePosition = "docEnd", sectionNoteNumbering = [] } = settings;
  const common = ofBoth(
    (kind): NoteNumbering => ({
      format: settings[`${kind}NumberFormat`],
      customFormat: settings[`${kind}NumberCustomFormat`],
      start: settings[`${kind}NumberStart`],
      restart: settings[`${kind}NumberRestart`],
    }),
  );
  // If the document itself states no position, the first section that states one other than the
  // page's bottom decides for it: undefined, pageBottom, sectEnd gives sectEnd. Listed sections
  // without a position do not take this over; they get pageBottom.
  const stated = sectionNoteNumbering.map((section) => section.footnotePosition);
  return {
    footnotePosition:
      footnotePosition ?? stated.find((one) => one && one !== "pageBottom") ?? "pageBottom",
    endnotePosition,
    numbering: ofBoth((kind) => numberingOf(kind, common[kind])),
    sections: sectionNoteNumbering.map(
      (section): SectionNoteSettings => ({
        numbering: ofBoth((kind) => numberingOf(kind, common[kind], section[kind])),
        footnotePosition: section.footnotePosition ?? footnotePosition ?? "pageBottom",
        ...columnsOf(section.footnoteColumns),
      }),
    ),
    separators: ofBoth((kind) => separatorsOf(document, kind)),
  };
}

function ofBoth<Value>(read: (kind: NoteKind) => Value): Readonly<Record<NoteKind, Value>> {
  return { footnote: read("footnote"), endnote: read("endnote") };
}

const MOST_COLUMNS = 45;

/** 0 means as many as the text has. */
function columnsOf(authored = "0"): Pick<SectionNoteSettings, "footnoteColumns"> {
  // Text that is no number gives NaN, which fails the comparison just as 0 and negative counts do,
  // and the field is left out. 2.7 becomes 2, and 60 becomes 45.
  const count = Math.trunc(Number(authored));
  return count > 0 ? { footnoteColumns: Math.min(count, MOST_COLUMNS) } : {};
}

/** What a section does not state, the document does. */
function numberingOf(
  kind: NoteKind,
  common: NoteNumbering,
  own: NoteNumbering = {},
): NoteNumberingSettings {
  // Both come from the same place, so that a section's custom format is not joined with the
  // document's pattern. A pattern that a section states without a format is passed over.
  const { format: authored, customFormat } = own.format ? own : common;
  const restart = own.restart ?? common.restart;
  // Only footnotes can count by page. For endnotes eachPage turns into continuous, so with these
  // settings computeNoteNumbers lists no endnote in byPage.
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

function separatorsOf(document: DocModel, kind: NoteKind): NoteSeparators {
  const { settings, __noteLayoutSettings: notes = {} } = document;
  const isPlain = settings?.doNotUseHtmlParagraphAutoSpacing === true;
  // An absent or empty list of paragraphs leaves the field out, and separatorParagraphs then puts
  // its plain paragraph in place.
  const storyOf = (
    role: keyof NoteSeparators,
    mark: Mark,
    paragraphs: readonly Paragraph[] | undefined,
  ): SeparatorStory => ({
    mark,
    source: { story: kind, storyInstance: `selected:${role}`, path: [] },
    ...(paragraphs?.length && {
      paragraphs: paragraphs.map((paragraph) => resolveAutoSpacing(paragraph, isPlain)),
    }),
  });
  const after = `${kind}ContinuationSeparator` as const;
  // False for endnotes and undefined without a story; either way the notice is left out below.
  const notice = kind === "footnote" && notes.footnoteContinuationNoticeStory;
  return {
    separator: storyOf(
      "separator",
      notes[`${kind}Separator`] ?? "short",
      notes[`${kind}SeparatorStory`],
    ),
    continuationSeparator: storyOf(
      "continuationSeparator",
      notes[after] ?? "full",
      notes[`${after}Story`],
    ),
    ...(notice && { continuationNotice: storyOf("continuationNotice", "none", notice) }),
  };
}
