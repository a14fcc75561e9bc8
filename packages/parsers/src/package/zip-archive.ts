// Entries of a ZIP file, inflated one by one when they are asked for. What a file says
// about its sizes is not believed: bytes are counted while they appear, and the work
// stops at the limit.

import type { ResourceUsage } from "@orvane/core/errors/resource-limit-record";
import { Inflate, inflateSync } from "fflate";
import { inflateByBrowser } from "./browser-inflate.ts";
import { GatheredBytes } from "./gathered-bytes.ts";
import { type PackageLimits, ParserLimitError } from "./parser-limits.ts";
import { partNameOfEntry } from "./part-names.ts";
import { compressedBytesOf, readZipDirectory, type ZipEntry } from "./zip-directory.ts";

const MAX_DIRECTORY_BYTES = 16 * 1024 * 1024;
/** Whoever opens a larger file waits for more than its markup. */
const MOST_BYTES_AHEAD = 32 * 1024 * 1024;
/** Whoever wants to look into such a part needn't wait for it. */
const SMALL = 64 * 1024;
/** Of so many parts, most small ones are never read, or late. */
const MANY = 40;
/** Compressed bytes between two looks at the limits; they grow a thousandfold at most. */
const INFLATE_STEP = 64 * 1024;

export class ZipArchive {
  readonly #entries = new Map<string, ZipEntry>();
  readonly #inflatedBytes = new Map<string, number>();
  /** Entries that wait to be read, and go with that. */
  readonly #ahead = new Map<string, Uint8Array<ArrayBuffer>>();
  readonly #declaredBytes: number;
  readonly #entryCount: number;
  #distinctBytes = 0;
  #largestEntryBytes = 0;
  #operationBytes = 0;

  readonly #bytes: Uint8Array;
  readonly #limits: PackageLimits;

  constructor(bytes: Uint8Array, limits: PackageLimits) {
    this.#bytes = bytes;
    this.#limits = limits;
    const entries = readZipDirectory(bytes, {
      maxEntries: limits.maxArchiveEntries,
      maxDirectoryBytes: MAX_DIRECTORY_BYTES * limits.internalLimitScale,
    });
    let declared = 0;
    for (const entry of entries) {
      const name = partNameOfEntry(entry.name);
      // The last of two entries with one name counts.
      if (name !== undefined) this.#entries.set(name, entry);
      declared += entry.declaredBytes;
    }
    this.#entryCount = entries.length;
    this.#declaredBytes = Math.min(declared, Number.MAX_SAFE_INTEGER);
  }

  get names(): Iterable<string> {
    return this.#entries.keys();
  }

  has(name: string): boolean {
    return this.#entries.has(name);
  }

  /** What the file says of an entry. Good for a guess at the time that it takes, no more. */
  declaredBytesOf(name: string): number {
    return this.#entries.get(name)?.declaredBytes ?? 0;
  }

  get usage(): ResourceUsage {
    return {
      archiveEntryCount: this.#entryCount,
      declaredInflatedBytes: this.#declaredBytes,
      largestInflatedEntryBytes: this.#largestEntryBytes,
      distinctInflatedBytes: this.#distinctBytes,
      operationInflatedBytes: this.#operationBytes,
    };
  }

  /** `operationInflatedBytes` starts anew with this. */
  beginOperation(): void {
    this.#operationBytes = 0;
  }

