// Where to save is asked by the browser's own file dialog, the system's real one. The
// browser downloads the finished file from us while it asks, and replaces what stands
// in the chosen place only once it has the whole of it there.

import { createReadStream } from "node:fs";
import { stat } from "node:fs/promises";
import { basename } from "node:path";
import { Readable } from "node:stream";
import type { HostResponse, SaveOptions } from "../host.ts";
import type { BodyServer } from "./body-server.ts";
import type { DevToolsSession } from "./devtools.ts";
import { removeUnfinished } from "./unfinished-download.ts";
import type { ChromiumWindow } from "./window.ts";

/** The browser has asked for the file by then, or never will. */
const BEGIN_MS = 10_000;

export class SaveDialog {
  #last: Promise<unknown> = Promise.resolve();

  readonly #browser: () => Promise<DevToolsSession>;
  readonly #bodies: BodyServer;
  readonly #profileDir: () => string;

  constructor(
    browser: () => Promise<DevToolsSession>,
    bodies: BodyServer,
    profileDir: () => string,
  ) {
    this.#browser = browser;
    this.#bodies = bodies;
    this.#profileDir = profileDir;
  }

  /** One at a time, as the browser asks for one file after the other. */
  save(window: ChromiumWindow, options: SaveOptions): Promise<string | null> {
    const saved = this.#last.then(() => this.#ask(window, options));
    this.#last = saved.catch(() => undefined);
    return saved;
  }

  async #ask(window: ChromiumWindow, options: SaveOptions): Promise<string | null> {
    const url = this.#bodies.offer(await attachment(options));
    const browser = await this.#browser();
    const behave = (behavior: "default" | "deny") =>
      browser.call("Browser.setDownloadBehavior", { behavior, eventsEnabled: true });
    await behave("default");
    const offs: (() => void)[] = [];
    try {
      return await new Promise<string | null>((resolve, reject) => {
        const fail = (reason: string) => reject(new Error(`The file was not saved: ${reason}`));
        const late = setTimeout(fail, BEGIN_MS, "the browser did not ask for it");
        const answer = new PersonsAnswer();
        let download: string | undefined;
        offs.push(
          () => clearTimeout(late),
          browser.on("Browser.downloadWillBegin", (begun) => {
            if (begun.url !== url) return;
            download = begun.guid;
            clearTimeout(late);
          }),
          browser.on("Browser.downloadProgress", (progress) => {
            const { guid, state, filePath, receivedBytes, totalBytes } = progress;
            if (guid !== download) return;
            const now = performance.now();
            if (state === "inProgress") answer.reported(now, receivedBytes === totalBytes);
            else if (state === "completed") resolve(filePath);
            else if (answer.isNo(now)) resolve(null);
            else {
              removeUnfinished(this.#profileDir(), options.content);
              fail("the browser could not write it");
            }
          }),
          window.page.onDestroyed(() => resolve(null)),
          window.page.onProcessGone((reason) => fail(`the page has ${reason}`)),
        );
        // Outside the document no listener of the page sees the click.
        const link = `Object.assign(document.createElement("a"), { href: ${JSON.stringify(url)} })`;
        window.page.relays.evaluate(`${link}.click()`).catch(reject);
      });
    } finally {
      for (const off of offs) off();
      await behave("deny").catch(() => undefined);
    }
  }
}

/** No person finds a place so soon, and the browser's reports follow each other faster. */
const CHOICE_MS = 1000;
/** The browser was not at work if it was silent for this long. */
const SILENCE_MS = 300;

/**
 * The browser ends a download in the same way whether the person declined or the disk
 * is full. But once it has all bytes it is silent until the person has answered, and a
 * chosen place it reports before it writes there: only a "no" ends the silence at once.
 */
export class PersonsAnswer {
  #wholeAt: number | undefined;
  #hasPlace = false;

  reported(now: number, isWhole: boolean): void {
    if (!isWhole) return;
    this.#hasPlace ||= this.#isSilent(now, CHOICE_MS);
    this.#wholeAt = now;
  }

  isNo(now: number): boolean {
    return !this.#hasPlace && this.#isSilent(now, SILENCE_MS);
  }

  #isSilent(now: number, forMs: number): boolean {
    return this.#wholeAt !== undefined && now - this.#wholeAt > forMs;
  }
}

async function attachment({ content, defaultPath }: SaveOptions): Promise<HostResponse> {
  const { size } = await stat(content);
  const name = encodeURIComponent(basename(defaultPath)).replace(/['()*]/g, percentEncoded);
  return {
    status: 200,
    headers: [
      ["Content-Type", "application/octet-stream"],
      ["Content-Length", String(size)],
      ["Content-Disposition", `attachment; filename*=UTF-8''${name}`],
    ],
    body: Readable.toWeb(createReadStream(content)) as ReadableStream<Uint8Array>,
  };
}

function percentEncoded(sign: string): string {
  return `%${sign.charCodeAt(0).toString(16).toUpperCase()}`;
}
