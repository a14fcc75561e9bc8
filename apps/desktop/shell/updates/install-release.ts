// Runs by itself after the application has ended, and puts the new release where the
// old one was. Whatever goes wrong, a whole application stands there in the end.

import { execFileSync, spawn } from "node:child_process";
import { createHash } from "node:crypto";
import { createReadStream, existsSync, mkdirSync, renameSync, rmSync } from "node:fs";
import { join } from "node:path";
import { pipeline } from "node:stream/promises";

export interface Installation {
  readonly path: string;
  readonly sha256: string;
  readonly applicationDir: string;
  /** The application that must have ended first. */
  readonly processId: number;
  /** Starts the application again; null after a normal end. */
  readonly restart: readonly string[] | null;
}

const PATIENCE_MS = 60_000;

async function install(wanted: Installation): Promise<void> {
  const { path, sha256, applicationDir, processId, restart } = wanted;
  try {
    await ended(processId);
    // It has lain on the disk since it was checked.
    const hash = createHash("sha256");
    await pipeline(createReadStream(path), hash);
    if (hash.digest("hex") !== sha256) throw new Error("The downloaded release has changed");
    replace(applicationDir, path);
  } finally {
    rmSync(path, { force: true });
    const [program, ...args] = restart ?? [];
    if (program) spawn(program, args, { detached: true, stdio: "ignore" }).unref();
  }
}

function replace(applicationDir: string, archive: string): void {
  const next = `${applicationDir}.next`;
  const previous = `${applicationDir}.previous`;
  for (const folder of [next, previous]) rmSync(folder, { recursive: true, force: true });
  mkdirSync(next);
  execFileSync("tar", ["-xzf", archive, "-C", next, "--strip-components=1"]);
  if (!existsSync(join(next, "app", "shell", "main.js"))) {
    rmSync(next, { recursive: true });
    throw new Error("The release holds no application");
  }
  renameSync(applicationDir, previous);
  try {
    renameSync(next, applicationDir);
  } catch (error) {
    renameSync(previous, applicationDir);
    throw error;
  }
  rmSync(previous, { recursive: true, force: true });
}

async function ended(processId: number): Promise<void> {
  const end = Date.now() + PATIENCE_MS;
  while (isRunning(processId)) {
    if (Date.now() > end) throw new Error("The application did not end");
    await new Promise((resolve) => setTimeout(resolve, 100));
  }
}

function isRunning(processId: number): boolean {
  try {
    process.kill(processId, 0);
    return true;
  } catch {
    return false;
  }
}

await install(JSON.parse(process.argv[2] ?? "") as Installation);
