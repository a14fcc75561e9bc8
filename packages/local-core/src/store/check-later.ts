// A run that was cut off damages no store by itself, but what cut it off may have.
// Reading all of a large one takes a while: that happens in a thread of its own, once
// everybody has had their windows for some time.

import { createRequire } from "node:module";
import { Worker } from "node:worker_threads";
import type { Store } from "./store.ts";

const CHECK_AFTER_MS = 30_000;

const check = `
const { parentPort, workerData } = require("node:worker_threads");
const Database = require(workerData.sqlite);
const store = new Database(workerData.path, { readonly: true });
parentPort.postMessage(store.pragma("quick_check(1)", { simple: true }));
store.close();`;

/** Gives the way to call it off. */
export function checkLater(store: Store, afterMs = CHECK_AFTER_MS): () => void {
  let worker: Worker | undefined;
  const timer = setTimeout(() => {
    const sqlite = createRequire(import.meta.url).resolve("better-sqlite3");
    worker = new Worker(check, { eval: true, workerData: { sqlite, path: store.path } });
    worker.unref();
    worker.on("message", (result: string) => {
      if (result !== "ok")
        store.noteFailure(Object.assign(new Error(result), { code: "SQLITE_CORRUPT" }));
    });
    worker.on("error", (error) => console.warn("[Core] the store could not be checked:", error));
  }, afterMs).unref();
  return () => {
    clearTimeout(timer);
    void worker?.terminate();
  };
}
