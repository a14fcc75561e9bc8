// Some things the browser does for nobody but its extensions. Ours are written when they
// are needed, and each has the rights for one thing.

import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { DevToolsConnection, DevToolsSession } from "./devtools.ts";

/** The browser tells of a worker that starts, but not when that has the means of an extension. */
const START_MS = 100;
/** One that has none after so many looks counts as broken. The next use starts it anew. */
const START_TRIES = 50;

export interface Extension {
  readonly id: string;
  /** Runs its script, and what else it is asked for. */
  readonly worker: DevToolsSession;
}

/** The extension ends with its browser. */
export async function startExtension(
  connection: DevToolsConnection,
  folder: string,
  manifest: { readonly name: string } & Readonly<Record<string, unknown>>,
  script = "",
): Promise<Extension> {
  const { browser } = connection;
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const whole = {
    manifest_version: 3,
    version: "1",
    background: { service_worker: "worker.js" },
    ...manifest,
  };
  writeFileSync(join(folder, "manifest.json"), JSON.stringify(whole));
  writeFileSync(join(folder, "worker.js"), script);
  const { id } = await browser.call("Extensions.loadUnpacked", { path: folder });
  let worker: DevToolsSession | undefined;
  for (let attempt = 1; attempt <= START_TRIES; attempt += 1) {
    worker ??= await findWorker(connection, id);
    // It can be found before it has the means of an extension.
    if (worker && (await worker.evaluate("typeof chrome")) === "object") return { id, worker };
    await new Promise((resolve) => setTimeout(resolve, START_MS));
  }
  throw new Error(`The extension "${manifest.name}" did not start`);
}

async function findWorker(
  connection: DevToolsConnection,
  id: string,
): Promise<DevToolsSession | undefined> {
  const { browser } = connection;
  const { targetInfos } = await browser.call("Target.getTargets");
  const found = targetInfos.find(({ url }) => url.startsWith(`chrome-extension://${id}/`));
  if (!found) return undefined;
  const attachment = { targetId: found.targetId, flatten: true };
  const { sessionId } = await browser.call("Target.attachToTarget", attachment);
  return connection.session(sessionId);
}
