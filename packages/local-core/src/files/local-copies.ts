// Copies of stored files for other programs to open, in the system's temporary
// folder. They are read-only: whoever changes one is asked for a place that lasts.
// A copy serves as often as its file is asked for, and goes a day after the last
// time, or with its file.

import { randomUUID } from "node:crypto";
import {
  constants,
  existsSync,
  lstatSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  rmSync,
  utimesSync,
} from "node:fs";
import { chmod, copyFile, rename } from "node:fs/promises";
import { tmpdir, userInfo } from "node:os";
import { join } from "node:path";
import type { FileRow } from "../store/rows.ts";
import { markOrigin } from "./mark-of-origin.ts";
import { safeFileName } from "./names.ts";

const LIFE_MS = 24 * 60 * 60 * 1000;

export class LocalCopies {
  /** Of all runs, so that the next one finds what is left of the last. */
  private folder = join(tmpdir(), `orvane-files-${userInfo().uid}`);

  constructor() {
    try {
      this.ensureFolder();
      for (const key of readdirSync(this.folder)) {
        const { mtimeMs } = lstatSync(join(this.folder, key));
        if (Math.abs(Date.now() - mtimeMs) > LIFE_MS) this.forget(key);
      }
    } catch (error) {
      console.warn("[Core] unused copies of files could not be cleared away:", error);
    }
  }

  async of(
    file: Pick<FileRow, "key" | "name">,
    source: string,
    prepare = async () => {},
  ): Promise<string> {
    this.ensureFolder();
    const folder = join(this.folder, file.key);
    mkdirSync(folder, { recursive: true });
    const path = join(folder, safeFileName(file.name));
    if (!existsSync(path)) {
      const unfinished = join(folder, randomUUID());
      try {
        await prepare();
        await copyFile(source, unfinished, constants.COPYFILE_FICLONE);
        await markOrigin(unfinished);
        await chmod(unfinished, 0o400);
        await rename(unfinished, path);
      } catch (error) {
        rmSync(unfinished, { force: true });
        throw error;
      }
    }
    const now = new Date();
    utimesSync(folder, now, now);
    return path;
  }

  forget(key: string): void {
    rmSync(join(this.folder, key), { recursive: true, force: true });
  }

  /** Others may write to the temporary folder too, and must not have made ours. */
  private ensureFolder(): void {
    mkdirSync(this.folder, { recursive: true, mode: 0o700 });
    const { uid, mode } = lstatSync(this.folder);
    const isOurs = process.platform === "win32" || (uid === userInfo().uid && (mode & 0o77) === 0);
    if (!isOurs) this.folder = mkdtempSync(join(tmpdir(), "orvane-files-"));
  }
}
