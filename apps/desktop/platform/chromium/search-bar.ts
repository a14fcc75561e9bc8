// The browser's own search bar, which people open for a PDF or a page in a view. It lies over the
// window until somebody closes it, also over what comes after that view.

export class SearchBar {
  #isOpen = false;
  #closing: Promise<unknown> = Promise.resolve();

  readonly #press: (key: Readonly<Record<string, unknown>>) => Promise<unknown>;

  constructor(press: (key: Readonly<Record<string, unknown>>) => Promise<unknown>) {
    this.#press = press;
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
    const close = async () => {
      await isLoading;
      // Pages know keys by their names, and the browser its own by the number. It hears only those
      // that have a native one, too: any other ends with the page.
      const codes = { windowsVirtualKeyCode: ESCAPE, nativeVirtualKeyCode: ESCAPE };
      const key = { key: "Unidentified", ...codes };
      await this.#press({ type: "rawKeyDown", ...key });
      await this.#press({ type: "keyUp", ...key });
    };
    this.#closing = close().catch(() => undefined);
  }

  get closed(): Promise<unknown> {
    return this.#closing;
  }
}

const ESCAPE = 27;
