// A story is a text that is read from its first paragraph to its last: the body, one
// header, one note, the text of one box. Fields may span its paragraphs. A box shares the
// counts of the story that it stands in, since its lists go on there.

import type { Revision } from "@orvane/core/models/word-text";
import type { PictureFinder } from "../drawing/drawing-context.ts";
import { ParserLimitError } from "../package/parser-limits.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import type { DocumentFile, StoryPart } from "./document-file.ts";
import { ListCounter } from "./lists/list-counter.ts";
import { type Link, OpenField } from "./text/fields.ts";

export type NoteKind = "footnote" | "endnote";

const DEEPEST_FIELD = 64;
const DEEPEST_BOX = 16;

export class Story {
  /** The innermost comes last. */
  readonly openFields: OpenField[] = [];
  /** Marks between two paragraphs; they count as the beginning of the next one. */
  readonly marksBetween: XmlElement[] = [];
  /** The revision of the table row that is being read. */
  revision: Revision | undefined;
  readonly #lastNumbers: Map<string, number>;

  readonly document: DocumentFile;
  readonly part: StoryPart;
  readonly #host: Story | undefined;
  readonly lists: ListCounter;

  constructor(
    document: DocumentFile,
    part: StoryPart,
    host?: Story,
    lists: ListCounter = host?.lists ?? new ListCounter(),
  ) {
    this.document = document;
    this.part = part;
    this.#host = host;
    this.lists = lists;
    this.#lastNumbers = host ? host.#lastNumbers : new Map();
  }

  /** The story of a text box. There is none when boxes hold one another too deeply. */
  boxStory(): Story | undefined {
    let depth = 1;
    for (let host = this.#host; host; host = host.#host) depth++;
    return depth > DEEPEST_BOX ? undefined : new Story(this.document, this.part, this);
  }

  /** The story of a document that is merged into this text. Its lists begin anew. */
  storyOf(merged: DocumentFile): Story {
    return new Story(merged, merged.main, this, new ListCounter());
  }

  /** The same story, for text from elsewhere that knows its pictures by the names of their parts. */
  withPicturesByName(): Story {
    const { file } = this.document;
    const findPicture: PictureFinder = (imagePath) =>
      imagePath === undefined ? undefined : { imagePath, mimeType: file.pictureTypeOf(imagePath) };
    const drawing = { ...this.part.drawing, findPicture };
    return new Story(this.document, { ...this.part, drawing }, this);
  }

  /** Counts from 1, for each kind on its own. */
  nextNumber(kind: NoteKind | "field" | "anchor" | "tables"): number {
    const number = (this.#lastNumbers.get(kind) ?? 0) + 1;
    this.#lastNumbers.set(kind, number);
    return number;
  }

  beginField(): OpenField {
    const field = new OpenField(this.nextNumber("field"), (name) => this.document.placeOf(name));
    this.openFields.push(field);
    if (this.openFields.length > DEEPEST_FIELD) {
      throw new ParserLimitError("complex-field:depth", DEEPEST_FIELD, this.openFields.length);
    }
    return field;
  }

  /** The field whose instruction is being written; what stands there is not shown. */
  get fieldInCode(): OpenField | undefined {
    return this.openFields.findLast(({ result }) => !result);
  }

  /**
   * Gives up a field whose end is missing: text stands where later paragraphs would have its
   * instruction. The rest of the document would be lost in it.
   */
  leavesOpen(field: OpenField): boolean {
    const isLost =
      field.spansParagraphs && field.isMarkedAsCode && this.openFields.at(-1) === field;
    if (isLost) this.openFields.pop();
    return isLost;
  }

  /**
   * Gives up a field without a word of instruction when another one begins in it. Some programs
   * write each beginning twice and the end once; a field that never ends counts as not there.
   */
  leavesUnnamed(hasEnd: (field: OpenField) => boolean): OpenField | undefined {
    const field = this.openFields.at(-1);
    if (!field || field.result || field.instruction !== "" || hasEnd(field)) return undefined;
    return this.openFields.pop();
  }

  /** Whether a table of contents is being read. */
  get isInContents(): boolean {
    return this.openFields.some(({ result }) => result?.isContents);
  }

  /** The link of the innermost field that is one. */
  get fieldLink(): Link | undefined {
    return this.openFields.findLast(({ result }) => result?.link)?.result?.link;
  }
}
