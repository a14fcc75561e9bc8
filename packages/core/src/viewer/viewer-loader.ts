// Loads a document into a scrolling viewer: the old document stays until the new one is
// there, and a later load overtakes an earlier one, which then ends without a word.

import { asError } from "../errors/coded-errors.ts";
import type { DocumentOwner, ViewerDocument } from "./document-owner.ts";

export interface ViewerLoaderHooks<Source, Shown extends ViewerDocument> {
  /** The viewer's, for its messages. */
  readonly name: string;
  readonly owner: DocumentOwner<Shown>;
  /** The message of a viewer whose document is lent, and which loads no other. */
  readonly borrowedMessage?: string | undefined;
  destroyed(): boolean;
  /** The signal is aborted when a later load begins. */
  acquire(source: Source, signal: AbortSignal): Promise<Shown>;
  /** Lets go of everything that belongs to the document that is about to be replaced. */
  beforeReplace(previous: Shown | undefined): void;
  afterReplace(document: Shown): void;
  /** Ends when everything in sight is painted. */
  mountOpeningWindow(): Promise<unknown>;
  selectionChanged(): void;
}

export class ViewerLoader<Source, Shown extends ViewerDocument> {
  readonly #hooks: ViewerLoaderHooks<Source, Shown>;
  #latest: AbortController | undefined;

  constructor(hooks: ViewerLoaderHooks<Source, Shown>) {
    this.#hooks = hooks;
  }

  async load(source: Source): Promise<void> {
    const hooks = this.#hooks;
    this.#assertAlive();
    if (hooks.borrowedMessage !== undefined) throw new Error(hooks.borrowedMessage);

    this.#latest?.abort();
    this.#latest = new AbortController();
    const { signal } = this.#latest;
    let isReplaced = false;
    try {
      const document = await hooks.owner.replace(
        () => hooks.acquire(source, signal),
        (previous) => {
          isReplaced = true;
          hooks.beforeReplace(previous);
        },
      );
      this.#assertAlive();
      if (!document) return;
      hooks.afterReplace(document);
      await hooks.mountOpeningWindow();
      this.#assertAlive();
    } catch (error) {
      this.#assertAlive();
      if (!signal.aborted) throw asError(error);
    } finally {
      if (isReplaced && !signal.aborted && !hooks.destroyed()) hooks.selectionChanged();
    }
  }

  #assertAlive(): void {
    if (this.#hooks.destroyed()) throw new Error(`${this.#hooks.name} is destroyed`);
  }
}
