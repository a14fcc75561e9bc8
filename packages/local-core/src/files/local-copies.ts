// Copies of stored files for other programs. Those to open are read-only: whoever changes one is
// asked for a place that lasts. Those to drag may be changed, as folders take their rights along.
// A copy serves as often as its file is asked for, and goes with its file, with the account that
// opened it, once that account may no longer see it, or at the next start.
//
// Some programs save beside a copy, or over it. What they saved there is the person's, and is never
// deleted: it moves to where people find their files.

import {
  constants,
  copyFileSync,
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  rmSync,
  statSync,
} from "node:fs";
import { chmod, copyFile, utimes } from "node:fs/promises";
import { basename, dirname, join, relative, sep } from "node:path";
import { numberedName } from "@orvane/protocol/names";
import type { FileRow } from "../store/rows.ts";
import { safeFileName } from "./names.ts";
import { dropFromRecent } from "./recent-documents.ts";
import { saveWhole, type WriteFile } from "./save-whole.ts";

export type CopyUse = "open" | "drag";

export interface SavedFiles {
  /** Where people find their files. Without one, what they saved stays where it is. */
  readonly folder: string | undefined;
  readonly moved: (paths: readonly string[]) => void;
}

export class LocalCopies {
  readonly #folder: string;
  readonly #saved: SavedFiles;
  /** The latest copies, by the keys of the files. */
  readonly #copies = new Map<string, Partial<Record<CopyUse, string>>>();
  /** Whoever asks for a file that is still coming waits for it, and has it then. */
  readonly #coming = new Map<string, Promise<unknown>>();
  /** The accounts that opened them last, by the same keys. */
  readonly #owners = new Map<string, string>();

  constructor(folder: string, saved: SavedFiles) {
    this.#folder = folder;
    this.#saved = saved;
    this.#remove(folder);
  }

  /** The file is written only when there is no copy yet. */
  async of(
    file: Pick<FileRow, "key" | "name">,
    accountKey: string,
    use: CopyUse,
    write: WriteFile,
  ): Promise<string> {
    const { key } = file;
    this.#owners.set(key, accountKey);
    const copy = Promise.allSettled([this.#coming.get(key)]).then(() =>
      this.#make(file, use, write),
    );
    this.#coming.set(key, copy);
    return copy.finally(() => this.#coming.get(key) === copy && this.#coming.delete(key));
  }

  async #make(
    { key, name }: Pick<FileRow, "key" | "name">,
    use: CopyUse,
    write: WriteFile,
  ): Promise<string> {
    const copies = this.#copies.get(key) ?? {};
    const known = copies[use];
    if (known && isUntouched(known)) return known;
    const parent = join(this.#folder, key);
    mkdirSync(parent, { recursive: true, mode: 0o700 });
    // Somebody may still work on what they saved in the place of the last one.
    const path = join(mkdtempSync(join(parent, "copy-")), safeFileName(name));
    const other = Object.values(copies).find(isUntouched);
    const fill = other ? (to: string) => copyFile(other, to, constants.COPYFILE_FICLONE) : write;
    await saveWhole(path, fill, async (copy) => {
      const time = Math.floor(Date.now() / MINUTE_MS) * (MINUTE_MS / 1000);
      await utimes(copy, time, time);
      await chmod(copy, use === "open" ? 0o400 : 0o600);
    });
    this.#copies.set(key, { ...this.#copies.get(key), [use]: path });
    return path;
  }

  forget(key: string): void {
    this.#owners.delete(key);
    this.#copies.delete(key);
    this.#remove(join(this.#folder, key));
  }

  /** The account leaves this computer, or may no longer see some of them. */
  forgetOf(accountKey: string, maySee: (key: string) => boolean = () => false): void {
    for (const [key, owner] of [...this.#owners])
      if (owner === accountKey && !maySee(key)) this.forget(key);
  }

  /** A program that has one open may hold on to it until the next start. */
  #remove(folder: string): void {
    if (!existsSync(folder)) return;
    const moved: string[] = [];
    try {
      for (const path of this.#savedIn(folder)) {
        moved.push(copyBeside(path, this.#saved.folder));
        rmSync(path, { recursive: true });
      }
      rmSync(folder, { recursive: true, force: true });
      // Whoever still has a copy open, and saves, is offered the nearest folder that is left.
      mkdirSync(this.#folder, { recursive: true, mode: 0o700 });
      dropFromRecent(folder);
    } catch (error) {
      console.warn("[Core] unused copies of files could not be cleared away:", error);
    }
    if (moved.length > 0) this.#saved.moved(moved);
  }

  #savedIn(folder: string): string[] {
    const saved = readdirSync(folder, { recursive: true, withFileTypes: true })
      .filter((entry) => entry.isFile() && !isPassing.test(entry.name))
      .map(({ parentPath, name }) => join(parentPath, name))
      .filter((path) => {
        // Earlier versions dated none of their copies, which lay one folder higher.
        const isOlder = dirname(dirname(path)) === this.#folder;
        return isOlder ? (statSync(path).mode & 0o200) !== 0 : !isUntouched(path);
      });
    // A web page is saved with a folder of pictures, which stays whole.
    const wholeOf = (path: string) =>
      join(this.#folder, ...relative(this.#folder, path).split(sep).slice(0, COPY_DEPTH));
    return [...new Set(saved.map(wholeOf))];
  }
}

const MINUTE_MS = 60_000;
/** Each copy lies in a folder of its own, within that of its file. */
const COPY_DEPTH = 3;

/** Locks of programs, and copies that were never finished. */
const isPassing = /^\.|\.part$/;

/** Copies are dated to the full minute. Any other time tells that somebody has written there. */
function isUntouched(path: string): boolean {
  const found = statSync(path, { throwIfNoEntry: false });
  return found !== undefined && found.mtimeMs % MINUTE_MS === 0;
}

/** Takes the next free name, and gives the path. */
function copyBeside(path: string, folder: string | undefined): string {
  if (folder === undefined) throw new Error(`Nobody has said where ${path} belongs`);
  mkdirSync(folder, { recursive: true });
  for (let number = 0; ; number += 1) {
    const place = join(folder, numberedName(basename(path), number));
    try {
      if (statSync(path).isDirectory()) copyFolder(path, place);
      else copyFileSync(path, place, constants.COPYFILE_EXCL | constants.COPYFILE_FICLONE);
      return place;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== "EEXIST") throw error;
    }
  }
}

/** Nothing stays there of a copy that fails. */
function copyFolder(path: string, place: string): void {
  mkdirSync(place);
  try {
    cpSync(path, place, { recursive: true });
  } catch (error) {
    rmSync(place, { recursive: true, force: true });
    throw error;
  }
}
