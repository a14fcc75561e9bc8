// The day's log file, for people who look into a problem.

import { appendFileSync, mkdirSync, readdirSync, rmSync } from "node:fs";
import { join } from "node:path";
import { plainOutput } from "@orvane/protocol/terminal-text";

const DAYS_KEPT = 14;
let folder: string | undefined;

export function initLogging(logsDir: string): void {
  mkdirSync(logsDir, { recursive: true });
  folder = logsDir;
  const old = readdirSync(logsDir)
    .filter((name) => /^core-[\d-]+\.log$/.test(name))
    .sort()
    .slice(0, -DAYS_KEPT);
  for (const name of old) rmSync(join(logsDir, name), { force: true });
}

export function logFolder(): string | undefined {
  return folder;
}

/**
 * Lines are written at once, so that they keep their order and the last one before a crash
 * is there. What programs coloured for a terminal comes as plain text.
 */
export function writeLog(level: string, area: string, text: string): void {
  if (!folder) return;
  const now = new Date().toISOString();
  const path = join(folder, `core-${now.slice(0, 10)}.log`);
  try {
    appendFileSync(path, `${now} ${level} [${area}] ${plainOutput(text)}\n`);
  } catch {
    // A full disk must not stop the application, and there is nobody to tell.
  }
}
