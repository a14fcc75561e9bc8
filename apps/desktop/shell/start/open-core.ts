import { join } from "node:path";
import type { WindowHost } from "../../platform/host.ts";
import type { CoreHost, CoreHostOptions, CrashReportConfig } from "../core/core-host.ts";
import { openCoreHost } from "../core/open-core-host.ts";
import type { DomainEvents } from "./domain-events.ts";
import { type AppIdentity, readDevSwitch } from "./identity.ts";

export function openCore(
  { app }: WindowHost,
  identity: AppIdentity,
  events: DomainEvents,
  crashReporting: CrashReportConfig | null,
  failedTry: CoreHostOptions["failedTry"],
  onFailure: CoreHostOptions["onFailure"],
): CoreHost {
  const analyticsInDevelopment = readDevSwitch(app, "analytics") === "1" ? "development" : null;
  return openCoreHost({
    businessDataDir: identity.businessDataDir,
    logsDir: join(identity.userDataDir, "logs"),
    stage: identity.stage,
    version: app.version,
    downloadsDir: app.paths.downloads,
    systemLanguages: app.systemLanguages(),
    crashReporting,
    failedTry,
    analytics: app.packaged ? "production" : analyticsInDevelopment,
    onDomainEvent: events.handle,
    onFailure,
  });
}
