// Who the application is in this run: its stage, names and folders, fixed once
// before anything else starts.

import { chmodSync, mkdirSync } from "node:fs";
import { join } from "node:path";
import { linkScheme } from "@orvane/protocol/app-links";
import type { App } from "../../platform/host.ts";

export type Stage = "prod" | "beta" | "dev";

export interface AppIdentity {
  readonly stage: Stage;
  /** Somebody works on the application: they asked for the "dev" stage by its name. */
  readonly isForDevelopers: boolean;
  readonly name: string;
  readonly bundleId: string;
  readonly deepLinkScheme: string;
  readonly userDataDir: string;
  /** The browser's own storage. */
  readonly chromiumSessionDir: string;
  /** The core's data and the shell's small settings files. */
  readonly businessDataDir: string;
}

export const RELEASE_BUNDLE_ID = "app.orvane.desktop";

const devSwitches = {
  pageServer: "ORVANE_PAGE_SERVER",
  stage: "ORVANE_STAGE",
  origin: "ORVANE_ORIGIN",
  crashReports: "ORVANE_CRASH_REPORTS",
  analytics: "ORVANE_ANALYTICS",
} as const;

/** Undefined in a packaged build, which reads none of them. */
export function readDevSwitch(
  app: Pick<App, "packaged">,
  name: keyof typeof devSwitches,
): string | undefined {
  return app.packaged ? undefined : process.env[devSwitches[name]] || undefined;
}

/** The origin from which pages come while somebody works on them. */
export function readPageServer(app: Pick<App, "packaged">): string | undefined {
  const address = readDevSwitch(app, "pageServer");
  return address && new URL(address).origin;
}

/** Neither the core nor any process that a packaged build starts shall see them. */
export function removeDevEnvironment(): void {
  for (const name of Object.values(devSwitches)) delete process.env[name];
}

export function resolveStage(app: Pick<App, "packaged">): Stage {
  if (app.packaged) return "prod";
  const wanted = readDevSwitch(app, "stage");
  return wanted === "prod" || wanted === "beta" ? wanted : "dev";
}

export function loadAppIdentity(app: App): AppIdentity {
  const stage = resolveStage(app);
  const isDev = stage === "dev";
  const isForDevelopers = isDev && readDevSwitch(app, "stage") === "dev";
  const bundleId = isDev ? `${RELEASE_BUNDLE_ID}.dev` : RELEASE_BUNDLE_ID;
  const userDataDir = join(app.paths.appData, bundleId);
  const identity: AppIdentity = {
    stage,
    isForDevelopers,
    name: isForDevelopers ? "Orvane Dev" : "Orvane",
    bundleId,
    deepLinkScheme: linkScheme(stage),
    userDataDir,
    chromiumSessionDir: join(userDataDir, "chromium"),
    businessDataDir: join(userDataDir, "v2"),
  };
  // Other people of this machine have no business in it, also when it came from a backup.
  for (const folder of [userDataDir, identity.chromiumSessionDir, identity.businessDataDir]) {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    chmodSync(folder, 0o700);
  }
  const { name, chromiumSessionDir: pageDataDir } = identity;
  app.setIdentity({ id: bundleId, name, userDataDir, pageDataDir });
  return identity;
}
