// Footnotes and endnotes, how they are numbered and placed, and the lines that part them
// from the text. Those lines are little stories of their own. One that holds more than
// the engine lays out there is left out, and only its kind of line remains.

import type { Block, Note } from "@orvane/core/models/word-document";
import type { Mark, NoteLayoutSettings, NoteNumbering } from "@orvane/core/models/word-notes";
import type { Paragraph, Run } from "@orvane/core/models/word-text";
import { oneOf } from "../drawing/measures.ts";
import { attribute, child, childrenOf, type XmlElement } from "../xml/xml-element.ts";
import type { DocumentFile } from "./document-file.ts";
import { ListCounter } from "./lists/list-counter.ts";
import { type NoteKind, Story } from "./story.ts";
import type { TextCascade } from "./styles/text-cascade.ts";
import { readBlocks } from "./text/blocks.ts";
import { propertyValue, wholeAttribute } from "./word-values.ts";

/**
 * Turns the footnotes or endnotes part into notes with their blocks, and gathers how notes are
 * numbered, placed and parted from the text. readNotes handles one kind per call, and its
 * separator keys carry that kind, so the results of both calls can sit in one settings object
 * without a clash. A separator yields a mark and, where plainStory accepts its blocks, a story as
 * well. readNoteSettings works apart from this, on the settings and the sections.
 */
export interface ReadNotes {
  readonly notes?: readonly Note[];
  readonly separators: NoteLayoutSettings;
}

export function readNotes(document: DocumentFile, kind: NoteKind, cascade: TextCascade): ReadNotes {
  const name = document.partOf(`${kind}s`);
  if (name === undefined) return { separators: {} };
  const part = document.readStory(name);
  // Shared by all notes and separators of this call, while a call for the other kind gets a
  // counter of its own.
  const lists = new ListCounter();
  const read = (element: XmlElement) => [
    ...readBlocks(element, new Story(document, part, undefined, lists), cascade),
  ];
  const elements = childrenOf(part.root, `w:${kind}`);
  const ofType = (type: string) =>
    elements.find((element) => attribute(element, "w:type") === type);
  // A note without a type is a normal one. Separators and the notice are elements of the same
  // name, so without this filter they would turn up among the notes.
  const notes = elements
    .filter((element) => (attribute(element, "w:type") ?? "normal") === "normal")
    .map((element) => ({ id: document.idOf(element), content: read(element) }));

  const separator = readSeparator(ofType("separator"), read);
  const continuation = readSeparator(ofType("continuationSeparator"), read);
  const notice = ofType("continuationNotice");
  // Endnotes get no notice. A notice that isn't plain, or whose paragraphs hold no runs, leaves
  // its key out of the result altogether.
  const noticeStory = notice && kind === "footnote" ? plainStory(read(notice)) : undefined;
  return {
    notes,
    separators: {
      [`${kind}Separator`]: separator?.mark,
      [`${kind}SeparatorStory`]: separator?.story,
      [`${kind}ContinuationSeparator`]: continuation?.mark,
      [`${kind}ContinuationSeparatorStory`]: continuation?.story,
      ...(noticeStory?.some(({ runs }) => runs.length > 0) && {
        footnoteContinuationNoticeStory: noticeStory,
      }),
    },
  };
}

/**
 * No element gives undefined, which is not the same as the mark "none": that one means an element
 * was there without a line in it. A separator that holds a table still gives its mark, but no
 * story.
 */
function readSeparator(
  element: XmlElement | undefined,
  read: (element: XmlElement) => Block[],
): { readonly mark: Mark; readonly story?: readonly Paragraph[] } | undefined {
  if (!element) return undefined;
  const mark: Mark = holds(element, "w:separator")
    ? "short"
    : holds(element, "w:continuationSeparator")
      ? "full"
      : "none";
  const story = plainStory(read(element));
  return story && story.length > 0 ? { mark, story } : { mark };
}

/**
 * Looks at the element itself and then at any depth, as the line sits inside a paragraph and a
 * run.
 */
function holds(element: XmlElement, name: string): boolean {
  return element.name === name || element.children.some((inner) => holds(inner, name));
}

/**
 * Gives undefined for a story that isn't plain, but an empty list for one without visible blocks,
 * so callers have to tell the two apart.
 */
