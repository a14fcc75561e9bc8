// Stored files: found by a random key, never by a path that somebody sends.

import { randomUUID } from "node:crypto";
import {
  constants,
  createReadStream,
  createWriteStream,
  existsSync,
  mkdirSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { copyFile, mkdtemp, open, rename } from "node:fs/promises";
import { tmpdir } from "node:os";
import { basename, join } from "node:path";
import { pipeline } from "node:stream/promises";
import { ATTACHMENT_BYTES_LIMIT } from "../../../apps/desktop/shared/records/drafts.ts";
import { fail, notFound } from "./failure.ts";
import { roleIn } from "./people.ts";
import type { FileRow } from "./rows.ts";
import type { Store } from "./store/database.ts";

export const FILES_PATH = "/api/app/files/";

export interface NewFile {
  readonly name: string;
  readonly mimeType: string;
  readonly workspaceId: string | null;
  readonly accountId: string;
}

export class FileStore {
  constructor(
    private readonly folder: string,
    private readonly store: Store,
  ) {
    mkdirSync(folder, { recursive: true });
  }

  pathOf(key: string): string {
    return join(this.folder, key);
  }

  url({ key, name }: Pick<FileRow, "key" | "name">): string {
    return `${FILES_PATH}${key}?name=${encodeURIComponent(name)}`;
  }

  /** Copies without holding the file in memory, and never follows a link. */
  async keepCopy(file: NewFile, sourcePath: string): Promise<FileRow> {
    // Some systems, such as Windows, have no O_NOFOLLOW; there the flag falls back to 0 and
    // changes nothing.
    const source = await open(sourcePath, constants.O_RDONLY | (constants.O_NOFOLLOW ?? 0));
    try {
      // Asks the open handle, not the path, so that the checks and the copy concern the same file
      // even if the path is replaced meanwhile.
      const facts = await source.stat();
      if (!facts.isFile()) fail("validation", "file_unreadable", "not a regular file");
      if (facts.size > ATTACHMENT_BYTES_LIMIT)
        fail("validation", "file_too_large", "The file is too large");
      const key = randomUUID();
      // The bytes gather under another name in the same folder, so a copy that breaks off never
      // stands under the key itself. The row comes last, when the file it names is in place.
      const written = `${this.pathOf(key)}.new`;
      // The stream leaves the handle open because the finally block closes it, also after a
      // refusal or a failed copy.
      await pipeline(source.createReadStream({ autoClose: false }), createWriteStream(written));
      await rename(written, this.pathOf(key));
      return this.add(key, file, facts.size);
    } finally {
      await source.close();
    }
  }

  keepBytes(file: NewFile, bytes: Uint8Array): FileRow {
    const key = randomUUID();
    writeFileSync(this.pathOf(key), bytes);
    return this.add(key, file, bytes.length);
  }

  private add(
    key: string,
    { name, mimeType, workspaceId, accountId }: NewFile,
    size: number,
  ): FileRow {
    const row = this.store
      .prepare<unknown[], FileRow>(
        `INSERT INTO files (key, workspace_id, account_id, name, mime_type, size, created_at)
         VALUES (?, ?, ?, ?, ?, ?, ?) RETURNING *`,
      )
      .get(key, workspaceId, accountId, name, mimeType, size, Date.now());
    return row ?? notFound("The file");
  }

  /** The file behind a media or web path, when the account may see it. */
  find(pathOrUrl: string, accountId: string): FileRow | undefined {
    // The key is 36 hex digits or dashes, so neither a slash nor a dot gets through and the path
    // built from it stays in the folder. It must end the address or be followed by "?", as in the
    // addresses that url() makes.
    const key = /\/(?:_media\/files|api\/app\/files)\/([\da-f-]{36})(?:\?|$)/.exec(pathOrUrl)?.[1];
    const file =
      key && this.store.prepare<[string], FileRow>("SELECT * FROM files WHERE key = ?").get(key);
    if (!file) return undefined;
    // A file of no workspace is for the account that stored it; one of a workspace is for whoever
    // has a role there. A refused file looks the same to the caller as one that doesn't exist.
    const visible =
      file.workspace_id === null
        ? file.account_id === accountId
        : roleIn(this.store, file.workspace_id, accountId) !== undefined;
    return visible ? file : undefined;
  }

  /**
   * Both ends of the range count: start 0 and end 99 give 100 bytes.
   */
  read(file: FileRow, range?: { start: number; end: number }) {
    return createReadStream(this.pathOf(file.key), range);
  }

  exists(file: FileRow): boolean {
    return existsSync(this.pathOf(file.key));
  }

  /** A copy under its own name, alone in a fresh private folder. */
  async localCopy(file: FileRow): Promise<string> {
    const folder = await mkdtemp(join(tmpdir(), "orvane-file-"));
    const path = join(folder, safeFileName(file.name));
    await copyFile(this.pathOf(file.key), path);
    return path;
  }

  async saveAs(file: FileRow, destination: string): Promise<void> {
    // Lies beside the destination, so that the rename stays on one disk. The random part keeps two
    // saves to the same place from writing into each other's file.
    const written = `${destination}.${randomUUID().slice(0, 8)}.part`;
    try {
      await copyFile(this.pathOf(file.key), written);
      await rename(written, destination);
    } catch (error) {
      rmSync(written, { force: true });
      throw error;
    }
  }

  /**
   * Takes away bytes, not rows. A key whose file is already gone is passed over.
   */
  remove(keys: readonly string[]): void {
    for (const key of keys) rmSync(this.pathOf(key), { force: true });
  }

  /** An upload that a stopped run left behind can be tried again by hand. */
  failInterruptedUploads(): void {
    this.store
      .prepare("UPDATE staged_files SET status = 'failed' WHERE status = 'uploading'")
      .run();
  }

  writeMarker(path: string): void {
    writeFileSync(path, JSON.stringify({ completed: true }));
  }
}

/** The last part of a name, without what a system or shell reads as something else. */
export function safeFileName(name: string): string {
  // Backslashes turn into slashes first, so that basename cuts Windows paths on any system:
  // "C:\docs\a.txt" gives "a.txt".
  const last = basename(name.replaceAll("\\", "/"))
    // biome-ignore lint/suspicious/noControlCharactersInRegex: these are what must go
    .replace(/[\u0000-\u001f\u007f<>:"|?*\u202a-\u202e\u2066-\u2069]/g, "_")
    .replace(/[. ]+$/, "")
    .slice(0, 200);
  // Windows reads these names as devices, with an ending too: "con.txt" becomes "_con.txt". A name
  // of nothing but dots has lost them all by now and becomes "_".
  return last === "" || last === ".." || /^(?:con|prn|aux|nul|com\d|lpt\d)(?:\.|$)/i.test(last)
    ? `_${last}`
    : last;
}
