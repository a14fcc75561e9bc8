// Files on their way from other computers. The command that names one may come before
// its bytes or after them; whoever sends no bytes for a while is not waited for.

import { randomUUID } from "node:crypto";
import { createWriteStream, rmSync } from "node:fs";
import { join } from "node:path";
import type { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import { ATTACHMENT_BYTES_LIMIT } from "@orvane/protocol/records/drafts";
import { deferred } from "../deferred.ts";
import { fail } from "../failure.ts";

const PATIENCE_MS = 60_000;

interface Arrival {
  readonly path: Promise<string>;
  readonly end: (path: string) => void;
  /** Begins the wait for whoever is to come next, the bytes or the command. */
  readonly wait: () => void;
  readonly stopWaiting: () => void;
}

export class Arrivals {
  readonly #awaited = new Map<string, Arrival>();

  readonly #folder: string;

  constructor(folder: string) {
    this.#folder = folder;
  }

  /** Handles are their account's own. */
  #find(accountId: string, handle: string): Arrival {
    const key = `${accountId} ${handle}`;
    const known = this.#awaited.get(key);
    if (known) return known;
    const { promise, resolve, reject } = deferred<string>();
    // Nobody may be waiting when it fails.
    promise.catch(() => undefined);
    let timer: NodeJS.Timeout | undefined;
    const giveUp = () => {
      this.#awaited.delete(key);
      reject(new Error("The file did not arrive"));
      promise.then((path) => rmSync(path, { force: true })).catch(() => undefined);
    };
    const arrival: Arrival = {
      path: promise,
      end: resolve,
      wait() {
        clearTimeout(timer);
        timer = setTimeout(giveUp, PATIENCE_MS).unref();
      },
      stopWaiting: () => clearTimeout(timer),
    };
    this.#awaited.set(key, arrival);
    arrival.wait();
    return arrival;
  }

  async receive(accountId: string, handle: string, bytes: Readable): Promise<void> {
    const arrival = this.#find(accountId, handle);
    arrival.stopWaiting();
    const path = join(this.#folder, `${randomUUID()}.part`);
    try {
      await pipeline(bytes, limited, createWriteStream(path, { flush: true }));
      arrival.end(path);
    } catch (error) {
      // The connection may have broken, and the file come again.
      rmSync(path, { force: true });
      throw error;
    } finally {
      arrival.wait();
    }
  }

  async take<T>(accountId: string, handle: string, keep: (path: string) => Promise<T>): Promise<T> {
    const arrival = this.#find(accountId, handle);
    const path = await arrival.path;
    arrival.stopWaiting();
    try {
      return await keep(path);
    } finally {
      this.#awaited.delete(`${accountId} ${handle}`);
      rmSync(path, { force: true });
    }
  }
}

async function* limited(bytes: AsyncIterable<Uint8Array>): AsyncGenerator<Uint8Array> {
  let size = 0;
  for await (const chunk of bytes) {
    size += chunk.length;
    if (size > ATTACHMENT_BYTES_LIMIT)
      fail("validation", "file_too_large", "The file is too large");
    yield chunk;
  }
}
