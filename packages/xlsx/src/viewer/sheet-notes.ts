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

type Subject = "rows" | "hidden" | "pivot" | "match";

export class SheetNotes {
  readonly #texts: SheetNoteTexts;
  readonly #show: (text: string) => void;
  readonly #said = new Map<Subject, string>();

  constructor(texts: Partial<SheetNoteTexts> | undefined, show: (text: string) => void) {
    this.#texts = { ...englishNotes, ...texts };
    this.#show = show;
  }

  /** One note about each subject. Without a text there is none. */
  say(
    subject: Subject,
    text?: keyof SheetNoteTexts,
    values: Readonly<Record<string, string>> = {},
  ): void {
    if (text) this.#said.set(subject, this.textOf(text, values));
    else if (!this.#said.delete(subject)) return;
    this.#show([...this.#said.values()].join(" "));
  }

  textOf(text: keyof SheetNoteTexts, values: Readonly<Record<string, string>>): string {
    return this.#texts[text].replace(/\{(\w+)\}/g, (_, name) => values[name] ?? "");
  }
}
