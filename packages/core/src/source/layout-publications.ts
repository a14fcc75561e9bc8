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

type Listener<Publication> = (publication: Publication) => void;

export class LayoutPublications<Publication extends LayoutPublication> {
  readonly #listeners = new Set<Listener<Publication>>();
  readonly #begin = Promise.withResolvers<void>();
  readonly #end = Promise.withResolvers<void>();

  constructor() {
    // Not everybody waits, and a failure is published as well.
    this.#begin.promise.catch(() => {});
    this.#end.promise.catch(() => {});
  }

  /** Settles with the first publication, and fails when that is a failure. */
  get begun(): Promise<void> {
    return this.#begin.promise;
  }

  /** Settles when the layout is complete, has failed, or is no longer wanted. */
  get ended(): Promise<void> {
    return this.#end.promise;
  }

  publish(publication: Publication): void {
    const { complete, error } = publication;
    if (error) {
      this.#begin.reject(error);
      this.#end.reject(error);
    } else {
      this.#begin.resolve();
      if (complete) this.#end.resolve();
    }
    for (const listener of [...this.#listeners]) listener(publication);
  }

  /** What a listener throws goes to `onError`. */
  subscribe(listener: Listener<Publication>, onError: (error: Error) => void): () => void {
    const tell = (publication: Publication) => {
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

/** Tells the listener of the present state first, which the snapshot gives. */
export function subscribeLayoutPublications<Publication extends LayoutPublication>(
  document: { readonly publications: LayoutPublications<Publication> },
  snapshot: () => Publication,
  listener: Listener<Publication>,
  onError: (error: Error) => void,
): () => void {
  const unsubscribe = document.publications.subscribe(listener, onError);
  listener(snapshot());
  return unsubscribe;
}
