// The shell's composition root: every manager in its order, each with just what
// it needs.

import { join } from "node:path";
import { SERVICE_ORIGIN } from "@orvane/protocol/service";
import type { HostWindow, WindowHost } from "../../platform/host.ts";
import { ViewSite } from "../artifacts/view-site.ts";
import type { CoreHost } from "../core/core-host.ts";
import { type DeepLink, DeepLinkRouter, navigationOf } from "../deep-links.ts";
import { ChosenPictures } from "../files/outside-files.ts";
import { GlobalShortcutRegistry } from "../quick-ask-shortcut.ts";
import { captureConsole } from "../reports/capture-console.ts";
import { CrashReports, crashReportConfig } from "../reports/crash-reports.ts";
import { reportFatalStartupError } from "../reports/fatal-start.ts";
import { reportLostPages } from "../reports/lost-pages.ts";
import { DrawingRoom } from "../schemes/drawing-room.ts";
import { TrustedUrls } from "../schemes/trusted-urls.ts";
import { setShellLocale, shellText } from "../texts.ts";
import type { Installation } from "../updates/installation.ts";
import { logOldInstallReport, replaceOldInstallations } from "../updates/old-installations.ts";
import { type ReleaseFeed, ReleaseUpdater } from "../updates/release-updater.ts";
import { UpdateController } from "../updates/update-controller.ts";
import { launchUpdateOverlay } from "../updates/update-overlay.ts";
import { holdVersion, settleVersion } from "../updates/versions-in-use.ts";
import { WindowManager } from "../windows/window-manager.ts";
import { WindowStateStore } from "../windows/window-state.ts";
import { orderCore } from "./ask-core.ts";
import { applySavedBrowserLanguage, firstLocale } from "./browser-language.ts";
import { DomainEvents } from "./domain-events.ts";
import {
  type AppIdentity,
  loadAppIdentity,
  readDevSwitch,
  readPageServer,
  removeDevEnvironment,
} from "./identity.ts";
import { type JoinedPages, joinPages } from "./join-pages.ts";
import { LongStart } from "./long-start.ts";
import { openCore } from "./open-core.ts";
import { rendererDistDir, shellDir } from "./places.ts";
import { refuseDebugging } from "./refuse-debugging.ts";
import { createViewPool, guardPages, serveOwnOrigins } from "./serve-pages.ts";
import { forwardSystemChanges } from "./system-changes.ts";

/** What a packaged build was made with. */
export interface BuildSettings {
  readonly releaseFeed: ReleaseFeed | null;
  /** Where crashes are reported. */
  readonly crashEndpoint: string | null;
}

/** The main window has drawn all it begins with by then. */
const QUIET_AFTER_MS = 4000;

