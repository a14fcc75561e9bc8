// Where the core runs, beside the thread that drives the windows.

import { homedir } from "node:os";
import { parentPort, workerData } from "node:worker_threads";
import { createCore, initLogging, writeLog } from "@orvane/local-core";
import { outliveErrors } from "@orvane/local-core/outlive-errors";
import { copyConsole } from "../reports/capture-console.ts";
import { CrashReports } from "../reports/crash-reports.ts";
import type { CorePort, CoreStart } from "./core-calls.ts";
import { serveCore } from "./serve-core.ts";

const start = workerData as CoreStart;
let reports: CrashReports | undefined;
let userId: string | null = null;
/** What the core outlives is logged as an error. Most runs have none, and load nothing for it. */
const reportFault = (error: Error) => {
  reports ??= new CrashReports(start.crashReporting, homedir());
  reports.setUser(userId);
  reports.reportCoreFault(error);
};
copyConsole((level, text, said) => {
  writeLog(level, "main", text);
  if (level === "error") for (const one of said) if (one instanceof Error) reportFault(one);
});
void serveCore(parentPort as unknown as CorePort, start.closed, async () => {
  try {
    initLogging(start.logsDir);
  } catch (error) {
    console.warn("[Main] the log file could not be opened; logging to the console only:", error);
  }
  const core = await createCore(start.config);
  outliveErrors();
  const setCrashUser = (id: string | null) => {
    userId = id;
  };
  return Object.assign(core, { writeLog, setCrashUser });
});
