// A compound file keeps streams in sectors that are chained by a table, as a small disk
// does. Older office files and protected packages are stored so. Every number comes from
// the file: chains may lead anywhere, also back to where they began.

import { joinBytes } from "@orvane/core/join-bytes";
import { viewOf } from "./byte-view.ts";

const signature = [0xd0, 0xcf, 0x11, 0xe0, 0xa1, 0xb1, 0x1a, 0xe1];
const HEADER_SLOTS = 109;
const HEADER_SIZE = 512;
/** Larger numbers mark free sectors and the ends of chains. */
const LAST_SECTOR = 0xfffffffa;
const MOST_LIST_SECTORS = 1_000_000;
/** A text with thousands of formulas keeps each in a storage of its own. */
const MOST_ENTRIES = 65_536;
const ENTRY_SIZE = 128;
const MINI_SECTOR_SIZE = 64;
/** Smaller streams share sectors. */
const LEAST_OWN_SIZE = 4096;
const STORAGE_TYPE = 1;
const STREAM_TYPE = 2;

export interface FatHeader {
  readonly sectorSize: number;
  readonly numFatSectors: number;
  readonly firstDifatSector: number;
  readonly numDifatSectors: number;
}

interface Entry {
  readonly name: string;
  readonly type: number;
  readonly left: number;
  readonly right: number;
  readonly child: number;
  readonly start: number;
  readonly size: number;
}

export class CompoundFile {
  readonly #bytes: Uint8Array;
  readonly #view: DataView;
  readonly #sectorSize: number;
  readonly #fat: readonly number[];
  readonly #entries: readonly Entry[];
  /** Holds what small streams share. */
  readonly #root: Entry | undefined;
  /**
   * Those that belong to no storage inside, as an embedded document's would, by their names
   * in small letters: some programs write them all in capitals.
   */
  readonly #streams = new Map<string, Entry>();
  readonly #storages = new Map<string, Entry>();

  /** Undefined for other files, and for damaged ones. */
  static open(bytes: Uint8Array): CompoundFile | undefined {
    if (bytes.length < HEADER_SIZE || signature.some((byte, at) => bytes[at] !== byte)) return;
    const view = viewOf(bytes);
    const shift = view.getUint16(30, true);
    if (shift !== 9 && shift !== 12) return;
    const header = {
      sectorSize: 2 ** shift,
      numFatSectors: view.getUint32(44, true),
      firstDifatSector: view.getUint32(68, true),
      numDifatSectors: view.getUint32(72, true),
    };
    const fat = readFatSectorList(bytes, header);
    return fat && new CompoundFile(bytes, header.sectorSize, fat);
  }

  private constructor(
    bytes: Uint8Array,
    sectorSize: number,
    fat: readonly number[],
    inside?: { readonly storage: Entry; readonly entries: readonly Entry[] },
  ) {
    this.#bytes = bytes;
    this.#view = viewOf(bytes);
    this.#sectorSize = sectorSize;
    this.#fat = fat;
    const entries = inside?.entries ?? this.#readEntries(this.#view.getUint32(48, true));
    const root = entries[0];
    this.#entries = entries;
    this.#root = root;
    const visited = new Set<number>();
    const owner = inside?.storage ?? root;
    const open = owner ? [owner.child] : [];
    for (let at = open.pop(); at !== undefined; at = open.pop()) {
      const entry = entries[at];
      if (!entry || visited.has(at)) continue;
      visited.add(at);
      if (entry.type === STREAM_TYPE) this.#streams.set(entry.name.toLowerCase(), entry);
      if (entry.type === STORAGE_TYPE) this.#storages.set(entry.name.toLowerCase(), entry);
      open.push(entry.left, entry.right);
    }
  }

