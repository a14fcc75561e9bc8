// The numbers of footnotes or endnotes, and the pages that they were last seen on, which
// decide them where numbering begins anew on each page.

export interface NoteNumberingSettings {
  readonly format: string;
  readonly start: number;
  readonly restart: "continuous" | "eachSect" | "eachPage";
}

/** All by note id. */
export interface NoteNumbers {
  /** -1 for a note with a mark of its own. */
  readonly values: ReadonlyMap<string, number>;
  readonly formats: ReadonlyMap<string, string>;
  readonly eachPageValues: ReadonlyMap<string, number>;
}

export interface NoteNumberingFeedback {
  readonly pages: ReadonlyMap<string, number>;
  readonly pinnedNumbers: ReadonlyMap<string, number>;
}
