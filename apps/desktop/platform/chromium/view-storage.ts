// What sites have stored in the views of one document. All its views share that, whichever
// site they embed: the key of one of them tells those of all. The next view finds none of it.

import type { DevToolsSession } from "./devtools.ts";

export class ViewStorage {
  /** What follows the site in a storage key. */
  #partition: string | undefined;
  readonly #left = new Set<string>();
  #closing: Promise<unknown> = Promise.resolve();

  readonly #clear: (storageKey: string) => Promise<unknown>;

  constructor(clear: (storageKey: string) => Promise<unknown>) {
    this.#clear = clear;
  }

  /** Called as soon as a view shows something. One that has broken can't tell any more. */
  async learn(view: DevToolsSession, frameId: string): Promise<void> {
    try {
      const { storageKey } = await view.call("Storage.getStorageKey", { frameId });
      this.#partition = storageKey.replace(/^https:\/\/[^/]*/, "");
    } catch {
      // Another one of them has told, or will.
    }
  }

  /** A view closes, whose frame can answer for the last time. */
  leave(view: DevToolsSession, frameId: string, origins: Iterable<string>): void {
    for (const origin of origins) this.#left.add(origin);
    this.#closing = Promise.all([this.#closing, this.learn(view, frameId)]);
  }

  /** Called before another view opens. What fails is tried again before the next one. */
  async empty(): Promise<void> {
    await this.#closing;
    const partition = this.#partition;
    if (partition === undefined) return;
    await Promise.all(
      [...this.#left].map(async (origin) => {
        try {
          await this.#clear(origin + partition);
          this.#left.delete(origin);
        } catch (error) {
          console.warn("[Windows] what a site stored in a view is left:", error);
        }
      }),
    );
  }
}