  /** A storage of this file, as a file of its own. */
  inside(name: string): CompoundFile | undefined {
    const storage = this.#storages.get(name.toLowerCase());
    if (!storage) return undefined;
    const entries = this.#entries;
    return new CompoundFile(this.#bytes, this.#sectorSize, this.#fat, { storage, entries });
  }

  has(name: string): boolean {
    return this.#streams.has(name.toLowerCase());
  }

  /** Reads as much of the stream as the file has, or only its first bytes. */
  read(name: string, most = Number.POSITIVE_INFINITY): Uint8Array | undefined {
    const entry = this.#streams.get(name.toLowerCase());
    if (!entry) return undefined;
    const size = Math.min(entry.size, most);
    return joinBytes(this.#piecesOf(entry, size)).subarray(0, size);
  }

  /** Puts others in the place of a stream's bytes, within the bytes of the file itself. */
  overwrite(name: string, bytes: Uint8Array): void {
    const entry = this.#streams.get(name.toLowerCase());
    let at = 0;
    for (const piece of entry ? this.#piecesOf(entry, entry.size) : []) {
      piece.set(bytes.subarray(at, at + piece.length));
      at += piece.length;
    }
  }

  #piecesOf({ start, size: whole }: Entry, size: number): readonly Uint8Array[] {
    return whole < LEAST_OWN_SIZE ? this.#miniSectors(start, size) : this.#sectors(start, size);
  }

  #readEntries(start: number): readonly Entry[] {
    const directory = joinBytes(this.#sectors(start, MOST_ENTRIES * ENTRY_SIZE));
    const view = viewOf(directory);
    return Array.from({ length: Math.floor(directory.length / ENTRY_SIZE) }, (_, index) => {
      const at = index * ENTRY_SIZE;
      const nameBytes = Math.min(64, view.getUint16(at + 64, true));
      const name = directory.subarray(at, at + Math.max(0, nameBytes - 2));
      return {
        name: new TextDecoder("utf-16le").decode(name),
        type: view.getUint8(at + 66),
        left: view.getUint32(at + 68, true),
        right: view.getUint32(at + 72, true),
        child: view.getUint32(at + 76, true),
        start: view.getUint32(at + 116, true),
        size: view.getUint32(at + 120, true),
      };
    });
  }

  #sectors(start: number, size: number): readonly Uint8Array[] {
    const sectorSize = this.#sectorSize;
    const most = Math.ceil(Math.min(size, this.#bytes.length) / sectorSize);
    const sectors: Uint8Array[] = [];
    for (let sector = start; sector <= LAST_SECTOR && sectors.length < most; ) {
      const at = (sector + 1) * sectorSize;
      if (at >= this.#bytes.length) break;
      sectors.push(this.#bytes.subarray(at, at + sectorSize));
      sector = this.#sectorAfter(sector);
    }
    return sectors;
  }

  #sectorAfter(sector: number): number {
    const perSector = this.#sectorSize / 4;
    const table = this.#fat[Math.floor(sector / perSector)];
    if (table === undefined) return Number.POSITIVE_INFINITY;
    const at = (table + 1) * this.#sectorSize + (sector % perSector) * 4;
    return at + 4 <= this.#bytes.length ? this.#view.getUint32(at, true) : Number.POSITIVE_INFINITY;
  }

  #miniSectors(start: number, size: number): readonly Uint8Array[] {
    const { start: sharedAt, size: sharedSize } = this.#root!;
    const shared = this.#sectors(sharedAt, sharedSize);
    const tableAt = this.#view.getUint32(60, true);
    const fat = viewOf(joinBytes(this.#sectors(tableAt, this.#bytes.length)));
    const most = Math.ceil(size / MINI_SECTOR_SIZE);
    const sectors: Uint8Array[] = [];
    for (let sector = start; sector * 4 + 4 <= fat.byteLength && sectors.length < most; ) {
      const at = sector * MINI_SECTOR_SIZE;
      const around = shared[Math.floor(at / this.#sectorSize)];
      const inside = at % this.#sectorSize;
      if (around) sectors.push(around.subarray(inside, inside + MINI_SECTOR_SIZE));
      else break;
      sector = fat.getUint32(sector * 4, true);
    }
    return sectors;
  }
}

/**
 * The sectors that hold the table of chains: first those that the header has room for, then
 * those of a chain of lists. Undefined if they aren't exactly what the header promises.
 */
export function readFatSectorList(
  bytes: Uint8Array,
  { sectorSize, numFatSectors, firstDifatSector, numDifatSectors }: FatHeader,
): readonly number[] | undefined {
  const view = viewOf(bytes);
  const sectorCount = Math.max(0, Math.floor(bytes.length / sectorSize) - 1);
  if (numFatSectors > sectorCount || numDifatSectors > Math.min(sectorCount, MOST_LIST_SECTORS)) {
    return undefined;
  }
  const found = new Set<number>();
  /** Behind the last one, only marks may follow. */
  const take = (at: number, count: number): boolean => {
    for (let slot = 0; slot < count; slot++) {
      const sector = view.getUint32(at + slot * 4, true);
      if (found.size < numFatSectors) {
        if (sector >= sectorCount || found.has(sector)) return false;
        found.add(sector);
      } else if (sector <= LAST_SECTOR) return false;
    }
    return true;
  };
  if (!take(76, HEADER_SLOTS)) return undefined;
  const slots = sectorSize / 4 - 1;
  let next = firstDifatSector;
  for (let read = 0; read < numDifatSectors; read++) {
    // A chain that leads back to its beginning repeats sectors, which ends it here.
    if (next >= sectorCount || !take((next + 1) * sectorSize, slots)) return undefined;
    next = view.getUint32((next + 1) * sectorSize + slots * 4, true);
  }
  return next > LAST_SECTOR && found.size === numFatSectors ? [...found] : undefined;
}
