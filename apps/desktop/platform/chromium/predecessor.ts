// A browser that outlived the application which had started it, because it hung or
// lost its pipe. It holds our profile, and would keep every later one from starting.

import { execFile } from "node:child_process";
import { readlinkSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { promisify } from "node:util";

const run = promisify(execFile);

/** So long an orderly end may take. */
const PATIENCE_MS = 2000;

/** Call it only as the one application that uses this profile. */
export async function endPredecessor(profileDir: string): Promise<void> {
  const end = performance.now() + PATIENCE_MS;
  for (;;) {
    const holder = await findHolder(profileDir);
    if (holder === undefined) return;
    if (performance.now() > end) {
      console.warn("[Windows] a browser of an earlier run still held the profile, and was ended");
      process.kill(holder, "SIGKILL");
      return;
    }
    await new Promise((resolve) => setTimeout(resolve, 50));
  }
}

async function findHolder(profileDir: string): Promise<number | undefined> {
  const ids = process.platform === "win32" ? await idsInWindows(profileDir) : lockOwner(profileDir);
  for (const id of ids) if (await isOurs(id, profileDir)) return id;
  return undefined;
}

/** The browser's own lock is a link to "host-process". */
export function lockOwner(profileDir: string): number[] {
  try {
    const [, id] = /-(\d+)$/.exec(readlinkSync(join(profileDir, "SingletonLock"))) ?? [];
    return id ? [Number(id)] : [];
  } catch {
    return [];
  }
}

/** The system may have given the number to another program since. */
async function isOurs(id: number, profileDir: string): Promise<boolean> {
  if (process.platform === "win32") return true;
  const command =
    process.platform === "linux"
      ? readFile(`/proc/${id}/cmdline`, "utf8")
      : run("ps", ["-ww", "-o", "command=", "-p", String(id)]).then(({ stdout }) => stdout);
  return (await command.catch(() => "")).includes(`--user-data-dir=${profileDir}`);
}

async function idsInWindows(profileDir: string): Promise<number[]> {
  const script =
    "Get-CimInstance Win32_Process | Where-Object { $_.CommandLine -and $_.CommandLine.Contains($env:ORVANE_PROFILE) -and -not $_.CommandLine.Contains('--type=') } | ForEach-Object { $_.ProcessId }";
  const env = { ...process.env, ORVANE_PROFILE: `--user-data-dir=${profileDir}` };
  const args = ["-NoProfile", "-Command", script];
  const { stdout } = await run("powershell", args, { env }).catch(() => ({ stdout: "" }));
  return stdout.split(/\s+/).filter(Boolean).map(Number);
}
