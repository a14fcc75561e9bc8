// Stored files: found by a random key, never by a path that somebody sends. The
// bytes are on disk before the row that names them.

import { randomUUID } from "node:crypto";
import {
  constants,
  copyFileSync,
  createReadStream,
  createWriteStream,
  existsSync,
  linkSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { copyFile, rename, stat } from "node:fs/promises";
import { dirname, join } from "node:path";
import type { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import { nameFrom } from "@orvane/protocol/names";
import { FILES_PATH } from "@orvane/protocol/origins";
import { ATTACHMENT_BYTES_LIMIT } from "@orvane/protocol/records/drafts";
import { fail } from "../failure.ts";
import type { FileRow } from "../store/rows.ts";
import type { Store } from "../store/store.ts";
import { type CopyUse, LocalCopies, type SavedFiles } from "./local-copies.ts";
import { openPicked } from "./picked-file.ts";
import { saveWhole } from "./save-whole.ts";

export interface NewFile {
  readonly name: string;
  readonly mimeType: string;
  readonly accountId: string;
  readonly workspaceId: string | null;
  readonly conversationId: string | null;
}

export class FileStore {
  /** Also of files that lie at a service. */
  readonly copies: LocalCopies;

  readonly #folder: string;
  readonly #store: Store;

  constructor(folder: string, store: Store, saved: SavedFiles) {
    this.#folder = folder;
    this.#store = store;
    mkdirSync(folder, { recursive: true });
    this.copies = new LocalCopies(join(dirname(folder), "opened"), saved);
    const names = new Set(readdirSync(folder));
    for (const name of names) {
      if (name.endsWith(UNFINISHED) && !names.has(fileOfCopy(name)))
        rmSync(join(folder, name), { force: true });
    }
    this.clearDiscarded();
  }

  async keepCopy(file: NewFile, sourcePath: string): Promise<FileRow> {
    const key = randomUUID();
    const size = await this.copyIn(key, sourcePath);
    return this.#add(key, file, size);
  }

  /** Copies without holding the file in memory, and follows no link. Gives its size. */
  async copyIn(key: string, sourcePath: string): Promise<number> {
    const source = await openPicked(sourcePath);
    try {
      const { size } = await source.stat();
      const bytes = source.createReadStream({ autoClose: false, end: ATTACHMENT_BYTES_LIMIT });
      return await this.#fill(key, bytes, size);
    } finally {
      await source.close();
    }
  }

  /** Nobody waits for the disk meanwhile. */
  writeIn(key: string, bytes: Uint8Array): Promise<number> {
    return this.#fill(key, [bytes], bytes.length);
  }

  async #fill(key: string, bytes: Iterable<Uint8Array> | Readable, size: number): Promise<number> {
    requireSize(size);
    const unfinished = this.#pathOf(key) + UNFINISHED;
    try {
      await pipeline(bytes, createWriteStream(unfinished, { flush: true }));
      await rename(unfinished, this.#pathOf(key));
      return size;
    } catch (error) {
      this.clear(key);
      throw error;
    }
  }

  /** Takes a whole file from this folder, which is gone from its path then. */
  async keepArrived(file: NewFile, path: string): Promise<FileRow> {
    const key = randomUUID();
    const size = await this.moveIn(key, path);
    return this.#add(key, file, size);
  }

  async moveIn(key: string, path: string): Promise<number> {
    const { size } = await stat(path);
    await rename(path, this.#pathOf(key));
    return size;
  }

  keepBytes(file: NewFile, bytes: Uint8Array): FileRow {
    requireSize(bytes.length);
    const key = randomUUID();
    try {
      writeFileSync(this.#pathOf(key), bytes, { flush: true });
      return this.#add(key, file, bytes.length);
    } catch (error) {
      this.clear(key);
      throw error;
    }
  }

  /** The same bytes, which never change, as a file of another conversation. */
  keepAlso(file: FileRow, conversationId: string): FileRow {
    const key = randomUUID();
    const [from, to] = [this.#pathOf(file.key), this.#pathOf(key)];
    try {
      try {
        linkSync(from, to);
      } catch {
        // Some disks know no second name for a file.
        copyFileSync(from, to, constants.COPYFILE_FICLONE);
      }
      const { name, mime_type: mimeType, account_id: accountId, workspace_id: workspaceId } = file;
      return this.#add(key, { name, mimeType, accountId, workspaceId, conversationId }, file.size);
    } catch (error) {
      this.clear(key);
      throw error;
    }
  }

  has(key: string): boolean {
    return existsSync(this.#pathOf(key));
  }

  /** On a full disk, what is left of a failed copy would keep everything else from being saved. */
  clear(key: string): void {
    for (const ending of ["", UNFINISHED, ...copyEndings])
      rmSync(this.#pathOf(key) + ending, { force: true });
  }

  /** A picture as wide as pages show it. It lies beside its file, and goes with it. */
  async keepSmaller(name: string, bytes: Uint8Array): Promise<void> {
    await this.writeIn(name, bytes);
    if (!this.has(fileOfCopy(name))) this.clear(name);
  }

  smallerNamed(name: string): Buffer | undefined {
    return this.has(name) ? this.bytesOf({ key: name }) : undefined;
  }

  #add(key: string, file: NewFile, size: number): FileRow {
    try {
      return this.#store.insert<FileRow>("files", {
        key,
        workspace_id: file.workspaceId,
        conversation_id: file.conversationId,
        account_id: file.accountId,
        name: safeName(file.name),
        mime_type: file.mimeType,
        size,
        created_at: Date.now(),
      }) as FileRow;
    } catch (error) {
      this.clear(key);
      throw error;
    }
  }

  /**
   * The file behind a media or web path, when the account may see it: one that was sent where it
   * takes part, or that it is about to send there, or a picture of somebody it works with.
   */
  find(path: string, accountId: string): FileRow | undefined {
    const key = fileKeyIn(path);
    if (!key) return undefined;
    const file = this.#store.get<FileRow>(
      `SELECT key, workspace_id, conversation_id, account_key AS account_id, name, mime_type, size,
         0 AS created_at
       FROM staged_files s WHERE key = @key AND account_key = @me AND status = 'ready'
         AND (@me NOT IN (SELECT id FROM accounts) OR EXISTS (SELECT 1 FROM participants p
           WHERE p.conversation_id = s.conversation_id AND p.account_id = @me))
       UNION ALL SELECT f.* FROM files f WHERE f.key = @key AND (
         (f.conversation_id IS NOT NULL
           AND EXISTS (SELECT 1 FROM participants p
             WHERE p.conversation_id = f.conversation_id AND p.account_id = @me))
         OR (f.conversation_id IS NULL AND f.workspace_id IS NOT NULL
           AND EXISTS (SELECT 1 FROM members m
             WHERE m.workspace_id = f.workspace_id AND m.account_id = @me))
         OR (f.workspace_id IS NULL AND (f.account_id = @me
           OR EXISTS (SELECT 1 FROM members a JOIN members b ON b.workspace_id = a.workspace_id
             WHERE a.account_id = f.account_id AND b.account_id = @me)))
       )`,
      { key, me: accountId },
    );
    return file && this.has(file.key) ? file : undefined;
  }

  /** Whole, for files of a known size. */
  bytesOf({ key }: Pick<FileRow, "key">): Buffer {
    return readFileSync(this.#pathOf(key));
  }

  read(file: Pick<FileRow, "key">, range?: { readonly start: number; readonly end: number }) {
    return createReadStream(this.#pathOf(file.key), { ...range, highWaterMark: CHUNK_BYTES });
  }

  /** Other programs open the file under its own name. */
  localCopy(file: FileRow, accountKey: string, use: CopyUse): Promise<string> {
    return this.copies.of(file, accountKey, use, (path) =>
      copyFile(this.#pathOf(file.key), path, constants.COPYFILE_FICLONE),
    );
  }

  saveAs(file: FileRow, destination: string): Promise<void> {
    return saveWhole(destination, (path) => copyFile(this.#pathOf(file.key), path));
  }

  /** The bytes of files whose rows are gone. */
  clearDiscarded(): void {
    for (const key of this.#store.values<string>("SELECT key FROM discarded_files")) {
      this.clear(key);
      this.copies.forget(key);
      this.#store.run("DELETE FROM discarded_files WHERE key = ?", key);
    }
  }

  #pathOf(key: string): string {
    return join(this.#folder, key);
  }
}

function requireSize(bytes: number): void {
  if (bytes > ATTACHMENT_BYTES_LIMIT) fail("validation", "file_too_large", "The file is too large");
}

/** No disk has longer ones, and everybody in a conversation gets them. */
const LONGEST_NAME = 255;
/** A sign that turns what follows would show a program as a picture. */
export const safeName = (name: string) => nameFrom(name, LONGEST_NAME) || "_";
/** The kind of a file, as whoever sends it says. */
export const kindFrom = (mimeType: string | null) =>
  mimeType?.slice(0, LONGEST_NAME) ?? "application/octet-stream";

const UNFINISHED = ".part";
/** Each chunk is asked for by another thread. */
export const CHUNK_BYTES = 256 * 1024;

/** Pages know a file by several addresses. This finds its key in any of them. */
export function fileKeyIn(address: string): string | undefined {
  return /\/(?:_media\/files|api\/app\/files)\/([\da-f-]{36})\/?(?:\?|$)/.exec(address)?.[1];
}

/**
 * Behind the name of a picture, those of its copies by their width. Earlier releases know of none, and
 * clear away at their start whatever ends like this.
 */
const copyEndings = ["480", "960"].map((width) => `.${width}${UNFINISHED}`);
const fileOfCopy = (name: string) => /^([\da-f-]{36})\.\d+\.part$/.exec(name)?.[1] ?? "";

/** The name of the smaller copy that is asked for; undefined for the file as it is. */
export function copyNameIn(address: string): string | undefined {
  const [, width] = /[?&]w=(\d+)/.exec(address) ?? [];
  const ending = copyEndings.find((one) => one === `.${width}${UNFINISHED}`);
  const key = ending && fileKeyIn(address);
  return key && key + ending;
}

/** In the order of the keys: that is how the sender chose them. */
export function filesByKeys(store: Store, keys: readonly string[]): FileRow[] {
  return store.all<FileRow>(
    "SELECT f.* FROM json_each(?) k JOIN files f ON f.key = k.value ORDER BY k.key",
    JSON.stringify(keys),
  );
}

/** Pages and shell refuse addresses with two dots in a row, wherever they stand. */
export function fileUrl({ key, name }: Pick<FileRow, "key" | "name">): string {
  return `${FILES_PATH}${key}?name=${encodeURIComponent(name).replace(/\.(?=\.)/g, "%2E")}`;
}

export function sizeText(bytes: number): string {
  if (bytes < 1024) return `${bytes} B`;
  const units = ["KB", "MB", "GB"];
  let value = bytes / 1024;
  let unit = 0;
  while (value >= 1024 && unit < units.length - 1) {
    value /= 1024;
    unit += 1;
  }
  return `${value < 100 ? Number(value.toFixed(1)) : Math.round(value)} ${units[unit]}`;
}
