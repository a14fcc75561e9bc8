// The pages of an SQLite file, read as bytes: a damaged store refuses queries long
// before its pages stop making sense. The latest commits may stand in the log beside it.

import { closeSync, existsSync, fstatSync, openSync, readFileSync, readSync } from "node:fs";

/** All our stores have pages of this size. What a damaged one says of itself may be wrong. */
export const PAGE_SIZE = 4096;
const LOG_HEADER = 32;
const FRAME_HEADER = 24;

export class DatabasePages {
  readonly count: number;
  readonly #file: number;
  readonly #logged: ReadonlyMap<number, Buffer>;

  constructor(path: string) {
    this.#file = openSync(path, "r");
    this.#logged = readLog(`${path}-wal`);
    const { size } = fstatSync(this.#file);
    this.count = Math.max(Math.floor(size / PAGE_SIZE), ...this.#logged.keys());
  }

  /** How many steps of the schema it has taken. */
  get schemaVersion(): number {
    return this.read(1).readUInt32BE(60);
  }

  /** Pages count from 1. */
  read(page: number): Buffer {
    const logged = this.#logged.get(page);
    if (logged) return logged;
    const bytes = Buffer.alloc(PAGE_SIZE);
    if (page >= 1 && page <= this.count)
      readSync(this.#file, bytes, 0, PAGE_SIZE, (page - 1) * PAGE_SIZE);
    return bytes;
  }

  /** What was deleted may still stand in them. */
  free(): ReadonlySet<number> {
    const found = new Set<number>();
    for (let trunk = this.read(1).readUInt32BE(32); trunk !== 0 && !found.has(trunk); ) {
      found.add(trunk);
      const page = this.read(trunk);
      const leaves = Math.min(page.readUInt32BE(4), PAGE_SIZE / 4 - 2);
      for (let leaf = 0; leaf < leaves; leaf += 1) found.add(page.readUInt32BE(8 + leaf * 4));
      trunk = page.readUInt32BE(0);
    }
    return found;
  }

  close(): void {
    closeSync(this.#file);
  }
}

/** Only whole commits count, and only those of the log's present round. */
function readLog(path: string): Map<number, Buffer> {
  const pages = new Map<number, Buffer>();
  const log = existsSync(path) ? readFileSync(path) : Buffer.alloc(0);
  const salts = log.subarray(16, 24);
  let commit = new Map<number, Buffer>();
  for (
    let at = LOG_HEADER;
    at + FRAME_HEADER + PAGE_SIZE <= log.length && log.subarray(at + 8, at + 16).equals(salts);
    at += FRAME_HEADER + PAGE_SIZE
  ) {
    const content = at + FRAME_HEADER;
    commit.set(log.readUInt32BE(at), log.subarray(content, content + PAGE_SIZE));
    if (log.readUInt32BE(at + 4) === 0) continue;
    for (const [page, bytes] of commit) pages.set(page, bytes);
    commit = new Map();
  }
  return pages;
}
