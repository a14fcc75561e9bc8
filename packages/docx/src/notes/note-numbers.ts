// The numbers of notes as the text shows them. Where footnotes begin anew on each page,
// only pages that are laid out can tell them: the next pass over the document takes them
// from there.

export interface NoteNumberingSettings {
  /** A pattern of the document's own begins with "custom:". */
  readonly format: string;
  readonly start: number;
  readonly restart: "continuous" | "eachSect" | "eachPage";
}

/** By kind and id, joined by a colon. */
export interface NoteNumbers {
  /** -1 for a note with a mark of its own. */
  readonly values: ReadonlyMap<string, number>;
  readonly formats: ReadonlyMap<string, string>;
}

/** Of each footnote the page on which the text first refers to it. */
export type FootnotePages = ReadonlyMap<string, number>;
