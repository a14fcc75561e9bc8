// The store as it was before a newer version changed its form. An older version can't open
// the changed one, and so has a way back for some days.

import { copyFileSync, renameSync, rmSync } from "node:fs";
import type Database from "better-sqlite3";
import { flushFile } from "./flush-file.ts";
import { FORMER, NEWER, olderCopies } from "./older-copies.ts";

/** When a newer release was tried that never showed a window, in milliseconds. */
export interface FailedTry {
  readonly from: number;
  readonly to: number;
}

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

/**
 * Nobody has written anything since a release changed the store that never showed a window:
 * the copy takes its place again. False when there is none from then.
 */
export function restoreFormer(path: string, newestForm: number, { from, to }: FailedTry): boolean {
  const former = olderCopies(path)
    .filter(({ kind, mark }) => kind === FORMER && Number(mark) <= newestForm)
    .filter(({ madeAt }) => madeAt >= from && madeAt <= to)
    .sort((left, right) => right.madeAt - left.madeAt)[0];
  if (!former) return false;
  copyFileSync(path, `${path}${NEWER}${new Date().toISOString().replaceAll(":", "-")}`);
  for (const ending of ["-wal", "-shm"]) rmSync(path + ending, { force: true });
  renameSync(former.path, path);
  return true;
}
