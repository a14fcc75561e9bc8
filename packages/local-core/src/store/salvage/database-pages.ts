// The pages of an SQLite file, read as bytes: a damaged store refuses queries long
// before its pages stop making sense. The latest commits may stand in the log beside it.

import { closeSync, existsSync, fstatSync, openSync, readFileSync, readSync } from "node:fs";

const LOG_HEADER = 32;
const FRAME_HEADER = 24;

export class DatabasePages {
  readonly size: number;
  /** Bytes of a page that hold content. */
  readonly usable: number;
  readonly count: number;
  readonly schemaVersion: number;
  private readonly file: number;
  private readonly logged: ReadonlyMap<number, Buffer>;

  constructor(path: string) {
    this.file = openSync(path, "r");
    const header = Buffer.alloc(100);
    readSync(this.file, header, 0, header.length, 0);
    const named = header.readUInt16BE(16);
    const isSound = header.toString("latin1", 0, 15) === "SQLite format 3" && named >= 512;
    this.size = isSound ? named : DEFAULT_SIZE;
    this.logged = readLog(`${path}-wal`, this.size);
    this.count = Math.max(Math.floor(fstatSync(this.file).size / this.size), ...this.logged.keys());
    const first = this.read(1);
    this.usable = this.size - (isSound ? first.readUInt8(20) : 0);
    this.schemaVersion = isSound ? first.readUInt32BE(60) : 0;
  }

  /** Counted from 1. */
  read(page: number): Buffer {
    const logged = this.logged.get(page);
    if (logged) return logged;
    const bytes = Buffer.alloc(this.size);
    if (page >= 1 && page <= this.count)
      readSync(this.file, bytes, 0, this.size, (page - 1) * this.size);
    return bytes;
  }

  /** What was deleted may still stand in them. */
  free(): ReadonlySet<number> {
    const found = new Set<number>();
    for (let trunk = this.read(1).readUInt32BE(32); trunk !== 0 && !found.has(trunk); ) {
      found.add(trunk);
      const page = this.read(trunk);
      const leaves = Math.min(page.readUInt32BE(4), this.usable / 4 - 2);
      for (let leaf = 0; leaf < leaves; leaf += 1) found.add(page.readUInt32BE(8 + leaf * 4));
      trunk = page.readUInt32BE(0);
    }
    return found;
  }

  close(): void {
    closeSync(this.file);
  }
}

const DEFAULT_SIZE = 4096;

/** Only whole commits count, and only those of the log's present round. */
function readLog(path: string, pageSize: number): Map<number, Buffer> {
  const pages = new Map<number, Buffer>();
  const log = existsSync(path) ? readFileSync(path) : Buffer.alloc(0);
  const salts = log.subarray(16, 24);
  let commit = new Map<number, Buffer>();
  for (
    let at = LOG_HEADER;
    at + FRAME_HEADER + pageSize <= log.length && log.subarray(at + 8, at + 16).equals(salts);
    at += FRAME_HEADER + pageSize
  ) {
    const content = at + FRAME_HEADER;
    commit.set(log.readUInt32BE(at), log.subarray(content, content + pageSize));
    if (log.readUInt32BE(at + 4) === 0) continue;
    for (const [page, bytes] of commit) pages.set(page, bytes);
    commit = new Map();
  }
  return pages;
}
