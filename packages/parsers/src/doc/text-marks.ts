// What stands between letters of a text: where bookmarks begin, and which words a comment
// is about.

import { element } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import { type FileHeader, PlaceList, storedList } from "./file-header.ts";
import { readStringTable } from "./string-table.ts";

export interface TextMark {
  /** The place of the letter that the mark stands before. */
  readonly letter: number;
  readonly element: XmlElement;
}

const COMMENT_BYTES = 30;

/** Where comments are called, and their authors and tags. */
export function commentReferences(header: FileHeader): PlaceList {
  return new PlaceList(header.list(storedList.commentReferences), COMMENT_BYTES);
}

export function readMarks(header: FileHeader): readonly TextMark[] {
  return [...bookmarks(header), ...commentRanges(header), ...ownNoteMarks(header)].sort(
    (one, other) => one.letter - other.letter,
  );
}

function* bookmarks(header: FileHeader): Generator<TextMark> {
  const names = readStringTable(header.list(storedList.bookmarkNames));
  const starts = new PlaceList(header.list(storedList.bookmarkStarts), 4);
  for (const [index, { text }] of names.entries()) {
    if (index >= starts.length) return;
    const mark = element("w:bookmarkStart", { "w:name": text });
    yield { letter: starts.place(index), element: mark };
  }
}

/** A comment names its range by a tag, which stands beside the names of such ranges. */
function* commentRanges(header: FileHeader): Generator<TextMark> {
  const comments = commentReferences(header);
  const ranges = readStringTable(header.list(storedList.commentMarkNames));
  const rangeOfTag = new Map(ranges.map(({ extra }, index) => [extra.long(2), index]));
  const starts = new PlaceList(header.list(storedList.commentStarts), 4);
  const ends = new PlaceList(header.list(storedList.commentEnds), 0);
  for (let comment = 0; comment < comments.length; comment++) {
    const range = rangeOfTag.get(comments.entry(comment).long(26));
    if (range === undefined || range >= starts.length) continue;
    const attributes = { "w:id": comment };
    yield {
      letter: starts.place(range),
      element: element("w:commentRangeStart", attributes),
    };
    const end = starts.entry(range).word(0);
    if (end >= ends.length) continue;
    yield { letter: ends.place(end), element: element("w:commentRangeEnd", attributes) };
  }
}

/** A note whose mark the author wrote; one that is counted has a sign of its own. */
function* ownNoteMarks(header: FileHeader): Generator<TextMark> {
  for (const [kind, list] of noteReferences) {
    const notes = new PlaceList(header.list(list), 2);
    for (let index = 0; index < notes.length; index++) {
      if (notes.entry(index).word(0) !== 0) continue;
      const attributes = { "w:id": index, "w:customMarkFollows": true };
      const reference = element(`w:${kind}Reference`, attributes);
      yield { letter: notes.place(index), element: element("w:r", {}, [reference]) };
    }
  }
}

export const noteReferences = [
  ["footnote", storedList.footnoteReferences],
  ["endnote", storedList.endnoteReferences],
] as const;
