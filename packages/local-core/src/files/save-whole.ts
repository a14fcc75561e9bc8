import { randomUUID } from "node:crypto";
import { rmSync } from "node:fs";
import { rename } from "node:fs/promises";
import { dirname, join } from "node:path";
import { markOrigin } from "./mark-of-origin.ts";

/** Puts the bytes of a file at a path. */
export type WriteFile = (path: string) => Promise<void>;

/** A file that others sent, whole under its name, or not there at all. */
export async function saveWhole(
  destination: string,
  write: WriteFile,
  finish: WriteFile = async () => {},
): Promise<void> {
  // The name that the person chose may be as long as names can be.
  const unfinished = join(dirname(destination), `${randomUUID()}.part`);
  try {
    await write(unfinished);
    await markOrigin(unfinished);
    await finish(unfinished);
    await rename(unfinished, destination);
  } catch (error) {
    rmSync(unfinished, { force: true });
    throw error;
  }
}
