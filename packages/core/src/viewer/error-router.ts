// Every failure of a viewer reaches one place: the caller whose promise it rejects,
// or else the `onError` option, or else the console.

import { asError } from "../errors/coded-errors.ts";

export class ErrorRouter {
  readonly #viewerName: string;
  readonly #onError: ((error: Error) => void) | undefined;
  readonly #handedOver = new WeakSet<Error>();
  /** Callers that wait for the layout, and will hear of its failure that way. */
  #layoutWaits = 0;
  #isClosed = false;

  constructor(viewerName: string, onError: ((error: Error) => void) | undefined) {
    this.#viewerName = viewerName;
    this.#onError = onError;
  }

  report(failure: unknown): void {
    const error = asError(failure);
    if (this.#isClosed || this.#handedOver.has(error)) return;
    if (this.#onError) this.#onError(error);
    else console.error(`[ooxml] ${this.#viewerName}:`, error);
  }

  /** A failed layout, unless the viewer's user hears of it through a layout callback. */
  reportBackground(failure: unknown, hasLayoutListener: boolean): void {
    if (!hasLayoutListener && this.#layoutWaits === 0) this.report(failure);
  }

  /** Runs a step of a public call; its failure is the caller's alone. */
  async ownAwaitable<Result>(task: () => Promise<Result>): Promise<Result> {
    try {
      return await task();
    } catch (failure) {
      const error = asError(failure);
      this.#handedOver.add(error);
      throw error;
    }
  }

  /** Runs a wait for the layout on behalf of a public call. */
  async ownBackgroundLifecycle<Result>(task: () => Promise<Result>): Promise<Result> {
    this.#layoutWaits++;
    try {
      return await this.ownAwaitable(task);
    } finally {
      this.#layoutWaits--;
    }
  }

  close(): void {
    this.#isClosed = true;
  }
}
