// A document can be shown before all of it is laid out. Its viewers follow here how far
// it has come, until it is complete or has failed.

import { asError } from "../errors/coded-errors.ts";

export interface LayoutPublication {
  /** Whether the number of pages, slides or sheets is final. */
  readonly exact: boolean;
  readonly complete: boolean;
  /** Why nothing more will come. */
  readonly error?: Error;
}

type Listener = (publication: LayoutPublication) => void;

export class LayoutPublications {
  readonly #listeners = new Set<Listener>();
  readonly #begin = quietPromise();
  #end = quietPromise();
  #hasEnded = false;

  /** Settles with the first publication, and fails when that is a failure. */
  get begun(): Promise<void> {
    return this.#begin.promise;
  }

  /** Settles when the layout is complete, has failed, or is no longer wanted. */
  get ended(): Promise<void> {
    return this.#end.promise;
  }

  publish(publication: LayoutPublication): void {
    const { complete, error } = publication;
    this.#hasEnded = complete || error !== undefined;
    if (error) {
      this.#begin.reject(error);
      this.#end.reject(error);
    } else {
      this.#begin.resolve();
      if (complete) this.#end.resolve();
    }
    for (const listener of [...this.#listeners]) listener(publication);
  }

  /** The layout begins anew; whoever waits for its end waits for the new one. */
  restart(): void {
    if (this.#hasEnded) this.#end = quietPromise();
    this.#hasEnded = false;
  }

  /** What a listener throws goes to `onError`. */
  subscribe(listener: Listener, onError: (error: Error) => void): () => void {
    const tell = (publication: LayoutPublication) => {
      try {
        listener(publication);
      } catch (error) {
        onError(asError(error));
      }
    };
    this.#listeners.add(tell);
    return () => {
      this.#listeners.delete(tell);
    };
  }

  close(): void {
    this.#listeners.clear();
    this.#begin.resolve();
    this.#end.resolve();
  }
}

/** Not everybody waits, and a failure is published as well. */
function quietPromise(): PromiseWithResolvers<void> {
  const settled = Promise.withResolvers<void>();
  settled.promise.catch(() => {});
  return settled;
}

export interface LayoutCallbacks {
  onLayoutProgress?(progress: { readonly committedUnits: number }): void;
  onLayoutPartial?(partial: { readonly availableUnits: number; readonly exact: boolean }): void;
  /** There is an error when the rest cannot be had. */
  onLayoutComplete?(error?: Error): void;
}

/** Tells whoever loads a document how far it has come. */
export function tellOfLayout(
  document: { readonly publications: LayoutPublications },
  availableUnits: () => number,
  { onLayoutProgress, onLayoutPartial, onLayoutComplete }: LayoutCallbacks,
): void {
  document.publications.subscribe(
    ({ exact, complete, error }) => {
      if (error) return onLayoutComplete?.(error);
      onLayoutProgress?.({ committedUnits: availableUnits() });
      if (complete) onLayoutComplete?.();
      else onLayoutPartial?.({ availableUnits: availableUnits(), exact });
    },
    (error) => console.error("[ooxml] layout callback failed:", error),
  );
}
