// The end of a start that can't succeed: the day's log, a report, a word to the
// person, and out.

import { appendFileSync, mkdirSync } from "node:fs";
import { join } from "node:path";
import { normalizeLocale } from "@orvane/protocol/i18n/locales";
import type { WindowHost } from "../../platform/host.ts";
import { shellTextIn } from "../texts.ts";
import type { CrashReports } from "./crash-reports.ts";

export async function reportFatalStartupError(
  host: Pick<WindowHost, "app" | "dialogs">,
  crashReports: CrashReports,
  userDataDir: string,
  error: unknown,
): Promise<never> {
  const text = error instanceof Error ? (error.stack ?? error.message) : String(error);
  console.error("[Main] fatal startup error:", text);
  logFatalError(join(userDataDir, "logs"), text);
  crashReports.reportFatal(error);
  tellOfFailedStart(host);
  await crashReports.flush().catch(() => undefined);
  return host.app.exit(1);
}

export function tellOfFailedStart({ app, dialogs }: Pick<WindowHost, "app" | "dialogs">): void {
  const locale = normalizeLocale(app.systemLanguages()[0]);
  dialogs.errorBox(
    shellTextIn(locale, "desktop.startup.failed_title"),
    shellTextIn(locale, "desktop.startup.failed_body"),
  );
}

function logFatalError(folder: string, text: string): void {
  const now = new Date().toISOString();
  try {
    mkdirSync(folder, { recursive: true });
    const path = join(folder, `orvane-${now.slice(0, 10)}.log`);
    appendFileSync(path, `${now} ERROR main: fatal startup error: ${text}\n`);
  } catch {
    // The console has the error already.
  }
}
