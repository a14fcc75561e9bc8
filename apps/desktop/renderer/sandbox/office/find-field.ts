// Looks for words in a document. The field takes the place of the bar's buttons, and gives the
// focus back where it was.

/** What the field asks of a viewer. */
export interface SearchedViewer {
  findText(words: string): Promise<readonly unknown[]>;
  findNext(): Promise<{ readonly matchIndex: number } | undefined>;
  findPrev(): Promise<{ readonly matchIndex: number } | undefined>;
  clearFind(): void;
}

interface FindParts {
  /** The form holds all the other parts. */
  readonly form: HTMLFormElement;
  readonly words: HTMLInputElement;
  readonly count: HTMLElement;
  readonly previous: HTMLElement;
  readonly next: HTMLElement;
  readonly close: HTMLElement;
  /** What the form stands in for, if there is anything. */
  readonly controls?: HTMLElement;
}

/** The search waits this long, since people go on typing. */
const TYPING_MS = 200;

export class FindField {
  readonly #viewer: SearchedViewer;
  readonly #parts: FindParts;
  #returnTo: Element | null = null;
  #timer: ReturnType<typeof setTimeout> | undefined;
  /** The number of matches of the search that was begun last. Nobody knows it if that fails. */
  #found: Promise<number | undefined> = Promise.resolve(0);
  #searched = "";

  constructor(viewer: SearchedViewer, parts: FindParts) {
    this.#viewer = viewer;
    this.#parts = parts;
    const { form, words, previous, next, close } = parts;
    words.addEventListener("input", () => {
      clearTimeout(this.#timer);
      this.#timer = setTimeout(() => void this.#step(1), TYPING_MS);
    });
    form.addEventListener("submit", (event) => event.preventDefault());
    previous.addEventListener("click", () => void this.#step(-1));
    next.addEventListener("click", () => void this.#step(1));
    close.addEventListener("click", () => this.close());
    document.addEventListener("keydown", (event) => {
      // Keys that choose among the signs of a language are the system's.
      if (event.isComposing || event.defaultPrevented) return;
      if (this.#onKey(event)) event.preventDefault();
    });
  }

  open(): void {
    const { form, words, controls } = this.#parts;
    if (form.hidden) this.#returnTo = document.activeElement;
    if (controls) controls.hidden = true;
    form.hidden = false;
    words.focus();
    words.select();
  }

  close(): void {
    const { form, controls, count } = this.#parts;
    clearTimeout(this.#timer);
    this.#viewer.clearFind();
    this.#searched = "";
    count.textContent = "";
    form.hidden = true;
    if (controls) controls.hidden = false;
    if (this.#returnTo instanceof HTMLElement) this.#returnTo.focus({ preventScroll: true });
  }

  /** False for a key that means nothing here. */
  #onKey({ key, shiftKey, altKey, ctrlKey, metaKey, target }: KeyboardEvent): boolean {
    const { form, words } = this.#parts;
    const isChord = ctrlKey !== metaKey && !altKey;
    const letter = isChord ? key.toLowerCase() : "";
    if (letter === "f" && !shiftKey) {
      this.open();
      return true;
    }
    if (form.hidden) return false;
    if (key === "Escape") {
      this.close();
      return true;
    }
    if (letter === "g" || key === "F3" || (key === "Enter" && target === words)) {
      void this.#step(shiftKey ? -1 : 1);
      return true;
    }
    return false;
  }

  /**
   * Goes to the next match. If the words are others than before, that is the first from
   * here on.
   */
  async #step(way: 1 | -1): Promise<void> {
    clearTimeout(this.#timer);
    const { words, count } = this.#parts;
    const { value } = words;
    if (value !== this.#searched) {
      this.#searched = value;
      count.textContent = value === "" ? "" : "…";
      this.#found = this.#viewer.findText(value).then(({ length }) => length);
    }
    const search = this.#found;
    const found = await search.catch((error) => {
      console.warn("[OfficeSandbox] the document can't be searched:", error);
      return undefined;
    });
    if (search !== this.#found || this.#searched === "") return;
    if (found === undefined) {
      count.textContent = "–";
      return;
    }
    const match = await (way > 0 ? this.#viewer.findNext() : this.#viewer.findPrev());
    count.textContent = `${match ? match.matchIndex + 1 : 0} / ${found}`;
  }
}