export async function startApplication(
  host: WindowHost,
  settings: BuildSettings = { releaseFeed: null, crashEndpoint: null },
  /** Only packaged builds have one. */
  installation?: Installation,
): Promise<void> {
  const { app } = host;
  if (app.packaged) {
    refuseDebugging(app);
    removeDevEnvironment();
  }

  const identity = loadAppIdentity(app);
  applySavedBrowserLanguage(app, identity.businessDataDir);
  const deepLinks = new DeepLinkRouter(identity.deepLinkScheme);
  // The first window is on its way until then.
  let bringBackMain = () => {};
  const hearLaterStart = (argv: readonly string[]) => {
    if (!deepLinks.ingestArguments(argv)) bringBackMain();
  };
  if (!(await app.takeInstanceLock(hearLaterStart))) {
    app.quit();
    return;
  }
  deepLinks.ingestArguments(app.argv);
  if (installation) void holdVersion(installation);

  const endpoint = app.packaged ? settings.crashEndpoint : readDevSwitch(app, "crashReports");
  const crashConfig = crashReportConfig(app, endpoint ?? undefined, identity.stage);
  const crashReports = new CrashReports(crashConfig, app.paths.home);
  crashReports.endOnFault(join(identity.userDataDir, "logs"));

  // Their processes must be gone before the core opens the data.
  const oldInstallations = await replaceOldInstallations({
    app,
    system: host.system,
    businessDataDir: identity.businessDataDir,
    deepLinkScheme: identity.deepLinkScheme,
  });

  const pageServer = readPageServer(app);
  const windowManager = new WindowManager({
    app,
    windows: host.windows,
    stateStore: new WindowStateStore(identity.businessDataDir),
    bridgeScript: join(shellDir, "bridge.js"),
    pageServer,
    onLastWindowClosed: () => {
      if (app.os !== "macos") app.quit();
    },
  });
  windowManager.foresee();
  const failStart = (error: unknown) => {
    const moment = installation?.isTried ? "trying" : "starting";
    return reportFatalStartupError(host, crashReports, identity.userDataDir, error, moment);
  };
  // The browser starts, and the main window loads its page, while the core opens its store.
  const ready = app.whenReady().catch(failStart);
  // With that, a Linux desktop learns the name and the picture of the windows to come.
  deepLinks.register(app);
  const { joinDesktop } = await import("./join-desktop.ts");
  const events = new DomainEvents();
  const endRunning = (error: unknown) =>
    void reportFatalStartupError(host, crashReports, identity.userDataDir, error, "running");
  const coreDied = (error: Error, isOver: boolean) => {
    if (isOver) {
      endRunning(error);
      return;
    }
    console.error("[Main] the core died, and starts again:", error);
    crashReports.reportFatal(error);
  };
  const longStart = new LongStart(host, identity.businessDataDir, () => installation?.showBusy());
  const { failedTry } = installation ?? {};
  const core = openCore(host, identity, events, crashConfig, failedTry, coreDied);
  const opened = core.opened.catch(failStart);
  // Pages save their last words while they close.
  process.once("exit", () => core.shutdown());
  captureConsole(core, app);
  reportLostPages(app, crashReports, endRunning);
  logOldInstallReport(oldInstallations);
  const locale = firstLocale(app, identity.businessDataDir);
  setShellLocale(locale);
  crashReports.setLocale(locale);
  forwardSystemChanges(host, core);

  const trusted = new TrustedUrls(pageServer);
  guardPages(host, core, trusted);
  const chosenPictures = new ChosenPictures();
  const { views, windows } = host;
  const viewerFile: ViewSite["drawingFile"] = (url) => site.drawingFile(url);
  const drawings = new DrawingRoom({ views, windows, viewerFile });
  const { fetchMedia } = core;
  const site = new ViewSite({ rendererDistDir, pageServer, fetchMedia, drawings });
  serveOwnOrigins(host, core, trusted, chosenPictures, drawings);

  const globalKeys = new GlobalShortcutRegistry({
    businessDataDir: identity.businessDataDir,
    os: app.os,
    globalKeys: host.globalKeys,
    onQuickAsk: () => void windowManager.toggleQuickAsk(),
  });
  const releases = installation && findReleases(host, identity, settings, installation);
  const updater = new UpdateController({
    app,
    updater: releases,
    onBeforeQuitAndInstall: (version) => launchUpdateOverlay(app, identity.bundleId, version),
  });
  const sandboxPool = createViewPool(host, core, windowManager, site);
  const managers = {
    host,
    core,
    events,
    crashReports,
    windowManager,
    globalKeys,
    updater,
    sandboxPool,
    chosenPictures,
  };
  const pages = joinPages(managers, trusted);
  const desktop = joinDesktop(managers, pages, { ...identity, website: SERVICE_ORIGIN });

  app.onBeforeQuit(() => {
    core.flushAnalytics();
    windowManager.markQuitting();
    host.globalKeys.unregisterAll();
    sandboxPool.disposeAll();
    desktop.leave();
    releases?.installOnQuit();
  });

  updater.startScheduledChecks();
  // Node reads all that belongs to "fetch" for the first of them. The main window would wait for it.
  new Headers();
  await ready;
  // While the store is worked on, another window says so, and ours would only be empty.
  if (longStart.isNeeded) await opened;
  const main = windowManager.openOrFocusMain();
  await opened;
  longStart.end(main);
  bringBackMain = () => void windowManager.openOrFocusMain();
  app.onActivate(bringBackMain);
  deepLinks.onDeepLink((link) => follow(link, core, pages.navigateMain));
  main.onReadyToShow(() => {
    if (installation) settleVersion(installation);
    desktop.appear();
    setTimeout(() => {
      const prepare = () => {
        if (globalKeys.state.enabled && desktop.isSignedIn()) windowManager.prepareQuickAsk();
      };
      prepare();
      // Nobody has a question before that, and some desktops show the panel for a moment.
      events.on("auth_state_changed", () => setTimeout(prepare, QUIET_AFTER_MS).unref());
    }, QUIET_AFTER_MS).unref();
    if (oldInstallations.trashed.length > 0) tellOfReplacement(host, main);
  });
}

function findReleases(
  { app }: WindowHost,
  { userDataDir }: AppIdentity,
  { releaseFeed: feed }: BuildSettings,
  installation: Installation,
): ReleaseUpdater | undefined {
  // Who can't write there gets the versions that its owner gets.
  if (!feed || !installation.isWritable) return undefined;
  return new ReleaseUpdater({
    feed,
    version: app.version,
    system: `${process.platform}-${app.arch}`,
    installation,
    downloadsDir: join(userDataDir, "releases"),
    fetch,
    quit: app.quit,
  });
}

function tellOfReplacement({ dialogs }: WindowHost, window: HostWindow): void {
  void dialogs.message(window, {
    message: shellText("desktop.legacy.replaced_title"),
    buttons: ["OK"],
  });
}

/** The window that the link is for is open by now. */
function follow(link: DeepLink, core: CoreHost, navigateMain: JoinedPages["navigateMain"]): void {
  if (link.kind === "app_link") {
    navigateMain(navigationOf(link.target));
    return;
  }
  navigateMain();
  if (link.kind === "invitation") {
    void orderCore(core, "auth.setPendingInviteCode", { code: link.link });
    return;
  }
  core
    .completeOAuthCallback(link)
    .catch((error) => console.error("[Main] the sign-in was not completed:", error));
}
