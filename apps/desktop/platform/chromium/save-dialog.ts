// Where to save is asked by the browser's own file dialog, the system's real one. It shows
// for a download, which never ends by itself: once the person has chosen a place, it is
// called off, and what stands there is as it was.

import { basename, join } from "node:path";
import type { HostResponse, SaveOptions } from "../host.ts";
import type { BodyServer } from "./body-server.ts";
import { type Extension, startExtension } from "./browser-extension.ts";
import type { Browser } from "./browser-process.ts";

export class SaveDialog {
  #last: Promise<unknown> = Promise.resolve();
  readonly #extensions = new WeakMap<Browser["connection"], Extension>();

  readonly #browser: () => Promise<Browser>;
  readonly #bodies: BodyServer;
  readonly #profileDir: () => string;

  constructor(browser: () => Promise<Browser>, bodies: BodyServer, profileDir: () => string) {
    this.#browser = browser;
    this.#bodies = bodies;
    this.#profileDir = profileDir;
  }

  /** Null when the person cancels. Dialogs show one after the other. */
  choosePlace(options: SaveOptions): Promise<string | null> {
    const chosen = this.#last.then(() => this.#ask(options));
    this.#last = chosen.catch(() => undefined);
    return chosen;
  }

  async #ask({ defaultPath }: SaveOptions): Promise<string | null> {
    const { connection } = await this.#browser();
    const manifest = { name: "Save", permissions: ["downloads"] };
    const folder = join(this.#profileDir(), "saving");
    const extension =
      this.#extensions.get(connection) ?? (await startExtension(connection, folder, manifest));
    this.#extensions.set(connection, extension);
    const behave = (behavior: "default" | "deny") =>
      connection.browser.call("Browser.setDownloadBehavior", { behavior, eventsEnabled: true });
    await behave("default");
    try {
      const url = this.#bodies.offer(endless(basename(defaultPath)));
      return (await extension.worker.evaluate(placeFor(url))) as string | null;
    } finally {
      await behave("deny").catch(() => undefined);
    }
  }
}

/** The browser tells its extensions of a place that was chosen, or why there is none. */
const placeFor = (url: string) => `new Promise((resolve, reject) => {
  const { downloads } = chrome;
  const started = downloads.download({ url: ${JSON.stringify(url)}, saveAs: true });
  started.catch(reject);
  downloads.onChanged.addListener(async function changed({ id, filename, error }) {
    if (id !== (await started) || !(filename || error)) return;
    downloads.onChanged.removeListener(changed);
    if (filename) await downloads.cancel(id);
    await downloads.erase({ id });
    if (filename) resolve(filename.current);
    else if (error.current === "USER_CANCELED") resolve(null);
    else reject(new Error(error.current));
  });
})`;

/** The browser asks for a place once it has the first byte. */
function endless(name: string): HostResponse {
  const fileName = encodeURIComponent(name).replace(/['()*]/g, percentEncoded);
  return {
    status: 200,
    headers: [
      ["Content-Type", "application/octet-stream"],
      ["X-Content-Type-Options", "nosniff"],
      ["Content-Disposition", `attachment; filename*=UTF-8''${fileName}`],
    ],
    body: new ReadableStream({ start: (body) => body.enqueue(new Uint8Array(1)) }),
  };
}

function percentEncoded(sign: string): string {
  return `%${sign.charCodeAt(0).toString(16).toUpperCase()}`;
}
