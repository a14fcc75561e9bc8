/*
 * Reads how much memory processes hold, in KiB, and gathers it in one map by process number: from
 * the status files on Linux, from tasklist on Windows, from ps elsewhere. A file that can't be
 * read drops only its own process, while a failed command rejects the whole call.
 */
import { execFile } from "node:child_process";
import { readFile } from "node:fs/promises";
import { promisify } from "node:util";

const run = promisify(execFile);

/** What each of these processes holds for itself. Those that have ended are left out. */
export async function residentKiB(ids: readonly number[]): Promise<ReadonlyMap<number, number>> {
  if (ids.length === 0) return new Map();
  switch (process.platform) {
    case "linux":
      return new Map((await Promise.all(ids.map(statusOf))).flat());
    case "win32": {
      const { stdout } = await run("tasklist", ["/FO", "CSV", "/NH"]);
      // The table isn't narrowed to the ids, so the map may hold other processes, too.
      const rows = stdout.matchAll(/^"[^"]*","(\d+)",.*"([^"]*)"\s*$/gm);
      return new Map(Array.from(rows, ([, id, size]) => [Number(id), digitsOf(size)]));
    }
    default: {
      const { stdout } = await run("ps", ["-o", "pid=,rss=", "-p", ids.join()]);
      const rows = stdout.matchAll(/^\s*(\d+)\s+(\d+)/gm);
      return new Map(Array.from(rows, ([, id, size]) => [Number(id), Number(size)]));
    }
  }
}

async function statusOf(id: number): Promise<[number, number][]> {
  const status = await readFile(`/proc/${id}/status`, "utf8").catch(() => undefined);
  if (status === undefined) return [];
  // Not the program's own files, which all processes share.
  const sizes = [...status.matchAll(/^Rss(?:Anon|Shmem):\s+(\d+)/gm)];
  return [[id, sizes.reduce((sum, [, size]) => sum + Number(size), 0)]];
}

/**
 * Drops separators and unit, so "12,345 K" gives 12345. Text without digits gives 0.
 */
function digitsOf(text = ""): number {
  return Number(text.replace(/\D/g, ""));
}
