// The browser zooms for its own keys, whose size it keeps, and for an extension that
// asks; when one of its own pages does, it crashes. Our extension comes when somebody
// zooms by the menu, and goes when they are done.

import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import type { ZoomStep } from "@orvane/protocol/zoom-keys";
import type { DevToolsConnection, DevToolsSession } from "./devtools.ts";

interface Helper {
  readonly worker: DevToolsSession;
  remove(): void;
}

/** Those of the browser's keys. */
const factors = [0.25, 0.33, 0.5, 0.67, 0.75, 0.8, 0.9, 1, 1.1, 1.25, 1.5, 1.75, 2, 2.5, 3, 4, 5];
/** The browser rounds what it is told. */
const NEAR = 0.005;
const IDLE_MS = 20_000;
const START_TRIES = 200;
const START_STEP_MS = 50;

const manifest = {
  manifest_version: 3,
  name: "Zoom",
  version: "1",
  background: { service_worker: "worker.js" },
};

export class BrowserZoom {
  #helper: Promise<Helper> | undefined;
  #steps: Promise<void> = Promise.resolve();
  #idle: NodeJS.Timeout | undefined;

  readonly #connection: () => Promise<DevToolsConnection>;
  readonly #pageDataDir: () => string;

  constructor(connection: () => Promise<DevToolsConnection>, pageDataDir: () => string) {
    this.#connection = connection;
    this.#pageDataDir = pageDataDir;
  }

  /**
   * The step counts for the window that has the focus, and for all that show the same
   * application.
   */
  take(step: ZoomStep): void {
    clearTimeout(this.#idle);
    this.#steps = this.#steps
      .then(() => this.#zoom(step))
      .catch((error) => {
        this.#helper = undefined;
        console.warn("[Windows] the page was not zoomed:", error);
      })
      .finally(() => {
        clearTimeout(this.#idle);
        this.#idle = setTimeout(() => this.#rest(), IDLE_MS).unref();
      });
  }

  async #zoom(step: ZoomStep): Promise<void> {
    this.#helper ??= this.#install();
    const { worker } = await this.#helper;
    const [tab, factor] = await evaluate(
      worker,
      `chrome.tabs.query({ active: true, lastFocusedWindow: true })
        .then(async ([{ id }]) => [id, await chrome.tabs.getZoom(id)])`,
    );
    await evaluate(worker, `chrome.tabs.setZoom(${tab}, ${nextFactor(factor, step)})`);
  }

  async #install(): Promise<Helper> {
    const path = join(this.#pageDataDir(), "Zoom");
    mkdirSync(path, { recursive: true, mode: 0o700 });
    writeFileSync(join(path, "manifest.json"), JSON.stringify(manifest));
    writeFileSync(join(path, "worker.js"), "");
    const connection = await this.#connection();
    const { id } = await connection.browser.call("Extensions.loadUnpacked", { path });
    const remove = () => connection.browser.tell("Extensions.uninstall", { id });
    for (let tries = 0; tries < START_TRIES; tries += 1) {
      const worker = await findWorker(connection, id);
      if (worker) return { worker, remove };
      await wait(START_STEP_MS);
    }
    remove();
    throw new Error("its helper has not started");
  }

  #rest(): void {
    void this.#helper?.then(({ remove }) => remove()).catch(() => undefined);
    this.#helper = undefined;
  }
}

export function nextFactor(now: number, step: ZoomStep): number {
  if (step === "reset") return 1;
  const next =
    step === "in"
      ? factors.find((factor) => factor > now + NEAR)
      : factors.findLast((factor) => factor < now - NEAR);
  return next ?? now;
}

async function findWorker(
  connection: DevToolsConnection,
  extension: string,
): Promise<DevToolsSession | undefined> {
  const { targetInfos } = await connection.browser.call("Target.getTargets", { filter: [{}] });
  const target = targetInfos.find(({ url }: { url: string }) => url.includes(extension));
  if (!target) return undefined;
  const { targetId } = target;
  const { sessionId } = await connection.browser.call("Target.attachToTarget", {
    targetId,
    flatten: true,
  });
  const worker = connection.session(sessionId);
  // Its script may not have begun.
  if (await evaluate(worker, "Boolean(globalThis.chrome?.tabs)")) return worker;
  connection.browser.tell("Target.detachFromTarget", { sessionId });
  return undefined;
}

async function evaluate(session: DevToolsSession, expression: string) {
  const { result, exceptionDetails } = await session.call("Runtime.evaluate", {
    expression,
    awaitPromise: true,
    returnByValue: true,
  });
  if (exceptionDetails) throw new Error(result.description);
  return result.value;
}
