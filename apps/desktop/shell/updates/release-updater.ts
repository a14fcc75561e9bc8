// Finds newer releases on the makers' signed feed and downloads them. A program of
// its own replaces the application's folder once the application has ended.

import { spawn } from "node:child_process";
import { createHash } from "node:crypto";
import {
  accessSync,
  constants,
  copyFileSync,
  createWriteStream,
  mkdirSync,
  renameSync,
  rmSync,
} from "node:fs";
import { dirname, join } from "node:path";
import { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import { Signal } from "../../platform/signal.ts";
import type { Installation } from "./install-release.ts";
import { compareVersions, type ReleaseArchive, readRelease } from "./release-manifest.ts";
import type { Updater, UpdaterEvent } from "./updater.ts";

export interface ReleaseFeed {
  readonly url: string;
  /** In PEM form, built into the application. */
  readonly publicKey: string;
}

export interface ReleaseUpdaterParts {
  readonly feed: ReleaseFeed;
  readonly version: string;
  /** As "linux-x64". */
  readonly system: string;
  /** The application's own folder, which a release replaces whole. */
  readonly applicationDir: string;
  readonly downloadsDir: string;
  /** The program that replaces it. */
  readonly installerPath: string;
  readonly fetch: typeof globalThis.fetch;
  readonly quit: () => void;
}

interface Downloaded {
  readonly path: string;
  readonly sha256: string;
}

const FEED_LIMIT = 1024 * 1024;
const INSTALLER = "install-release.mjs";

export class ReleaseUpdater implements Updater {
  readonly #said = new Signal<[UpdaterEvent]>();
  readonly onEvent = (callback: (event: UpdaterEvent) => void) => void this.#said.on(callback);
  #downloaded: Downloaded | undefined;
  /** One after the other: people may ask again while a release is on its way. */
  #downloading: Promise<void> = Promise.resolve();
  #checking: Promise<void> | undefined;
  #restart = false;

  readonly #parts: ReleaseUpdaterParts;

  constructor(parts: ReleaseUpdaterParts) {
    this.#parts = parts;
  }

  check(): Promise<void> {
    this.#checking ??= this.#look().finally(() => {
      this.#checking = undefined;
    });
    return this.#checking;
  }

  quitAndInstall(): void {
    // Better to hear now than after the application has ended.
    accessSync(dirname(this.#parts.applicationDir), constants.W_OK);
    accessSync(this.#parts.applicationDir, constants.W_OK);
    this.#restart = true;
    this.#parts.quit();
  }

  /** A downloaded release also comes with the next normal end. */
  installOnQuit(): void {
    if (!this.#downloaded) return;
    const { applicationDir, downloadsDir } = this.#parts;
    const installation: Installation = {
      ...this.#downloaded,
      applicationDir,
      processId: process.pid,
      restart: this.#restart ? [process.execPath, ...process.argv.slice(1, 2)] : null,
    };
    const options = { detached: true, stdio: "ignore", cwd: downloadsDir } as const;
    const installer = join(downloadsDir, INSTALLER);
    spawn(process.execPath, [installer, JSON.stringify(installation)], options).unref();
  }

  async #look(): Promise<void> {
    const { feed, version, system } = this.#parts;
    this.#said.fire({ kind: "checking" });
    const text = (await this.#read(feed.url, FEED_LIMIT)).toString();
    const release = readRelease(text, { feedUrl: feed.url, publicKey: feed.publicKey, system });
    const difference = compareVersions(release.version, version);
    if (difference < 0) throw new Error(`The feed offers ${release.version}, which is older`);
    if (difference === 0 || !release.archive) {
      this.#said.fire({ kind: "notAvailable" });
      return;
    }
    const { notes, archive } = release;
    this.#said.fire({ kind: "available", version: release.version, notes });
    // People go on working meanwhile.
    this.#downloading = this.#downloading
      .then(async () => {
        this.#downloaded = await this.#download(archive);
        this.#said.fire({ kind: "downloaded", version: release.version, notes });
      })
      .catch((error) => this.#said.fire({ kind: "error", error }));
  }

  async #download({ url, size, sha256 }: ReleaseArchive): Promise<Downloaded> {
    const { downloadsDir, installerPath } = this.#parts;
    const path = join(downloadsDir, `${sha256}.tar.gz`);
    if (this.#downloaded?.path === path) return this.#downloaded;
    this.#downloaded = undefined;
    rmSync(downloadsDir, { recursive: true, force: true });
    mkdirSync(downloadsDir, { recursive: true, mode: 0o700 });

    const hash = createHash("sha256");
    let received = 0;
    let told = 0;
    const said = this.#said;
    async function* counted(chunks: AsyncIterable<Uint8Array>) {
      for await (const chunk of chunks) {
        received += chunk.length;
        if (received > size) throw new Error("The release is larger than its feed says");
        hash.update(chunk);
        const percent = Math.floor((received / size) * 100);
        if (percent > told) said.fire({ kind: "progress", percent });
        told = percent;
        yield chunk;
      }
    }
    const unchecked = `${path}.part`;
    try {
      await pipeline(await this.#open(url), counted, createWriteStream(unchecked, { mode: 0o600 }));
      if (received !== size || hash.digest("hex") !== sha256)
        throw new Error("The release arrived broken");
      // The application's folder, with the installer in it, is what gets replaced. The
      // copy is made now: a full disk must not get in the way of the application's end.
      copyFileSync(installerPath, join(downloadsDir, INSTALLER));
      renameSync(unchecked, path);
      return { path, sha256 };
    } catch (error) {
      rmSync(unchecked, { force: true });
      throw error;
    }
  }

  async #read(url: string, limit: number): Promise<Buffer> {
    const chunks: Buffer[] = [];
    let length = 0;
    for await (const chunk of await this.#open(url)) {
      length += chunk.length;
      if (length > limit) throw new Error("The release feed is too long");
      chunks.push(Buffer.from(chunk));
    }
    return Buffer.concat(chunks);
  }

  async #open(url: string): Promise<Readable> {
    if (!url.startsWith("https:")) throw new Error("Releases only come over https");
    const response = await this.#parts.fetch(url, { redirect: "error" });
    if (!response.ok || !response.body) throw new Error(`${url} answered ${response.status}`);
    return Readable.fromWeb(response.body as Parameters<typeof Readable.fromWeb>[0]);
  }
}
