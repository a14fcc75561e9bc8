// Looks for words in a file. The field takes the place of the bar's buttons, and gives the
// focus back where it was. It opens before its file is there, and looks once that has come.

/** What the field asks of a viewer. */
export interface SearchedViewer {
  findText(words: string): Promise<{ readonly length: number }>;
  findNext(): Promise<{ readonly matchIndex: number } | undefined>;
  findPrev(): Promise<{ readonly matchIndex: number } | undefined>;
  clearFind(): void;
}

/** What stands in the form, in its order. */
type FieldParts = [HTMLInputElement, HTMLElement, HTMLElement, HTMLElement, HTMLElement];

/** The search waits this long, since people go on typing. */
const TYPING_MS = 200;

export class FindField {
  #viewer: SearchedViewer | undefined;
  #returnTo: Element | null = null;
  #timer: ReturnType<typeof setTimeout> | undefined;
  /** The number of matches of the search that was begun last. Nobody knows it if that fails. */
  #found: Promise<number | undefined> = Promise.resolve(0);
  #searched = "";
  readonly #listeners = new AbortController();

  readonly #form: HTMLFormElement;
  readonly #words: HTMLInputElement;
  readonly #count: HTMLElement;
  readonly #controls: HTMLElement | undefined;

  /** Keys count that are pressed `around` the form, which stands in for the `controls`. */
  constructor(form: HTMLFormElement, around: GlobalEventHandlers, controls?: HTMLElement) {
    const [words, count, previous, next, close] = form.elements as unknown as FieldParts;
    this.#form = form;
    this.#words = words;
    this.#count = count;
    this.#controls = controls;
    const { signal } = this.#listeners;
    const onType = () => {
      clearTimeout(this.#timer);
      this.#timer = setTimeout(() => this.step(1), TYPING_MS);
    };
    const onKey = (event: KeyboardEvent) => {
      // Keys that choose among the signs of a language are the system's.
      if (event.isComposing || event.defaultPrevented) return;
      if (this.#onKey(event)) event.preventDefault();
    };
    words.addEventListener("input", onType, { signal });
    form.addEventListener("submit", (event) => event.preventDefault(), { signal });
    previous.addEventListener("click", () => this.step(-1), { signal });
    next.addEventListener("click", () => this.step(1), { signal });
    close.addEventListener("click", () => this.close(), { signal });
    around.addEventListener("keydown", onKey, { signal });
  }

  /** What is looked through from now on; undefined until another file is there. */
  search(viewer: SearchedViewer | undefined): void {
    this.#viewer = viewer;
    this.#searched = "";
    if (this.#controls) this.#controls.hidden = !viewer || !this.#form.hidden;
    if (viewer && !this.#form.hidden) this.step(1);
  }

  open(): void {
    if (this.#form.hidden) this.#returnTo = document.activeElement;
    if (this.#controls) this.#controls.hidden = true;
    this.#form.hidden = false;
    this.#words.focus();
    this.#words.select();
  }

  close(): void {
    if (this.#form.hidden) return;
    clearTimeout(this.#timer);
    this.#viewer?.clearFind();
    this.#searched = "";
    this.#count.textContent = "";
    this.#form.hidden = true;
    if (this.#controls) this.#controls.hidden = !this.#viewer;
    if (this.#returnTo instanceof HTMLElement) this.#returnTo.focus({ preventScroll: true });
  }

  /** Nothing is left to be searched. */
  destroy(): void {
    this.#listeners.abort();
    this.close();
  }

  /** False for a key that means nothing here. */
  #onKey({ key, shiftKey, altKey, ctrlKey, metaKey, target }: KeyboardEvent): boolean {
    const isChord = ctrlKey !== metaKey && !altKey;
    const letter = isChord ? key.toLowerCase() : "";
    if (letter === "f" && !shiftKey) {
      this.open();
      return true;
    }
    if (this.#form.hidden) return false;
    if (key === "Escape") {
      this.close();
      return true;
    }
    if (letter === "g" || key === "F3" || (key === "Enter" && target === this.#words)) {
      this.step(shiftKey ? -1 : 1);
      return true;
    }
    return false;
  }

  /**
   * Goes to the next match. If the words are others than before, that is the first from
   * here on.
   */
  step(way: 1 | -1): void {
    clearTimeout(this.#timer);
    const viewer = this.#viewer;
    if (viewer) void this.#look(viewer, way);
    else this.#count.textContent = this.#words.value === "" ? "" : "…";
  }

  async #look(viewer: SearchedViewer, way: 1 | -1): Promise<void> {
    const { value } = this.#words;
    if (value !== this.#searched) {
      this.#searched = value;
      this.#count.textContent = value === "" ? "" : "…";
      this.#found = viewer.findText(value).then(({ length }) => length);
    }
    const search = this.#found;
    const found = await search.catch((error) => {
      console.warn("[Files] a file can't be searched:", error);
      return undefined;
    });
    if (search !== this.#found || this.#searched === "") return;
    if (found === undefined) {
      this.#count.textContent = "–";
      return;
    }
    const match = await (way > 0 ? viewer.findNext() : viewer.findPrev());
    this.#count.textContent = `${match ? match.matchIndex + 1 : 0} / ${found}`;
  }
}
