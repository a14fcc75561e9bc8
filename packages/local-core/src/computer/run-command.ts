// What an agent of a model does on this computer, once it is allowed.

import { spawn } from "node:child_process";
import { randomUUID } from "node:crypto";
import { mkdir, rename, rm, writeFile } from "node:fs/promises";
import { dirname } from "node:path";
import type { LocalCore } from "../core.ts";

const MOST_OUTPUT = 60_000;
const LONGEST_MS = 5 * 60_000;

/** In the person's own environment, which holds no secret of ours. */
export async function runCommand(
  { programs }: Pick<LocalCore, "programs">,
  { command, cwd }: { readonly command: string; readonly cwd: string },
  stopped: AbortSignal,
): Promise<string> {
  const env = await programs.host.environment();
  await mkdir(cwd, { recursive: true });
  return new Promise((resolve, reject) => {
    const isWindows = process.platform === "win32";
    // A group of its own, so that all that it began ends with it.
    const child = spawn(command, { cwd, env, shell: true, detached: !isWindows, stdio: "pipe" });
    child.stdin.end();
    let output = "";
    const hear = (piece: Buffer) => {
      if (output.length < MOST_OUTPUT) output += piece;
    };
    child.stdout.on("data", hear);
    child.stderr.on("data", hear);
    const end = () => {
      if (child.pid === undefined) return;
      if (isWindows) spawn("taskkill", ["/pid", String(child.pid), "/t", "/f"]);
      else process.kill(-child.pid, "SIGKILL");
    };
    const timer = setTimeout(end, LONGEST_MS);
    stopped.addEventListener("abort", end, { once: true });
    child.on("error", reject);
    child.on("close", (code, signal) => {
      clearTimeout(timer);
      stopped.removeEventListener("abort", end);
      const how = signal ? `It was ended (${signal}).` : `It ended with code ${code}.`;
      resolve(`${output.slice(0, MOST_OUTPUT)}\n${how}`);
    });
  });
}

/** A file that was there is replaced only once the new one is whole. */
export async function writeWhole(path: string, content: string): Promise<void> {
  await mkdir(dirname(path), { recursive: true });
  const unfinished = `${path}.${randomUUID().slice(0, 8)}.tmp`;
  try {
    await writeFile(unfinished, content, { flush: true });
    await rename(unfinished, path);
  } catch (error) {
    await rm(unfinished, { force: true });
    throw error;
  }
}
