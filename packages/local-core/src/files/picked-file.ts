// A file of this computer that somebody picked. Until it is read, be it for another try much
// later, something else may have taken its place.

import { constants } from "node:fs";
import { type FileHandle, open } from "node:fs/promises";
import { fail } from "../failure.ts";

/** Neither behind a link nor waiting for somebody at the other end. Windows knows no such flags. */
const READ_AS_IT_IS =
  constants.O_RDONLY | (constants.O_NOFOLLOW ?? 0) | (constants.O_NONBLOCK ?? 0);

export async function openPicked(path: string): Promise<FileHandle> {
  const file = await open(path, READ_AS_IT_IS);
  if ((await file.stat()).isFile()) return file;
  await file.close();
  return fail("validation", "file_unreadable", "not a regular file");
}
