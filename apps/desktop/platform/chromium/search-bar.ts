// The browser's own search bar, which people open for a PDF or a page in a view. It lies over the
// window until somebody closes it, also over what comes after that view.

export class SearchBar {
  #isOpen = false;
  #closing: Promise<unknown> = Promise.resolve();

  readonly #pressEscape: () => Promise<unknown>;

  constructor(pressEscape: () => Promise<unknown>) {
    this.#pressEscape = pressEscape;
  }

  opened(): void {
    this.#isOpen = true;
  }

  /**
   * Called when what it searches leaves the screen. Somebody may have closed it by then, and the
   * same key stops all that is loading: so it waits for what `isLoading`, and whatever opens next
   * waits for `closed`.
   */
  close(isLoading: Promise<unknown>): void {
    if (!this.#isOpen) return;
    this.#isOpen = false;
    this.#closing = isLoading.then(this.#pressEscape).catch(() => undefined);
  }

  get closed(): Promise<unknown> {
    return this.#closing;
  }
}
