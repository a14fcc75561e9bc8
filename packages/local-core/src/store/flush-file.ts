import { closeSync, fsyncSync, openSync } from "node:fs";

/** Returns when the disk has all of it. */
export function flushFile(path: string): void {
  const file = openSync(path, "r+");
  try {
    fsyncSync(file);
  } finally {
    closeSync(file);
  }
}
