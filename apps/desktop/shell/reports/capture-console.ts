// Copies what the shell says on its console into the core's log, and the errors of
// our pages: at most thirty a minute, so that a page in trouble doesn't fill it.

import { format } from "node:util";
import type { App, ConsoleMessage } from "../../platform/host.ts";
import type { CoreHost, LogLevel } from "../core/core-host.ts";

const WINDOW_MS = 60_000;
const MAX_ERRORS = 30;

const levels = {
  error: "error",
  warn: "warn",
  info: "info",
  log: "info",
  debug: "debug",
} as const satisfies Readonly<Record<string, LogLevel>>;

export function captureConsole(
  core: Pick<CoreHost, "writeLog">,
  app: Pick<App, "onPageCreated">,
): void {
  copyConsole((level, text) => core.writeLog(level, "main", text));
  const heard = limitedPageErrors((level, text) => core.writeLog(level, "renderer", text));
  app.onPageCreated((page) => page.onConsole(heard));
}

export function copyConsole(
  write: (level: LogLevel, text: string, said: readonly unknown[]) => void,
): void {
  for (const name of Object.keys(levels) as (keyof typeof levels)[]) {
    const print = console[name].bind(console);
    console[name] = (...args: unknown[]) => {
      print(...args);
      try {
        write(levels[name], format(...args), args);
      } catch {
        // The line stands on the console in any case.
      }
    };
  }
}

export function limitedPageErrors(
  write: (level: LogLevel, text: string) => void,
): (message: ConsoleMessage) => void {
  let since = 0;
  let count = 0;
  let skipped = 0;
  return ({ level, mainFrame, text, source, line }) => {
    if (level !== "error" || !mainFrame) return;
    if (Date.now() - since >= WINDOW_MS) {
      if (skipped > 0) write("warn", `${skipped} more renderer errors were not logged`);
      since = Date.now();
      count = 0;
      skipped = 0;
    }
    count += 1;
    if (count > MAX_ERRORS) skipped += 1;
    else write("error", `${text} (${source}:${line})`);
  };
}
