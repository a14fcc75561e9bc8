// The document that a viewer shows. Documents that the viewer loaded die with it or
// with their successor; a borrowed one stays its lender's.

export interface ViewerDocument {
  destroy(): void;
}

export class DocumentOwner<Shown extends ViewerDocument> {
  readonly #viewerName: string;
  readonly #borrowed: Shown | undefined;
  #current: Shown | undefined;
  #latest = 0;
  #isClosed = false;

  constructor(viewerName: string, borrowed?: Shown) {
    this.#viewerName = viewerName;
    this.#borrowed = borrowed;
    this.#current = borrowed;
  }

  get current(): Shown | undefined {
    return this.#current;
  }

  /**
   * The new document once it is the current one, or nothing when a later call has
   * overtaken this one. `beforeReplace` gets the document that is about to go.
   */
  async replace(
    acquire: () => Promise<Shown>,
    beforeReplace: (previous: Shown | undefined) => void,
  ): Promise<Shown | undefined> {
    if (this.#isClosed) throw new Error(`${this.#viewerName} is destroyed`);
    const turn = ++this.#latest;
    let next: Shown;
    try {
      next = await acquire();
    } catch (error) {
      if (turn !== this.#latest) return undefined;
      throw error;
    }
    if (turn !== this.#latest) {
      next.destroy();
      return undefined;
    }
    const previous = this.#current;
    beforeReplace(previous);
    this.#current = next;
    this.#release(previous);
    return next;
  }

  close(): void {
    this.#isClosed = true;
    this.#latest++;
    const last = this.#current;
    this.#current = undefined;
    this.#release(last);
  }

  #release(document: Shown | undefined): void {
    if (document !== this.#borrowed) document?.destroy();
  }
}
