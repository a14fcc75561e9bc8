// The end of a start that can't succeed, or of a core that won't run again: the day's
// log, a report, a word to the person, and out.

import { join } from "node:path";
import { isDiskFull } from "@orvane/local-core/failure";
import type { DesktopTextKey } from "@orvane/protocol/i18n/desktop/en";
import { systemLocale } from "@orvane/protocol/i18n/locales";
import type { RestOf } from "@orvane/protocol/i18n/message-types";
import type { WindowHost } from "../../platform/host.ts";
import { shellTextIn } from "../texts.ts";
import type { CrashReports } from "./crash-reports.ts";
import { logFatalError } from "./fatal-log.ts";

/** A release that is tried says nothing: the version before it takes over. */
type Moment = "starting" | "trying" | "running";

export async function reportFatalStartupError(
  host: Pick<WindowHost, "app" | "dialogs">,
  crashReports: CrashReports,
  userDataDir: string,
  error: unknown,
  moment: Moment = "starting",
): Promise<never> {
  const text = error instanceof Error ? (error.stack ?? error.message) : String(error);
  console.error(`[Main] fatal ${moment === "running" ? "" : "startup "}error:`, text);
  logFatalError(join(userDataDir, "logs"), `fatal startup error: ${text}`);
  crashReports.reportFatal(error);
  tellOfFailure(host, error, moment);
  await crashReports.flush().catch(() => undefined);
  return host.app.exit(1);
}

export function tellOfFailure(
  { app, dialogs }: Pick<WindowHost, "app" | "dialogs">,
  error: unknown,
  moment: Moment = "starting",
): void {
  if (moment === "trying") return;
  const hasStarted = moment === "running";
  const locale = systemLocale(app.systemLanguages());
  const { path = app.paths.appData, reason = "" } = error as Failure;
  const body = knownReason(error) ?? (hasStarted ? "stopped_body" : "failed_body");
  dialogs.errorBox(
    shellTextIn(locale, `desktop.startup.${hasStarted ? "stopped" : "failed"}_title`),
    shellTextIn(locale, `desktop.startup.${body}`, { path, reason }),
  );
}

/** The browser gives its reason in its own words. */
type Failure = NodeJS.ErrnoException & { readonly reason?: string };

/** The text for a failure that the person can do something about. */
export function knownReason(error: unknown): StartupKey | undefined {
  if (isDiskFull(error)) return "disk_full";
  const { code = "" } = error as Failure;
  return reasons.find(([codes]) => codes.test(code))?.[1];
}

type StartupKey = RestOf<DesktopTextKey, "desktop.startup.">;

const reasons: readonly (readonly [codes: RegExp, text: StartupKey])[] = [
  [/^STORE_NEWER$/, "newer_data"],
  [/^STORE_IN_USE$/, "in_use"],
  [/^BROWSER_DID_NOT_START$/, "no_browser"],
  [/^(?:EACCES|EPERM|EROFS|SQLITE_(?:READONLY|CANTOPEN|PERM)\w*)$/, "not_writable"],
];
