// The directory at the end of a ZIP file says where each entry lies. It is the only
// list that counts: what local headers claim beside it is ignored. Every offset comes
// from the file and is checked before it is followed.

import { NotOoxmlError, ParserLimitError } from "./parser-limits.ts";

export interface ZipEntry {
  readonly name: string;
  /**
   * Bit 0 of the entry's flags, as the directory gives them.
   */
  readonly isEncrypted: boolean;
  /** 0 stored, 8 deflated. */
  readonly method: number;
  readonly compressedBytes: number;
  readonly declaredBytes: number;
  /**
   * Where the local header begins, not the data: compressedBytesOf still has to step over that
   * header.
   */
  readonly headerAt: number;
}

export interface ZipDirectoryLimits {
  /**
   * Zero or less turns this check off. The byte limit has no such exception: 0 there refuses a
   * directory that states any size.
   */
  readonly maxEntries: number;
  readonly maxDirectoryBytes: number;
}

const END_SIGNATURE = 0x06054b50;
const END64_SIGNATURE = 0x06064b50;
const END64_LOCATOR_SIGNATURE = 0x07064b50;
const ENTRY_SIGNATURE = 0x02014b50;
const LOCAL_SIGNATURE = 0x04034b50;
/**
 * The comment's length has 16 bits, so the end record begins at most 22 + 65535 bytes before the
 * end of the file.
 */
const LONGEST_COMMENT = 0xffff;
const IN_ZIP64 = 0xffffffff;

class Directory {
  readonly #view: DataView;

  readonly #bytes: Uint8Array;

  constructor(bytes: Uint8Array) {
    this.#bytes = bytes;
    // Passing byteOffset keeps offsets relative to the given bytes, even if these are a window on
    // a larger buffer.
    this.#view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  }

  u16(at: number): number {
    return this.#has(at, 2) ? this.#view.getUint16(at, true) : this.fail();
  }

  u32(at: number): number {
    return this.#has(at, 4) ? this.#view.getUint32(at, true) : this.fail();
  }

  u64(at: number): number {
    // Multiplies because a shift works on 32 bits only. A sum past 2^53 - 1 is refused, since it
    // could no longer be held exactly.
    const value = this.u32(at) + this.u32(at + 4) * 2 ** 32;
    return Number.isSafeInteger(value) ? value : this.fail();
  }

  text(at: number, length: number): string {
    if (!this.#has(at, length)) this.fail();
    return new TextDecoder().decode(this.#bytes.subarray(at, at + length));
  }

  #has(at: number, length: number): boolean {
    return at >= 0 && at + length <= this.#bytes.length;
  }

  fail(): never {
    throw new NotOoxmlError("The file is a damaged ZIP package");
  }
}

interface DirectoryPlace {
  readonly count: number;
  readonly size: number;
  readonly offset: number;
}

export function readZipDirectory(
  bytes: Uint8Array,
  { maxEntries, maxDirectoryBytes }: ZipDirectoryLimits,
): ZipEntry[] {
  const directory = new Directory(bytes);
  const { count, size, offset } = findDirectory(directory, bytes.length);
  // Both limits are tested on the stated numbers before any entry is read, so an excessive claim
  // costs no work.
  if (maxEntries > 0 && count > maxEntries) {
    throw new ParserLimitError("archive:entry-count", maxEntries, count);
  }
  if (size > maxDirectoryBytes) {
    throw new ParserLimitError("archive:central-directory-bytes", maxDirectoryBytes, size);
  }
  const entries: ZipEntry[] = [];
  for (let at = offset; entries.length < count; ) {
    if (directory.u32(at) !== ENTRY_SIGNATURE) directory.fail();
    const [nameLength, extraLength] = [directory.u16(at + 28), directory.u16(at + 30)];
    entries.push(readEntry(directory, at, nameLength, extraLength));
    // The next entry follows 46 fixed bytes, the name, the extra field and the comment. With a
    // name of 19 bytes and nothing else, that is 65 bytes on.
    at += 46 + nameLength + extraLength + directory.u16(at + 32);
  }
  return entries;
}

function findDirectory(directory: Directory, length: number): DirectoryPlace {
  // Searches backwards, so the signature nearest to the end wins. With fewer than 22 bytes the
  // loop never runs, and the file counts as no ZIP at all.
  for (let at = length - 22; at >= Math.max(0, length - 22 - LONGEST_COMMENT); at--) {
    if (directory.u32(at) !== END_SIGNATURE) continue;
    const count = directory.u16(at + 10);
    const size = directory.u32(at + 12);
    const offset = directory.u32(at + 16);
    const locator = at - 20;
    // A ZIP64 locator takes the 20 bytes right before the end record. Without one, the short
    // numbers hold.
    if (locator < 0 || directory.u32(locator) !== END64_LOCATOR_SIGNATURE) {
      return { count, size, offset };
    }
    const end64 = directory.u64(locator + 8);
    if (directory.u32(end64) !== END64_SIGNATURE) directory.fail();
    return {
      count: directory.u64(end64 + 32),
      size: directory.u64(end64 + 40),
      offset: directory.u64(end64 + 48),
    };
  }
  throw new NotOoxmlError("The file is no ZIP package");
}

function readEntry(
  directory: Directory,
  at: number,
  nameLength: number,
  extraLength: number,
): ZipEntry {
  const extraAt = at + 46 + nameLength;
  let long = zip64Extra(directory, extraAt, extraAt + extraLength);
  // The extra field holds, in this order, only the values that did not fit.
  const value = (field: number) => {
    const short = directory.u32(field);
    if (short !== IN_ZIP64 || long === undefined) return short;
    long += 8;
    return directory.u64(long - 8);
  };
  // The larger offset is read first on purpose: each call of value may move the cursor on by 8,
  // and the extra field puts the declared size before the compressed one, then the header's place.
  const declaredBytes = value(at + 24);
  const compressedBytes = value(at + 20);
  return {
    name: directory.text(at + 46, nameLength),
    isEncrypted: (directory.u16(at + 8) & 1) !== 0,
    method: directory.u16(at + 10),
    compressedBytes,
    declaredBytes,
    headerAt: value(at + 42),
  };
}

function zip64Extra(directory: Directory, start: number, end: number): number | undefined {
  // Each block has a two-byte id and a two-byte length before its data. Id 1 is ZIP64, and the
  // result points behind those four bytes.
  for (let at = start; at + 4 <= end; at += 4 + directory.u16(at + 2)) {
    if (directory.u16(at) === 1) return at + 4;
  }
  return undefined;
}

export function compressedBytesOf(bytes: Uint8Array, entry: ZipEntry): Uint8Array {
  const directory = new Directory(bytes);
  const { headerAt, compressedBytes } = entry;
  if (directory.u32(headerAt) !== LOCAL_SIGNATURE) directory.fail();
  // The name and extra lengths must come from the local header, as they may differ from those in
  // the directory.
  const start = headerAt + 30 + directory.u16(headerAt + 26) + directory.u16(headerAt + 28);
  // Without this check, subarray would silently return fewer bytes. The result shares memory with
  // the package.
  if (start + compressedBytes > bytes.length) directory.fail();
  return bytes.subarray(start, start + compressedBytes);
}
