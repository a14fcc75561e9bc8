// Where a packaged application lies. Every version has a folder of its own, so whoever
// runs one keeps all its files while another arrives. One rename changes which of them
// starts, and only a release that has shown a window gets there:
//
//   orvane            starts what `current` names
//   current           1.0.0
//   next              a newer release, which has yet to show its first window
//   refused           one that never did
//   versions/1.0.0    the application

import { execFile } from "node:child_process";
import {
  accessSync,
  chmodSync,
  closeSync,
  constants,
  existsSync,
  fsyncSync,
  openSync,
  readdirSync,
  renameSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { mkdir, open, readdir, rename, rm } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { promisify } from "node:util";
import type { FailedTry } from "@orvane/local-core/store/former-store";
import { isRecord } from "@orvane/protocol/raw-record";
import { readIfThere } from "../../platform/desktop/read-if-there.ts";
import { compareVersions } from "./release-manifest.ts";

/** A release on its way to become the one that starts. */
export interface Candidate {
  readonly version: string;
  /** How often it was started without a window. */
  readonly tries: number;
  readonly firstTryAt: number;
  /** When it was refused; 0 for one that still has its chance. */
  readonly lastTryAt: number;
}

const run = promisify(execFile);
const isWindows = process.platform === "win32";

const START = join("app", "shell", "start.js");
/** Whoever runs a version holds a lock on this file of it. */
const IN_USE = "in-use";
/** Unfinished folders begin so, with the number of the process that makes them. */
const UNPACKED = ".new-";
const GONE = ".gone-";

/** The makers may have mended it by then, or the disk has room again. */
const REFUSED_MS = 7 * 24 * 60 * 60_000;

export class Installation {
  readonly version: string;
  readonly #folder: string;
  readonly #versions: string;

  /** `home` is the folder of the version that runs. */
  constructor(home: string) {
    this.version = basename(home);
    this.#versions = dirname(home);
    this.#folder = dirname(this.#versions);
  }

  /** Starts whichever version is the current one. */
  get starter(): string {
    return join(this.#folder, "orvane");
  }

  /** Others may use it, too, and one of them looks after it. */
  get isWritable(): boolean {
    try {
      accessSync(this.#folder, constants.W_OK);
      accessSync(this.#versions, constants.W_OK);
      return true;
    } catch {
      return false;
    }
  }

  get current(): string | undefined {
    return this.#read("current")?.trim();
  }

  get next(): Candidate | undefined {
    return readCandidate(this.#read("next"));
  }

  get refused(): Candidate | undefined {
    const refused = readCandidate(this.#read("refused"));
    return refused && Date.now() - refused.lastTryAt < REFUSED_MS ? refused : undefined;
  }

  /** This version runs for the first time, and another waits to take its place back. */
  get isTried(): boolean {
    return this.next?.version === this.version && this.current !== this.version;
  }

  /** When a newer release was tried and left, if one was: this version takes back what it did. */
  get failedTry(): FailedTry | undefined {
    const { next, refused } = this;
    if (next && next.tries > 0 && !this.isTried) return { from: next.firstTryAt, to: Date.now() };
    return refused && { from: refused.firstTryAt, to: refused.lastTryAt };
  }

  /** The lock's file of the version that runs. */
  get inUse(): string {
    return join(this.#versions, this.version, IN_USE);
  }

  has(version: string): boolean {
    return existsSync(join(this.#versions, version, START));
  }

  /** The program and its first argument. */
  commandOf(version: string): [program: string, script: string] {
    const home = join(this.#versions, version);
    const own = join(home, isWindows ? "node.exe" : "node");
    return [existsSync(own) ? own : process.execPath, join(home, START)];
  }

  /** A folder that has its name is whole, and on the disk. */
  async add(version: string, archive: string): Promise<void> {
    if (this.has(version)) return;
    const unpacked = join(this.#versions, `${UNPACKED}${process.pid}`);
    await rm(unpacked, { recursive: true, force: true });
    await mkdir(unpacked);
    try {
      // Others on this computer shall be able to run it, whoever unpacks it.
      const rights = ["--no-same-owner", "--preserve-permissions"];
      await run("tar", ["-xzf", archive, "-C", unpacked, "--strip-components=1", ...rights]);
      const found = join(unpacked, "versions", version);
      if (!existsSync(join(found, START))) throw new Error("The release holds no application");
      await flush(found);
      await rename(found, join(this.#versions, version));
      flushFolder(this.#versions);
    } finally {
      await rm(unpacked, { recursive: true, force: true });
    }
  }

  /** The next start tries it. */
  choose(version: string): void {
    this.keepTrying({ version, tries: 0, firstTryAt: 0, lastTryAt: 0 });
  }

  keepTrying(candidate: Candidate): void {
    this.#write("next", JSON.stringify(candidate));
  }

  refuse(candidate: Candidate): void {
    this.#write("refused", JSON.stringify({ ...candidate, lastTryAt: Date.now() }));
    rmSync(join(this.#folder, "next"), { force: true });
  }

  /** Somebody wants it tried once more. */
  forgetRefused(): void {
    rmSync(join(this.#folder, "refused"), { force: true });
  }

  /** People see that the start takes its time: the version that started this one need not watch. */
  showBusy(): void {
    const { next } = this;
    if (!next || !this.isTried) return;
    if (process.connected) process.send?.("busy");
    // Earlier versions open no channel, and look for the process in the file.
    else this.#write("next", JSON.stringify({ ...next, busyId: process.pid }));
  }

  /** This version has shown its window. */
  settle(): void {
    const { next } = this;
    if (this.isTried) this.#write("current", `${this.version}\n`);
    if (next?.version === this.version)
      for (const name of ["next", "refused"]) rmSync(join(this.#folder, name), { force: true });
    // It was tried before this one, and showed none.
    else if (next && next.tries > 0) this.refuse(next);
  }

  /** Clears away older versions that nobody runs, and what was left unfinished. */
  async clear(isFree: (lockFile: string) => boolean): Promise<void> {
    const { current = this.version } = this;
    for (const name of readdirSync(this.#folder)) {
      const [, writer] = /^(?:current|next|refused)\.(\d+)$/.exec(name) ?? [];
      if (writer && !isRunning(Number(writer))) rmSync(join(this.#folder, name), { force: true });
    }
    for (const name of readdirSync(this.#versions)) {
      const folder = join(this.#versions, name);
      const isLeft = name.startsWith(UNPACKED) && !isRunning(Number(name.slice(UNPACKED.length)));
      const isOld =
        /^\d/.test(name) &&
        name !== this.version &&
        name !== this.next?.version &&
        (compareVersions(name, current) < 0 || name === this.refused?.version) &&
        isFree(join(folder, IN_USE));
      if (!isLeft && !isOld && !name.startsWith(GONE)) continue;
      // Half a version must not look like a whole one.
      const gone = isOld ? join(this.#versions, GONE + name) : folder;
      if (isOld) renameSync(folder, gone);
      await rm(gone, { recursive: true, force: true });
    }
  }

  #read(name: string): string | undefined {
    return readIfThere(join(this.#folder, name));
  }

  /** Either the old text stands there or the new one, even after a power cut. */
  #write(name: string, text: string): void {
    const path = join(this.#folder, name);
    const written = `${path}.${process.pid}`;
    const file = openSync(written, "w");
    try {
      writeFileSync(file, text);
      fsyncSync(file);
    } finally {
      closeSync(file);
    }
    chmodSync(written, 0o644);
    renameSync(written, path);
    flushFolder(this.#folder);
  }
}

function readCandidate(text: string | undefined): Candidate | undefined {
  try {
    const found: unknown = JSON.parse(text ?? "");
    const { version, tries, firstTryAt, lastTryAt } = isRecord(found) ? found : {};
    if (typeof version !== "string" || !/^\d+(\.\d+)*$/.test(version)) return undefined;
    return {
      version,
      tries: Number(tries) || 0,
      firstTryAt: Number(firstTryAt) || 0,
      lastTryAt: Number(lastTryAt) || 0,
    };
  } catch {
    return undefined;
  }
}

async function flush(folder: string): Promise<void> {
  for (const entry of await readdir(folder, { withFileTypes: true })) {
    const path = join(folder, entry.name);
    if (entry.isDirectory()) await flush(path);
    if (!entry.isFile()) continue;
    const file = await open(path, isWindows ? "r+" : "r");
    await file.sync().finally(() => file.close());
  }
  flushFolder(folder);
}

/** The names in it. Windows keeps them by itself. */
function flushFolder(path: string): void {
  if (isWindows) return;
  const folder = openSync(path, "r");
  try {
    fsyncSync(folder);
  } finally {
    closeSync(folder);
  }
}

function isRunning(processId: number): boolean {
  try {
    return process.kill(processId, 0);
  } catch (error) {
    // It is somebody else's.
    return (error as NodeJS.ErrnoException).code === "EPERM";
  }
}
