// Stored files for the pages, whole or by range, read chunk by chunk.

import { randomUUID } from "node:crypto";
import type { ReadStream } from "node:fs";
import type { FileStore } from "./files.ts";

/** Text previews of larger files would only freeze a page. */
const TEXT_LIMIT = 5 * 1024 * 1024;

export interface MediaAnswer {
  readonly status: number;
  readonly contentType: string;
  readonly contentRange?: string;
  readonly acceptRanges?: string;
  readonly contentLength?: number;
  readonly body?: Uint8Array;
  /**
   * By this the caller reads or closes the stream. Refusals carry none, as nothing was opened for
   * them.
   */
  readonly streamId?: string;
}

export class MediaStreams {
  /**
   * An entry stays from fetch until its chunks have run out or close is called. The iterator is
   * kept beside the stream because each read continues where the last one stopped.
   */
  private readonly open = new Map<
    string,
    { stream: ReadStream; chunks: AsyncIterator<Uint8Array> }
  >();

  /**
   * The account is asked for at each fetch, not once, so an answer follows whoever is signed in by
   * then.
   */
  constructor(
    private readonly files: FileStore,
    private readonly accountId: () => string | undefined,
  ) {}

  async fetch(mediaPath: string, range: string | null): Promise<MediaAnswer> {
    const accountId = this.accountId();
    const file = accountId === undefined ? undefined : this.files.find(mediaPath, accountId);
    // No account, an unknown file and one whose bytes are gone all get the same 404.
    if (!file || !this.files.exists(file)) return { status: 404, contentType: "text/plain" };
    if (mediaPath.includes("mode=text") && file.size > TEXT_LIMIT)
      return { status: 413, contentType: "text/plain" };

    const part = range === null ? undefined : parseRange(range, file.size);
    // Answered before a stream is opened, so there is nothing to close. The size in the header
    // tells the asker which ranges exist.
    if (part === "outside") {
      return { status: 416, contentType: "text/plain", contentRange: `bytes */${file.size}` };
    }
    const facts = { contentType: file.mime_type, acceptRanges: "bytes" };
    const streamId = randomUUID();
    const stream = this.files.read(file, part);
    this.open.set(streamId, { stream, chunks: stream[Symbol.asyncIterator]() });
    if (!part) return { status: 200, ...facts, contentLength: file.size, streamId };
    // Both ends are included, hence the 1 in the length: 0-99 are 100 bytes.
    const contentRange = `bytes ${part.start}-${part.end}/${file.size}`;
    return {
      status: 206,
      ...facts,
      contentRange,
      contentLength: part.end - part.start + 1,
      streamId,
    };
  }

  /**
   * Gives one chunk per call, and null at the end or for an id that isn't open.
   */
  async read(streamId: string): Promise<Uint8Array | null> {
    const next = await this.open.get(streamId)?.chunks.next();
    if (next && !next.done) return next.value;
    this.open.delete(streamId);
    return null;
  }

  /**
   * For readers that stop early: destroying the stream ends the reading of the file. An id that is
   * already gone does nothing.
   */
  close(streamId: string): void {
    this.open.get(streamId)?.stream.destroy();
    this.open.delete(streamId);
  }
}

/**
 * Undefined means the whole file, also for text that doesn't parse, such as several ranges at
 * once. "outside" means a range that the file cannot fill.
 */
function parseRange(
  text: string,
  size: number,
): { start: number; end: number } | "outside" | undefined {
  const [, first = "", last = ""] = /^bytes=(\d*)-(\d*)$/.exec(text.trim()) ?? [];
  if (first === "" && last === "") return undefined;
  // Without a first number, the last one counts from the end: of 1000 bytes, "bytes=-200" gives
  // 800 to 999, and "bytes=-5000" starts at 0.
  const start = first === "" ? Math.max(0, size - Number(last)) : Number(first);
  // An end past the file is cut to its last byte: "bytes=900-5000" of 1000 gives 900 to 999.
  const end = first === "" || last === "" ? size - 1 : Math.min(Number(last), size - 1);
  // An empty file has no byte to start at, so each range that parses is outside it. So is
  // "bytes=-0", which starts at the size itself.
  return start > end || start >= size ? "outside" : { start, end };
}
