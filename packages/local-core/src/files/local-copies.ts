// Copies of stored files for other programs to open. They are read-only: whoever changes
// one is asked for a place that lasts. A copy serves as often as its file is asked for,
// and goes with its file, or at the next start.

import { existsSync, mkdirSync, rmSync } from "node:fs";
import { chmod } from "node:fs/promises";
import { join } from "node:path";
import type { FileRow } from "../store/rows.ts";
import { safeFileName } from "./names.ts";
import { saveWhole, type WriteFile } from "./save-whole.ts";

export class LocalCopies {
  readonly #folder: string;

  constructor(folder: string) {
    this.#folder = folder;
    try {
      rmSync(folder, { recursive: true, force: true });
    } catch (error) {
      console.warn("[Core] unused copies of files could not be cleared away:", error);
    }
  }

  async of({ key, name }: Pick<FileRow, "key" | "name">, write: WriteFile): Promise<string> {
    const folder = join(this.#folder, key);
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    const path = join(folder, safeFileName(name));
    if (!existsSync(path)) await saveWhole(path, write, (copy) => chmod(copy, 0o400));
    return path;
  }

  forget(key: string): void {
    rmSync(join(this.#folder, key), { recursive: true, force: true });
  }
}