  /**
   * Makes the reading of these entries quick. What can't be inflated, or is too large, is left to
   * whoever reads it, and fails there.
   */
  async inflateAhead(
    isWanted: (name: string) => boolean,
    mostBytes = MOST_BYTES_AHEAD,
  ): Promise<void> {
    const wanted = [...this.#entries].filter(
      ([name, { method, isEncrypted }]) =>
        method === 8 && !isEncrypted && !this.#ahead.has(name) && isWanted(name),
    );
    const entries =
      wanted.length > MANY
        ? wanted.filter(([, { declaredBytes }]) => declaredBytes > SMALL)
        : wanted;
    const declared = entries.reduce((sum, [, { declaredBytes }]) => sum + declaredBytes, 0);
    if (declared > mostBytes) return;
    await Promise.allSettled(
      entries.map(async ([name, entry]) => {
        const compressed = compressedBytesOf(this.#bytes, entry);
        this.#ahead.set(name, await inflateByBrowser(compressed, entry.declaredBytes));
      }),
    );
  }

  /** A short entry, or one that was inflated ahead: whoever reads it finds it as quick as before. */
  peek(name: string): Uint8Array<ArrayBuffer> | undefined {
    const known = this.#ahead.get(name);
    const entry = this.#entries.get(name);
    if (known || entry?.method !== 8 || entry.isEncrypted || entry.declaredBytes > SMALL)
      return known;
    const content = inflateSmall(compressedBytesOf(this.#bytes, entry), entry.declaredBytes);
    if (content) this.#ahead.set(name, content);
    return content;
  }

  /** The array fills its own buffer, so that it can be handed on without a copy. */
  read(name: string): Uint8Array<ArrayBuffer> {
    const entry = this.#entries.get(name);
    if (!entry) throw new Error(`The package has no part ${name}`);
    if (entry.isEncrypted) throw new Error(`${name} is encrypted`);
    const { maxArchiveEntryBytes } = this.#limits;
    if (maxArchiveEntryBytes > 0 && entry.declaredBytes > maxArchiveEntryBytes) {
      const rule = "archive-entry:declared-inflated-bytes";
      throw new ParserLimitError(rule, maxArchiveEntryBytes, entry.declaredBytes, name);
    }
    const compressed = compressedBytesOf(this.#bytes, entry);
    const known = this.#inflatedBytes.get(name) ?? 0;
    const check = (size: number) => this.#checkSize(name, size, known);
    let content = this.#ahead.get(name);
    this.#ahead.delete(name);
    if (content) check(content.length);
    else if (entry.method === 0) {
      check(compressed.length);
      content = compressed.slice();
    } else if (entry.method === 8) {
      content = inflateSmall(compressed, entry.declaredBytes);
      if (content) check(content.length);
      else content = inflate(name, compressed, entry.declaredBytes, check);
    } else throw new Error(`${name} is compressed by an unknown method`);
    this.#inflatedBytes.set(name, content.length);
    this.#distinctBytes += content.length - known;
    this.#operationBytes += content.length;
    this.#largestEntryBytes = Math.max(this.#largestEntryBytes, content.length);
    return content;
  }

  #checkSize(name: string, size: number, known: number): void {
    const { maxArchiveEntryBytes, maxTotalInflatedBytes } = this.#limits;
    if (maxArchiveEntryBytes > 0 && size > maxArchiveEntryBytes) {
      const rule = "archive-entry:actual-inflated-bytes";
      throw new ParserLimitError(rule, maxArchiveEntryBytes, size, name);
    }
    const distinct = this.#distinctBytes - known + size;
    if (maxTotalInflatedBytes > 0 && distinct > maxTotalInflatedBytes) {
      const rule = "archive:distinct-inflated-bytes";
      throw new ParserLimitError(rule, maxTotalInflatedBytes, distinct, name);
    }
  }
}

/** Nothing where it is large, damaged, or not as long as the file says. */
function inflateSmall(
  compressed: Uint8Array,
  declaredBytes: number,
): Uint8Array<ArrayBuffer> | undefined {
  if (declaredBytes > SMALL) return undefined;
  try {
    // What is longer fills the room for one more byte.
    const content = inflateSync(compressed, { out: new Uint8Array(declaredBytes + 1) });
    return content.length === declaredBytes ? content.slice() : undefined;
  } catch {
    return undefined;
  }
}

function inflate(
  name: string,
  compressed: Uint8Array,
  declaredBytes: number,
  check: (size: number) => void,
): Uint8Array<ArrayBuffer> {
  const content = new GatheredBytes(declaredBytes, compressed.length);
  const stream = new Inflate((chunk) => {
    check(content.size + chunk.length);
    content.add(chunk);
  });
  for (let at = 0; at === 0 || at < compressed.length; at += INFLATE_STEP) {
    const end = Math.min(at + INFLATE_STEP, compressed.length);
    try {
      stream.push(compressed.subarray(at, end), end === compressed.length);
    } catch (cause) {
      if (cause instanceof ParserLimitError) throw cause;
      throw new Error(`${name} is damaged and cannot be decompressed`, { cause });
    }
  }
  return content.whole;
}
