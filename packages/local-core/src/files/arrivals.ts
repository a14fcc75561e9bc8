// Files on their way from other computers. The command that names one may come before
// its bytes or after them; whoever sends no bytes for a while is not waited for. What
// nobody has claimed yet lies on the disk of all, so each account may have only so much.

import { randomUUID } from "node:crypto";
import { createWriteStream, rmSync } from "node:fs";
import { statfs } from "node:fs/promises";
import { join } from "node:path";
import type { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import { ATTACHMENT_BYTES_LIMIT } from "@orvane/protocol/records/drafts";
import { deferred } from "../deferred.ts";
import { CoreFailureError, diskTrouble, fail } from "../failure.ts";
import { mostOfAll, mostOfOne } from "../house-rules.ts";

const PATIENCE_MS = 60_000;
const LOOK_EVERY_BYTES = 32 * 1024 ** 2;

/** A file in our folder, whole or not. */
interface Upload {
  readonly accountId: string;
  readonly path: string;
  size: number;
}

interface Arrival {
  readonly accountId: string;
  /** Settles when a whole file is there, or none will be. */
  readonly came: ReturnType<typeof deferred<void>>;
  upload: Upload | undefined;
  /** How many send it: one whose connection broke may do so again. */
  senders: number;
  isOver: boolean;
  timer: NodeJS.Timeout | undefined;
}

export class Arrivals {
  readonly #awaited = new Map<string, Arrival>();
  readonly #uploads = new Set<Upload>();

  readonly #folder: string;

  constructor(folder: string) {
    this.#folder = folder;
  }

  /** Handles are their account's own. */
  #find(accountId: string, handle: string): Arrival {
    const key = `${accountId} ${handle}`;
    const known = this.#awaited.get(key);
    if (known) return known;
    if (this.#of(accountId).length >= mostOfOne.awaitedFiles)
      tooMany(`${mostOfOne.awaitedFiles} files wait`);
    const arrival: Arrival = {
      accountId,
      came: deferred<void>(),
      upload: undefined,
      senders: 0,
      isOver: false,
      timer: undefined,
    };
    // Nobody may be waiting when it fails.
    arrival.came.promise.catch(() => undefined);
    this.#awaited.set(key, arrival);
    this.#wait(key, arrival);
    return arrival;
  }

  #of(accountId: string): readonly Arrival[] {
    return [...this.#awaited.values()].filter((one) => one.accountId === accountId);
  }

  /** Either the bytes or the command come first. This waits for the other. */
  #wait(key: string, arrival: Arrival): void {
    clearTimeout(arrival.timer);
    if (arrival.isOver || arrival.senders > 0) return;
    arrival.timer = setTimeout(() => {
      this.#end(key, arrival);
      arrival.came.reject(new Error("The file did not arrive"));
      this.#drop(arrival.upload);
    }, PATIENCE_MS).unref();
  }

  #end(key: string, arrival: Arrival): void {
    clearTimeout(arrival.timer);
    arrival.isOver = true;
    if (this.#awaited.get(key) === arrival) this.#awaited.delete(key);
  }

  #drop(upload: Upload | undefined): void {
    if (!upload) return;
    this.#uploads.delete(upload);
    rmSync(upload.path, { force: true });
  }

  /** One that is sent again takes the place of the first. */
  async receive(accountId: string, handle: string, bytes: Readable): Promise<void> {
    const key = `${accountId} ${handle}`;
    const senders = this.#of(accountId).reduce((sum, one) => sum + one.senders, 0);
    if (senders >= mostOfOne.filesAtOnce) tooMany(`${mostOfOne.filesAtOnce} files come at once`);
    const arrival = this.#find(accountId, handle);
    const upload = { accountId, path: join(this.#folder, `${randomUUID()}.part`), size: 0 };
    this.#uploads.add(upload);
    clearTimeout(arrival.timer);
    arrival.senders += 1;
    try {
      await pipeline(this.#limited(upload, bytes), createWriteStream(upload.path, { flush: true }));
      this.#drop(arrival.isOver ? upload : arrival.upload);
      if (!arrival.isOver) arrival.upload = upload;
      arrival.came.resolve();
    } catch (error) {
      this.#drop(upload);
      const failure = error instanceof CoreFailureError ? error.failure : diskTrouble(error);
      // A line that broke, and others' files, pass while the message waits: then this one comes again.
      if (!failure || (failure.retryable && failure.code !== "disk_full")) throw error;
      const refusal = new CoreFailureError(failure);
      arrival.came.reject(refusal);
      throw refusal;
    } finally {
      arrival.senders -= 1;
      this.#wait(key, arrival);
    }
  }

  /** The sender stays there to hear why it was too much. */
  async *#limited(upload: Upload, bytes: Readable): AsyncGenerator<Uint8Array> {
    let nextLook = 0;
    for await (const chunk of bytes.iterator({ destroyOnReturn: false })) {
      upload.size += chunk.length;
      if (upload.size > ATTACHMENT_BYTES_LIMIT)
        fail("validation", "file_too_large", `A file has at most ${ATTACHMENT_BYTES_LIMIT} bytes`);
      if (this.#unclaimedBytes(upload.accountId) > mostOfOne.unclaimedFileBytes)
        tooMany(`${mostOfOne.unclaimedFileBytes} bytes wait`);
      if (upload.size >= nextLook) {
        nextLook = upload.size + LOOK_EVERY_BYTES;
        await this.#requireRoom();
      }
      yield chunk;
    }
  }

  #unclaimedBytes(accountId: string): number {
    let sum = 0;
    for (const upload of this.#uploads) if (upload.accountId === accountId) sum += upload.size;
    return sum;
  }

  async #requireRoom(): Promise<void> {
    const { bavail, bsize } = await statfs(this.#folder);
    if (bavail * bsize > mostOfAll.freeBytes) return;
    fail("internal", "disk_full", "The disk has no more room for files", true);
  }

  async take<T>(accountId: string, handle: string, keep: (path: string) => Promise<T>): Promise<T> {
    const arrival = this.#find(accountId, handle);
    await arrival.came.promise.finally(() => this.#end(`${accountId} ${handle}`, arrival));
    const { upload } = arrival;
    try {
      return await keep(upload?.path ?? "");
    } finally {
      this.#drop(upload);
    }
  }
}

function tooMany(limit: string): never {
  return fail("quota", "too_many_attachments", `Of one account, at most ${limit}`, true);
}
