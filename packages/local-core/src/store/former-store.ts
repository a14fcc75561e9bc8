// The store as it was before a newer version changed its form. An older version can't open
// the changed one, and so has a way back for some days.

import { copyFileSync, readdirSync, renameSync, rmSync, statSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import type Database from "better-sqlite3";
import { flushFile } from "./flush-file.ts";

/** When a newer release was tried that never showed a window, in milliseconds. */
export interface FailedTry {
  readonly from: number;
  readonly to: number;
}

const FORMER = "-form-";
const KEPT_MS = 7 * 24 * 60 * 60_000;

export function keepFormer(database: Database.Database, path: string, form: number): void {
  const unfinished = `${path}-unfinished-copy`;
  // One that was cut off would be in the way.
  rmSync(unfinished, { force: true });
  try {
    database.prepare("VACUUM INTO ?").run(unfinished);
    flushFile(unfinished);
    renameSync(unfinished, `${path}${FORMER}${form}`);
  } catch (error) {
    // A full disk needs the room.
    rmSync(unfinished, { force: true });
    throw error;
  }
}

export function dropOldFormer(path: string): void {
  for (const { copy, madeAt } of formerOf(path))
    if (Date.now() - madeAt > KEPT_MS) rmSync(copy, { force: true });
}

/**
 * Nobody has written anything since a release changed the store that never showed a window:
 * the copy takes its place again. False when there is none from then.
 */
export function restoreFormer(path: string, newestForm: number, { from, to }: FailedTry): boolean {
  const former = formerOf(path)
    .filter(({ form, madeAt }) => form <= newestForm && madeAt >= from && madeAt <= to)
    .sort((left, right) => right.madeAt - left.madeAt)[0];
  if (!former) return false;
  copyFileSync(path, `${path}.newer-${new Date().toISOString().replaceAll(":", "-")}`);
  for (const ending of ["-wal", "-shm"]) rmSync(path + ending, { force: true });
  renameSync(former.copy, path);
  return true;
}

function formerOf(path: string) {
  const beginning = basename(path) + FORMER;
  return readdirSync(dirname(path))
    .filter((name) => name.startsWith(beginning))
    .map((name) => {
      const copy = join(dirname(path), name);
      const form = Number(name.slice(beginning.length));
      return { copy, form, madeAt: statSync(copy).mtimeMs };
    });
}
