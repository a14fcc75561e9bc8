// Copies of stored files for other programs to open. They are read-only: whoever changes
// one is asked for a place that lasts. A copy serves as often as its file is asked for,
// and goes with its file, with the account that opened it, once that account may no longer see it,
// or at the next start.

import { existsSync, mkdirSync, rmSync } from "node:fs";
import { chmod } from "node:fs/promises";
import { join } from "node:path";
import type { FileRow } from "../store/rows.ts";
import { safeFileName } from "./names.ts";
import { dropFromRecent } from "./recent-documents.ts";
import { saveWhole, type WriteFile } from "./save-whole.ts";

export class LocalCopies {
  readonly #folder: string;
  /** The accounts that opened them last, by the keys of the files. */
  readonly #owners = new Map<string, string>();

  constructor(folder: string) {
    this.#folder = folder;
    this.#remove(folder);
  }

  async of(
    { key, name }: Pick<FileRow, "key" | "name">,
    accountKey: string,
    write: WriteFile,
  ): Promise<string> {
    this.#owners.set(key, accountKey);
    const folder = join(this.#folder, key);
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    const path = join(folder, safeFileName(name));
    if (!existsSync(path)) await saveWhole(path, write, (copy) => chmod(copy, 0o400));
    return path;
  }

  forget(key: string): void {
    this.#owners.delete(key);
    this.#remove(join(this.#folder, key));
  }

  forgetOf(accountKey: string, maySee: (key: string) => boolean = () => false): void {
    for (const [key, owner] of [...this.#owners])
      if (owner === accountKey && !maySee(key)) this.forget(key);
  }

  /** A program that has one open may hold on to it until the next start. */
  #remove(folder: string): void {
    if (!existsSync(folder)) return;
    try {
      rmSync(folder, { recursive: true, force: true });
      dropFromRecent(folder);
    } catch (error) {
      console.warn("[Core] unused copies of files could not be cleared away:", error);
    }
  }
}
