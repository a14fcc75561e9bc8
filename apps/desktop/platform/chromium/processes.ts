// Which process shows which frame. The protocol names none, but a trace does, and
// taking one costs some 30 ms: so the answer is kept until frames come or go.

import { execFile } from "node:child_process";
import { readFile } from "node:fs/promises";
import { promisify } from "node:util";
import type { ProtocolRecord } from "./devtools.ts";
import type { ChromiumPage } from "./page.ts";

type Frames = ReadonlySet<string>;

export class ProcessFinder {
  private known: Promise<ReadonlyMap<string, number>> | undefined;
  private knownFor: ChromiumPage | undefined;
  /** The browser takes one trace at a time, and ends none while a process hangs. */
  private lastTrace: Promise<unknown> = Promise.resolve();

  forget(): void {
    this.known = undefined;
  }

  async memoryKiB(page: ChromiumPage, frames: Frames): Promise<number | undefined> {
    const processes = await this.of(page, frames);
    if (processes.length === 0) return undefined;
    const sizes = await Promise.all(processes.map(residentKiB));
    return sizes.reduce((sum, size) => sum + size, 0);
  }

  /** Never those that the page itself lives in. */
  private async of(page: ChromiumPage, frames: Frames): Promise<number[]> {
    if (this.knownFor !== page) this.forget();
    this.knownFor = page;
    this.known ??= this.trace(page);
    const processes = await this.known;
    const own = new Set([...frames].map((frame) => processes.get(frame)));
    own.delete(undefined);
    own.delete(processes.get(page.mainFrame ?? ""));
    return [...own] as number[];
  }

  private trace(page: ChromiumPage): Promise<ReadonlyMap<string, number>> {
    const found = this.lastTrace.then(() => trace(page));
    this.lastTrace = found.catch(() => this.forget());
    return found;
  }
}

async function trace(page: ChromiumPage): Promise<ReadonlyMap<string, number>> {
  const found = new Map<string, number>();
  await page.trace("disabled-by-default-devtools.timeline", (event: ProtocolRecord) => {
    for (const { frame, processId } of event.args?.data?.frames ?? []) found.set(frame, processId);
  });
  return found;
}

async function residentKiB(id: number): Promise<number> {
  try {
    if (process.platform === "linux") {
      const status = await readFile(`/proc/${id}/status`, "utf8");
      // Not the program's own files, which all processes share.
      const sizes = [...status.matchAll(/^Rss(?:Anon|Shmem):\s+(\d+)/gm)];
      return sizes.reduce((sum, [, size]) => sum + Number(size), 0);
    }
    if (process.platform === "win32") {
      const query = ["/FI", `PID eq ${id}`, "/FO", "CSV", "/NH"];
      const { stdout } = await promisify(execFile)("tasklist", query);
      return Number((/"([^"]*)"\s*$/.exec(stdout)?.[1] ?? "").replace(/\D/g, ""));
    }
    const { stdout } = await promisify(execFile)("ps", ["-o", "rss=", "-p", String(id)]);
    return Number(stdout);
  } catch {
    // It has ended.
    return 0;
  }
}
