// Where the core runs, beside the thread that drives the windows.

import { createRequire } from "node:module";
import { parentPort, workerData } from "node:worker_threads";
import { copyConsole } from "../reports/capture-console.ts";
import type { CorePort, CoreStart } from "./core-calls.ts";
import type { NativeCoreModule } from "./core-module.ts";
import { serveCore } from "./serve-core.ts";

const requireModule = createRequire(import.meta.url);

void serveCore(parentPort as unknown as CorePort, workerData as CoreStart, (path) => {
  const module = requireModule(path) as NativeCoreModule;
  copyConsole((level, text) => module.writeLog?.(level, "main", text));
  return module;
});
