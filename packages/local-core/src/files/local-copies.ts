// Copies of stored files for other programs to open. They are read-only: whoever changes
// one is asked for a place that lasts. A copy serves as often as its file is asked for,
// and goes with its file, or at the next start.

import { randomUUID } from "node:crypto";
import { constants, existsSync, mkdirSync, rmSync } from "node:fs";
import { chmod, copyFile, rename } from "node:fs/promises";
import { join } from "node:path";
import type { FileRow } from "../store/rows.ts";
import { markOrigin } from "./mark-of-origin.ts";
import { safeFileName } from "./names.ts";

export class LocalCopies {
  constructor(private readonly folder: string) {
    try {
      rmSync(folder, { recursive: true, force: true });
    } catch (error) {
      console.warn("[Core] unused copies of files could not be cleared away:", error);
    }
  }

  async of(
    file: Pick<FileRow, "key" | "name">,
    source: string,
    prepare = async () => {},
  ): Promise<string> {
    const folder = join(this.folder, file.key);
    mkdirSync(folder, { recursive: true, mode: 0o700 });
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
    return path;
  }

  forget(key: string): void {
    rmSync(join(this.folder, key), { recursive: true, force: true });
  }
}
