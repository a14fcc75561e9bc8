// When a disk is full the browser leaves what it could write beside the chosen place,
// under a name of its own, and tells nobody where. But it notes the folder in its
// preferences some seconds later, for the next time.

import { closeSync, openSync, readdirSync, readSync, rmSync } from "node:fs";
import { join } from "node:path";
import { readPreferences } from "./preferences.ts";

const NOTED_MS = 12_000;
const COMPARED_BYTES = 64 * 1024;

/** The content may be gone as soon as this returns. */
export function removeUnfinished(profileDir: string, content: string): void {
  const start = startOf(content);
  if (removeFrom(chosenFolder(profileDir), start)) return;
  setTimeout(() => removeFrom(chosenFolder(profileDir), start), NOTED_MS).unref();
}

function chosenFolder(profileDir: string): string | undefined {
  return readPreferences(profileDir).savefile?.default_directory;
}

/** Another browser may be downloading there: only what begins like our file is ours. */
export function removeFrom(folder: string | undefined, start: Buffer): boolean {
  if (folder === undefined) return false;
  try {
    const left = readdirSync(folder)
      .filter((name) => /^Unconfirmed \d+\.crdownload$/.test(name))
      .map((name) => join(folder, name))
      .filter((path) => isStart(startOf(path), start));
    for (const path of left) rmSync(path);
    return left.length > 0;
  } catch (error) {
    console.warn("[Windows] an unfinished file could not be removed:", error);
    return false;
  }
}

function isStart(part: Buffer, whole: Buffer): boolean {
  return part.length > 0 && whole.subarray(0, part.length).equals(part);
}

function startOf(path: string): Buffer {
  const file = openSync(path, "r");
  try {
    const bytes = Buffer.alloc(COMPARED_BYTES);
    return bytes.subarray(0, readSync(file, bytes, 0, COMPARED_BYTES, 0));
  } finally {
    closeSync(file);
  }
}
