// What is said below the cells about the sheet in sight: what of it isn't there, or can't be seen.

/** Names in braces stand for what is filled in. */
export const englishNotes = {
  cutSheet: "Only rows 1 to {last} of {count} are shown.",
  /** Nobody knows how many there are. */
  endlessSheet: "Only the rows up to {last} are shown.",
  cutCopy: "The rows after {last} are missing in what you copied.",
  filteredRows: "A filter shows {shown} of {count} rows.",
  hiddenRows: "Hidden rows: {count}.",
  hiddenCell: "{cell} is in a hidden row or column.",
  emptyPivot:
    "The pivot table in {cell} was saved without its values. A spreadsheet program works them out when it opens the file.",
};

export type SheetNoteTexts = Readonly<Record<keyof typeof englishNotes, string>>;

/** What is filled in. */
type NoteValues = Readonly<Record<string, string | number>>;

type Subject = "rows" | "hidden" | "pivot" | "match";

export class SheetNotes {
  readonly #texts: SheetNoteTexts;
  readonly #write: (number: number) => string;
  readonly #show: (text: string) => void;
  readonly #said = new Map<Subject, string>();

  /** Numbers are written by the reader's rules, which are asked for once there is something to say. */
  constructor(
    texts: Partial<SheetNoteTexts> | undefined,
    write: (number: number) => string,
    show: (text: string) => void,
  ) {
    this.#texts = { ...englishNotes, ...texts };
    this.#write = write;
    this.#show = show;
  }

  /** One note about each subject. Without a text there is none. */
  say(subject: Subject, text?: keyof SheetNoteTexts, values: NoteValues = {}): void {
    if (text) this.#said.set(subject, this.textOf(text, values));
    else if (!this.#said.delete(subject)) return;
    this.#show([...this.#said.values()].join(" "));
  }

  textOf(text: keyof SheetNoteTexts, values: NoteValues): string {
    return this.#texts[text].replace(/\{(\w+)\}/g, (_, name) => {
      const value = values[name] ?? "";
      return typeof value === "number" ? this.#write(value) : value;
    });
  }
}
