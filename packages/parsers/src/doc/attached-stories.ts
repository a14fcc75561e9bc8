// The texts beside the main one, each as the part that a newer file has for it: notes,
// comments, headers and footers.

import type { StreamBytes } from "../compound/stream-bytes.ts";
import { element } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import { type FileHeader, PlaceList, storedList, type TextRange } from "./file-header.ts";
import { commentReferences } from "./text-marks.ts";
import { readDate } from "./word-markup.ts";

export type BlockReader = (range: TextRange) => readonly XmlElement[];

/** The texts of one kind lie behind one another, and a list tells where each begins. */
function rangesOf(
  places: PlaceList,
  story: TextRange,
  count = places.length,
): readonly TextRange[] {
  return Array.from({ length: Math.min(count, places.length) }, (_, index) => ({
    start: Math.min(story.end, story.start + places.place(index)),
    end: Math.min(story.end, story.start + places.place(index + 1)),
  }));
}

const footnoteLines = ["separator", "continuationSeparator", "continuationNotice"];
const storiesOfSection = [
  ["w:headerReference", "even"],
  ["w:headerReference", "default"],
  ["w:footerReference", "even"],
  ["w:footerReference", "default"],
  ["w:headerReference", "first"],
  ["w:footerReference", "first"],
] as const;

interface HeaderStories {
  readonly parts: ReadonlyMap<string, TextRange>;
  /** The references of each section. */
  readonly references: readonly (readonly XmlElement[])[];
  /** The lines above notes, by their kinds: three for footnotes, then three for endnotes. */
  readonly lines: readonly TextRange[];
}

/** A section without a text of its own has that of the section before it. */
export function readHeaderStories(header: FileHeader): HeaderStories {
  const places = new PlaceList(header.list(storedList.headers), 0);
  const ranges = rangesOf(places, header.range("headers"));
  const lineCount = 2 * footnoteLines.length;
  const parts = new Map<string, TextRange>();
  const references: XmlElement[][] = [];
  for (const [index, range] of ranges.slice(lineCount).entries()) {
    const section = Math.floor(index / storiesOfSection.length);
    const [name = "", kind] = storiesOfSection[index % storiesOfSection.length] ?? [];
    const ofSection = references[section] ?? [];
    references[section] = ofSection;
    if (range.end <= range.start) continue;
    const part = `header-${section}-${index % storiesOfSection.length}`;
    // The last sign only keeps the texts apart.
    parts.set(part, { start: range.start, end: range.end - 1 });
    ofSection.push(element(name, { "w:type": kind, "r:id": part }));
  }
  return { parts, references, lines: ranges.slice(0, lineCount) };
}

const noteLists = {
  footnote: [storedList.footnotes, "footnotes", 0],
  endnote: [storedList.endnotes, "endnotes", footnoteLines.length],
} as const;

/** A `w:footnotes` or `w:endnotes`. */
export function readNotes(
  header: FileHeader,
  kind: keyof typeof noteLists,
  lines: readonly TextRange[],
  read: BlockReader,
): XmlElement {
  const [list, story, firstLine] = noteLists[kind];
  const places = new PlaceList(header.list(list), 0);
  // The last two places only close the list.
  const notes = rangesOf(places, header.range(story), places.length - 1).map((range, index) =>
    element(`w:${kind}`, { "w:id": index }, read(range)),
  );
  const separators = footnoteLines.flatMap((type, index) => {
    const range = lines[firstLine + index];
    if (!range || range.end <= range.start) return [];
    const blocks = read({ start: range.start, end: range.end - 1 });
    return element(`w:${kind}`, { "w:type": type, "w:id": -1 - index }, blocks);
  });
  return element(`w:${kind}s`, {}, [...separators, ...notes]);
}

const FACT_BYTES = 18;

/** A `w:comments`. */
export function readComments(header: FileHeader, read: BlockReader): XmlElement {
  const references = commentReferences(header);
  const places = new PlaceList(header.list(storedList.comments), 0);
  const authors = readAuthors(header.list(storedList.commentAuthors));
  const ranges = rangesOf(places, header.range("comments"), references.length);
  const comments = ranges.map((range, index) => {
    const reference = references.entry(index);
    const attributes = {
      "w:id": index,
      "w:author": authors[reference.word(20)],
      "w:initials": reference.text(2, Math.min(9, reference.word(0))),
      "w:date": readDate(factsOf(header, index).long(0)),
    };
    const blocks = read(range);
    const last = blocks.at(-1);
    const content = last ? [...blocks.slice(0, -1), withId(last, index)] : [];
    return element("w:comment", attributes, content);
  });
  return element("w:comments", {}, comments);
}

/** What answers what, as a `w15:commentsEx`. */
export function readThreads(header: FileHeader): XmlElement {
  const { length } = commentReferences(header);
  const threads = Array.from({ length }, (_, index) => {
    const facts = factsOf(header, index);
    // Only an answer has a depth; its comment lies so many places before it.
    if (facts.signedLong(6) <= 0) return undefined;
    const parent = index - Math.abs(facts.signedLong(10));
    return element("w15:commentEx", { "w15:paraId": index, "w15:paraIdParent": parent });
  });
  return element("w15:commentsEx", {}, threads);
}

function factsOf(header: FileHeader, index: number): StreamBytes {
  return header.list(storedList.commentFacts).part(index * FACT_BYTES, FACT_BYTES);
}

function withId(paragraph: XmlElement, id: number): XmlElement {
  const attributes = new Map([...paragraph.attributes, ["w14:paraId", String(id)]]);
  return { ...paragraph, attributes };
}

/** Names one after the other, each with its length before it. */
function readAuthors(stored: StreamBytes): readonly string[] {
  const names: string[] = [];
  for (let at = 0; at + 2 < stored.length; at += 2 + 2 * stored.word(at)) {
    names.push(stored.text(at + 2, stored.word(at)));
  }
  return names;
}
