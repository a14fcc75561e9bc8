// Which files belong to a folder, whatever links and dots their paths hold; and how agents read
// and write them.

import { randomUUID } from "node:crypto";
import { constants } from "node:fs";
import {
  chmod,
  mkdir,
  open,
  readlink,
  realpath,
  rename,
  rm,
  stat,
  writeFile,
} from "node:fs/promises";
import { homedir } from "node:os";
import { dirname, isAbsolute, join, relative, resolve, sep } from "node:path";
import { buffer } from "node:stream/consumers";
import { normalizeLocale } from "@orvane/protocol/i18n/locales";
import { areText, decodeTextBytes } from "@orvane/protocol/text-bytes";

/** Tools take "~" for the person's home, as shells do. */
export const wholePath = (folder: string, path: string): string =>
  resolve(
    folder,
    path.replace(/^~(?=[\\/]|$)/, () => homedir()),
  );

export async function isInside(folder: string, path: string): Promise<boolean> {
  if (!isAbsolute(path)) return false;
  const way = relative(await realpath(folder), await truePath(path));
  return way !== ".." && !way.startsWith(`..${sep}`) && !isAbsolute(way);
}

/** Systems follow as many links. */
const MOST_LINKS = 40;

/** Where a path leads, also that of a file that doesn't exist yet. */
export async function truePath(path: string, linksLeft = MOST_LINKS): Promise<string> {
  try {
    return await realpath(path);
  } catch (error) {
    const above = dirname(path);
    if (above === path) return path;
    const folder = await truePath(above, linksLeft);
    const target = await readlink(path).catch(() => undefined);
    if (target === undefined) return resolve(folder, relative(above, path));
    if (linksLeft === 0) throw error;
    return truePath(resolve(folder, target), linksLeft - 1);
  }
}

const LARGEST_TEXT = 16 * 1024 * 1024;

/**
 * Older programs write the letters of their country in a way of its own. `locale` is the reader's,
 * or else the computer's.
 */
export async function readText(path: string, locale = ownLocale()): Promise<string> {
  const bytes = await readPlainFile(path);
  if (!areText(bytes)) throw new Error(`${path} is no text file`);
  return decodeTextBytes(bytes, locale);
}

const ownLocale = () => normalizeLocale(new Intl.DateTimeFormat().resolvedOptions().locale);

/** Reads a file that isn't too large: devices and pipes have no end, nor have some that tell no size. */
export async function readPlainFile(path: string, mostBytes = LARGEST_TEXT): Promise<Buffer> {
  const file = await open(path, constants.O_RDONLY | constants.O_NONBLOCK);
  try {
    if (!(await file.stat()).isFile()) throw new Error(`${path} is no plain file`);
    const bytes = await buffer(file.createReadStream({ end: mostBytes }));
    if (bytes.length > mostBytes) throw new Error(`${path} is too large`);
    return bytes;
  } finally {
    await file.close();
  }
}

/** A file that was there is replaced only once the new one is whole, and a device or pipe never. */
export async function writeWhole(path: string, content: string): Promise<void> {
  const old = await stat(path).catch(() => undefined);
  if (old?.isFile() === false) throw new Error(`${path} is no plain file`);
  await mkdir(dirname(path), { recursive: true });
  const unfinished = join(dirname(path), `${randomUUID()}.tmp`);
  try {
    await writeFile(unfinished, content, { flush: true, mode: 0o600 });
    // Whoever could read or run the old one can do so with the new one, and nobody else.
    await chmod(unfinished, old ? old.mode & 0o777 : 0o666 & ~process.umask());
    await rename(unfinished, path);
  } catch (error) {
    await rm(unfinished, { force: true });
    throw error;
  }
}
