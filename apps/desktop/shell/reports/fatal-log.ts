import { appendFileSync, mkdirSync } from "node:fs";
import { join } from "node:path";
import { plainOutput } from "@orvane/protocol/terminal-text";

/** We write this at once and ourselves: the core, which keeps the log, may be gone or going. */
export function logFatalError(folder: string, text: string): void {
  const now = new Date().toISOString();
  try {
    mkdirSync(folder, { recursive: true });
    const path = join(folder, `orvane-${now.slice(0, 10)}.log`);
    appendFileSync(path, `${now} ERROR main: ${plainOutput(text)}\n`);
  } catch {
    // The console has the error already.
  }
}
