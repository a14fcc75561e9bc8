// Finds newer releases on the makers' signed feed, and puts them beside the version that
// runs. Once the application has ended, the next start tries the newest.

import { spawn } from "node:child_process";
import { createHash } from "node:crypto";
import { createWriteStream, mkdirSync, rmSync } from "node:fs";
import { join } from "node:path";
import { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import { Signal } from "@orvane/protocol/signal";
import { allBytes } from "../../platform/all-bytes.ts";
import type { Installation } from "./installation.ts";
import { compareVersions, type ReleaseArchive, readRelease } from "./release-manifest.ts";
import type { Updater, UpdaterEvent } from "./updater.ts";

export interface ReleaseFeed {
  readonly url: string;
  /** The key is in PEM form, and built into the application. */
  readonly publicKey: string;
}

export interface ReleaseUpdaterParts {
  readonly feed: ReleaseFeed;
  readonly version: string;
  /** The system, as in "linux-x64". */
  readonly system: string;
  readonly installation: Installation;
  readonly downloadsDir: string;
  readonly fetch: typeof globalThis.fetch;
  readonly quit: () => void;
}

const FEED_LIMIT = 1024 * 1024;

export class ReleaseUpdater implements Updater {
  readonly #said = new Signal<[UpdaterEvent]>();
  readonly onEvent = (callback: (event: UpdaterEvent) => void) => void this.#said.on(callback);
  /** What the feed offered last. */
  #offered: string | undefined;
  /** The version that lies beside this one. */
  #ready: string | undefined;
  /** One after the other: people may ask again while a release is on its way. */
  #downloading: Promise<void> = Promise.resolve();
  #checking: Promise<void> | undefined;
  #restart = false;

  readonly #parts: ReleaseUpdaterParts;

  constructor(parts: ReleaseUpdaterParts) {
    this.#parts = parts;
  }

  check(isWanted: boolean): Promise<void> {
    if (isWanted) this.#parts.installation.forgetRefused();
    this.#checking ??= this.#look()
      .catch((error) => {
        if (!this.#ready) throw error;
        // It comes with the next end, whatever has become of the feed.
        this.#said.fire({ kind: "downloaded", version: this.#ready, notes: null });
      })
      .finally(() => {
        this.#checking = undefined;
      });
    return this.#checking;
  }

  quitAndInstall(): void {
    // Better to hear of a failure now than after the application has ended.
    if (this.#ready) this.#parts.installation.choose(this.#ready);
    this.#restart = true;
    this.#parts.quit();
  }

  /** A downloaded release also comes with the next normal end. */
  installOnQuit(): void {
    if (!this.#ready) return;
    try {
      this.#parts.installation.choose(this.#ready);
    } catch (error) {
      console.error("[updater] the release was not installed:", error);
    }
    if (!this.#restart) return;
    // It waits until we are gone.
    const options = { detached: true, stdio: "ignore" } as const;
    spawn(process.execPath, process.argv.slice(1, 2), options).unref();
  }

  async #look(): Promise<void> {
    const { feed, version, system, installation } = this.#parts;
    this.#said.fire({ kind: "checking" });
    const text = (await allBytes(await this.#open(feed.url), FEED_LIMIT)).toString();
    const release = readRelease(text, { feedUrl: feed.url, publicKey: feed.publicKey, system });
    const isNewer = compareVersions(release.version, version) > 0;
    const isRefused = release.version === installation.refused?.version;
    this.#offered = isNewer && !isRefused && release.archive ? release.version : undefined;
    // What the makers have taken back shall not come with the next end.
    if (this.#ready !== this.#offered) this.#ready = undefined;
    const { notes, archive } = release;
    if (!isNewer || !archive) {
      this.#said.fire({ kind: "notAvailable" });
      return;
    }
    this.#said.fire({ kind: "available", version: release.version, notes });
    if (isRefused) throw new Error(`Orvane ${release.version} did not start`);
    // People go on working meanwhile.
    this.#downloading = this.#downloading
      .then(async () => {
        if (this.#offered !== release.version) return;
        if (!installation.has(release.version)) await this.#download(release.version, archive);
        this.#ready = release.version;
        this.#said.fire({ kind: "downloaded", version: release.version, notes });
      })
      .catch((error) => this.#said.fire({ kind: "error", error }));
  }

  async #download(version: string, { url, size, sha256 }: ReleaseArchive): Promise<void> {
    const { downloadsDir, installation } = this.#parts;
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
    try {
      const path = join(downloadsDir, "release.tar.gz");
      await pipeline(await this.#open(url), counted, createWriteStream(path, { mode: 0o600 }));
      if (received !== size || hash.digest("hex") !== sha256)
        throw new Error("The release arrived broken");
      await installation.add(version, path);
    } finally {
      rmSync(downloadsDir, { recursive: true, force: true });
    }
  }

  async #open(url: string): Promise<Readable> {
    if (!url.startsWith("https:")) throw new Error("Releases only come over https");
    const response = await this.#parts.fetch(url, { redirect: "error" });
    if (!response.ok || !response.body) throw new Error(`${url} answered ${response.status}`);
    return Readable.fromWeb(response.body as Parameters<typeof Readable.fromWeb>[0]);
  }
}
