// Where the core runs, beside the thread that drives the windows.

import { parentPort, workerData } from "node:worker_threads";
import {
  createCore,
  initCrashReporting,
  initLogging,
  setCrashUser,
  writeLog,
} from "@orvane/local-core";
import { outliveErrors } from "@orvane/local-core/outlive-errors";
import { copyConsole } from "../reports/capture-console.ts";
import type { CorePort, CoreStart } from "./core-calls.ts";
import { serveCore } from "./serve-core.ts";

const start = workerData as CoreStart;
copyConsole((level, text) => writeLog(level, "main", text));
void serveCore(parentPort as unknown as CorePort, start.closed, async () => {
  try {
    initLogging(start.logsDir);
  } catch (error) {
    console.warn("[Main] the log file could not be opened; logging to the console only:", error);
  }
  if (start.crashReporting) initCrashReporting();
  const core = await createCore(start.config);
  outliveErrors();
  return Object.assign(core, { writeLog, setCrashUser });
});
