// Which files belong to a folder, whatever links and dots their paths hold.

import { readlink, realpath } from "node:fs/promises";
import { dirname, isAbsolute, relative, resolve, sep } from "node:path";

export async function isInside(folder: string, path: string): Promise<boolean> {
  if (!isAbsolute(path)) return false;
  const way = relative(await realpath(folder), await truePath(resolve(path)));
  return way !== ".." && !way.startsWith(`..${sep}`) && !isAbsolute(way);
}

/** Of a file that may not exist yet, by the nearest folder that does. */
async function truePath(path: string): Promise<string> {
  try {
    return await realpath(path);
  } catch {
    const above = dirname(path);
    if (above === path) return path;
    const folder = await truePath(above);
    const target = await readlink(path).catch(() => relative(above, path));
    return resolve(folder, target);
  }
}