function plainStory(all: readonly Block[]): Paragraph[] | undefined {
  const blocks = all.filter((block) => !isHidden(block));
  const paragraphs = blocks.filter((block) => block.type === "paragraph");
  const markers = paragraphs.flatMap(({ runs }) => runs.filter(isMarker));
  // Equal lengths mean that all visible blocks are paragraphs: one paragraph and one table give 1
  // against 2, and the story is refused.
  const isPlain =
    paragraphs.length === blocks.length &&
    markers.length <= 1 &&
    paragraphs.every(
      ({ numbering, framePr, runs }) => !numbering && !framePr && runs.every(isPlainRun),
    );
  return isPlain ? paragraphs : undefined;
}

function isHidden(block: Block): boolean {
  return block.type === "paragraph" && block.markVanish === true && block.runs.length === 0;
}

function isMarker(run: Run): boolean {
  return run.type === "text" && run.__noteSeparatorMarker === true;
}

/**
 * Types that aren't named here make the whole story not plain, so a new type of run is refused
 * until it is added.
 */
function isPlainRun(run: Run): boolean {
  if (run.type === "image") return run.anchor !== true;
  if (run.type === "break") return run.breakType === "line";
  if (run.type === "text") return !run.noteRef;
  return ["field", "shape", "anchorHost"].includes(run.type);
}

/** Document-wide, and what single sections state in their place. */
export function readNoteSettings(
  settings: XmlElement | undefined,
  sections: readonly XmlElement[],
): NoteLayoutSettings {
  const footnotes = child(settings, "w:footnotePr");
  const endnotes = child(settings, "w:endnotePr");
  const footnote = readNumbering(footnotes);
  const endnote = readNumbering(endnotes);
  const endnotePosition = oneOf(propertyValue(endnotes, "w:pos"), ["docEnd", "sectEnd"]);
  // Sections that state nothing keep their entry, so that an index here is also the index of the
  // section.
  const sectionNoteNumbering = sections.map((section) => ({
    footnote: readNumbering(child(section, "w:footnotePr")),
    endnote: readNumbering(child(section, "w:endnotePr")),
    footnotePosition: readPosition(child(section, "w:footnotePr")),
    footnoteColumns: attribute(child(section, "w15:footnoteColumns"), "w15:val"),
  }));
  // Relies on readNumbering giving undefined, not an empty object, when nothing is stated.
  // Otherwise the list would be written for all documents.
  const isStated = sectionNoteNumbering.some((section) =>
    Object.values(section).some((value) => value !== undefined),
  );
  return {
    footnotePosition: readPosition(footnotes),
    endnotePosition,
    footnoteNumberFormat: footnote?.format,
    footnoteNumberCustomFormat: footnote?.customFormat,
    footnoteNumberStart: footnote?.start,
    footnoteNumberRestart: oneOf(footnote?.restart, ["continuous", "eachSect", "eachPage"]),
    endnoteNumberFormat: endnote?.format,
    endnoteNumberCustomFormat: endnote?.customFormat,
    endnoteNumberStart: endnote?.start,
    endnoteNumberRestart: oneOf(endnote?.restart, ["continuous", "eachSect"]),
    ...(isStated && { sectionNoteNumbering }),
  };
}

function readPosition(element: XmlElement | undefined): NoteLayoutSettings["footnotePosition"] {
  const positions = ["pageBottom", "beneathText", "sectEnd", "docEnd"] as const;
  return oneOf(propertyValue(element, "w:pos"), positions);
}

const LARGEST_START = 65_535;

/** What can't be a start counts as none. */
function startOf(element: XmlElement | undefined): number | undefined {
  // Zero and 65,535 pass, 65,536 becomes 1, and a missing start stays undefined. A start out of
  // range therefore still counts as stated in readNumbering.
  const start = wholeAttribute(child(element, "w:numStart"), "w:val");
  return start === undefined || (start >= 0 && start <= LARGEST_START) ? start : 1;
}

function readNumbering(element: XmlElement | undefined): NoteNumbering | undefined {
  const format = child(element, "w:numFmt");
  const numbering = {
    format: attribute(format, "w:val"),
    customFormat: attribute(format, "w:format"),
    start: startOf(element),
    restart: propertyValue(element, "w:numRestart"),
  };
  return Object.values(numbering).some((value) => value !== undefined) ? numbering : undefined;
}
