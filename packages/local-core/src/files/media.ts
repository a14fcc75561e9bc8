// Stored files for the pages, whole or by range, read chunk by chunk.

import { randomUUID } from "node:crypto";
import { Readable } from "node:stream";
import { copyNameIn, type FileStore } from "./file-store.ts";

/** A preview holds the whole text in memory, twice. */
const TEXT_LIMIT = 64 * 1024 * 1024;

export interface MediaAnswer {
  readonly status: number;
  readonly contentType: string;
  readonly contentRange?: string;
  readonly acceptRanges?: string;
  readonly contentLength?: number;
  readonly streamId?: string;
  /** There is no copy yet of the width that was asked for. Whoever makes one gives it back for this. */
  readonly copyPlace?: CopyPlace;
}

export interface CopyPlace {
  /** At a service; undefined for a file of this computer. */
  readonly account?: string;
  readonly name: string;
}

/** Copies of photos are JPEGs, and those of other pictures WebPs. */
export const copyType = (copy: Uint8Array) => (copy[0] === 0xff ? "image/jpeg" : "image/webp");

/** A file that comes from a service, chunk by chunk as well. */
export interface ForeignMedia extends Omit<MediaAnswer, "streamId"> {
  readonly chunks: Readable;
}

interface OpenStream {
  readonly file: Readable;
  readonly chunks: AsyncIterator<Uint8Array>;
}

export class MediaStreams {
  readonly #open = new Map<string, OpenStream>();

  readonly #files: FileStore;

  constructor(files: FileStore) {
    this.#files = files;
  }

  fetch(mediaPath: string, range: string | null, accountId: string | undefined): MediaAnswer {
    const file = accountId === undefined ? undefined : this.#files.find(mediaPath, accountId);
    if (!file) return refusal(404);
    const [, query = ""] = mediaPath.split("?", 2);
    if (new URLSearchParams(query).get("mode") === "text" && file.size > TEXT_LIMIT)
      return refusal(413);

    const name = copyNameIn(mediaPath);
    const copy = name && this.#files.smallerNamed(name);
    if (copy) {
      const streamId = this.add(Readable.from([copy]));
      return { status: 200, contentType: copyType(copy), contentLength: copy.length, streamId };
    }
    const { part, ...facts } = shareOf(file.size, range);
    if (facts.status === 416) return { ...refusal(416), ...facts };
    const isBareText = /^text\/[\w.+-]+$/.test(file.mime_type);
    return {
      ...facts,
      contentType: isBareText ? `${file.mime_type}; charset=utf-8` : file.mime_type,
      streamId: this.add(this.#files.read(file, part)),
      ...(name && { copyPlace: { name } }),
    };
  }

  /** The answer is the name by which the stream is read. */
  add(stream: Readable): string {
    // A file that vanishes meanwhile would end the process if nobody listened.
    stream.on("error", (error) => console.warn("[Core] a file could not be read:", error.message));
    const streamId = randomUUID();
    this.#open.set(streamId, { file: stream, chunks: stream[Symbol.asyncIterator]() });
    return streamId;
  }

  async read(streamId: string): Promise<Uint8Array | null> {
    let next: IteratorResult<Uint8Array> | undefined;
    try {
      next = await this.#open.get(streamId)?.chunks.next();
    } finally {
      if (!next || next.done) this.#open.delete(streamId);
    }
    return next && !next.done ? next.value : null;
  }

  close(streamId: string): void {
    this.#open.get(streamId)?.file.destroy();
    this.#open.delete(streamId);
  }

  closeAll(): void {
    for (const streamId of [...this.#open.keys()]) this.close(streamId);
  }
}

function refusal(status: number): MediaAnswer {
  return { status, contentType: "text/plain" };
}

interface Share extends Omit<MediaAnswer, "contentType" | "streamId"> {
  /** Absent for the whole. */
  readonly part?: { readonly start: number; readonly end: number };
}

/** How much of a file somebody gets who asks like this. */
export function shareOf(size: number, range: string | null): Share {
  const part = range === null ? undefined : parseRange(range, size);
  if (part === "outside") return { status: 416, contentRange: `bytes */${size}` };
  if (!part) return { status: 200, acceptRanges: "bytes", contentLength: size };
  const { start, end } = part;
  return {
    status: 206,
    acceptRanges: "bytes",
    contentRange: `bytes ${start}-${end}/${size}`,
    contentLength: end - start + 1,
    part,
  };
}

function parseRange(
  text: string,
  size: number,
): { readonly start: number; readonly end: number } | "outside" | undefined {
  const [, first = "", last = ""] = /^bytes=(\d*)-(\d*)$/.exec(text.trim()) ?? [];
  if (first === "" && last === "") return undefined;
  const start = first === "" ? Math.max(0, size - Number(last)) : Number(first);
  const end = first === "" || last === "" ? size - 1 : Math.min(Number(last), size - 1);
  return start > end || start >= size ? "outside" : { start, end };
}
