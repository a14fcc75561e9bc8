// The numbers of notes as the text shows them. Footnotes that begin anew on each page get
// theirs while the pages are filled: one that no page has is taken to stand on this one.

export interface NoteNumberingSettings {
  /** A pattern of the document's own begins with "custom:". */
  readonly format: string;
  readonly start: number;
  readonly restart: "continuous" | "eachSect" | "eachPage";
}

/** Notes are known by their kind and id, with a colon between them. */
export interface NoteNumbers {
  /** -1 for a note with a mark of its own. */
  readonly values: ReadonlyMap<string, number>;
  readonly formats: ReadonlyMap<string, string>;
  /** Footnotes that count by page, in the order of the text. */
  readonly byPage: readonly string[];
}

export type NumberOfNote = Pick<ReadonlyMap<string, number>, "get">;

/** The page on which the text first refers to each footnote. */
export type NotePages = ReadonlyMap<string, number>;

export function numbersOnPage(
  { values, byPage }: NoteNumbers,
  notePages: NotePages,
  pageIndex: number,
): NumberOfNote {
  if (byPage.length === 0) return values;
  const places = placesOf(byPage);
  const pageOf = (id: string | undefined) =>
    id === undefined ? Number.NaN : Math.min(notePages.get(id) ?? pageIndex, pageIndex);
  return {
    get: (key) => {
      const place = places.get(key);
      if (place === undefined) return values.get(key);
      const page = pageOf(byPage[place]);
      let first = place;
      while (pageOf(byPage[first - 1]) === page) first -= 1;
      return place - first + 1;
    },
  };
}

const known = new WeakMap<readonly string[], ReadonlyMap<string, number>>();

function placesOf(byPage: readonly string[]): ReadonlyMap<string, number> {
  const before = known.get(byPage);
  if (before) return before;
  const places = new Map(byPage.map((id, place) => [`footnote:${id}`, place]));
  known.set(byPage, places);
  return places;
}
