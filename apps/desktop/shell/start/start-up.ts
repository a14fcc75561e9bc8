// The shell's composition root: every manager in its order, each with just what
// it needs.

import { randomUUID } from "node:crypto";
import { dirname, join } from "node:path";
import { fileURLToPath } from "node:url";
import type { HostWindow, WindowHost } from "../../platform/host.ts";
import type { LanguageState } from "../../shared/core-protocol.ts";
import { APP_ORIGIN, CARD_ORIGIN } from "../../shared/origins.ts";
import { ArtifactSandboxPool } from "../artifacts/view-pool.ts";
import { ViewSite } from "../artifacts/view-site.ts";
import type { CoreHost, CrashReportConfig } from "../core/core-host.ts";
import { findNativeCoreModule } from "../core/native-core.ts";
import { openCoreHost } from "../core/open-core-host.ts";
import { type DeepLink, DeepLinkRouter, navigationOf } from "../deep-links.ts";
import { askSavePath } from "../files/ask-save-path.ts";
import {
  logOldInstallReport,
  replaceOldInstallations,
} from "../installations/old-installations.ts";
import { launchUpdateOverlay } from "../installations/update-overlay.ts";
import { installContextMenu } from "../menus/context-menu.ts";
import { GlobalShortcutRegistry } from "../quick-ask-shortcut.ts";
import { captureConsole } from "../reports/capture-console.ts";
import { CrashReports, crashReportConfig } from "../reports/crash-reports.ts";
import { reportFatalStartupError } from "../reports/fatal-start.ts";
import { appSchemeHandler, MAP_EMBED_ORIGIN } from "../schemes/app-scheme.ts";
import { cardSchemeHandler } from "../schemes/card-scheme.ts";
import { TrustedUrls } from "../schemes/trusted-urls.ts";
import { setShellLocale, shellText } from "../texts.ts";
import { type ReleaseFeed, ReleaseUpdater } from "../updates/release-updater.ts";
import { UpdateController } from "../updates/update-controller.ts";
import { WindowManager } from "../windows/window-manager.ts";
import { WindowStateStore } from "../windows/window-state.ts";
import { askCore } from "./ask-core.ts";
import { applySavedBrowserLanguage } from "./browser-language.ts";
import { connectPages } from "./connect-pages.ts";
import { DomainEvents } from "./domain-events.ts";
import {
  type AppIdentity,
  findDebugSwitch,
  loadAppIdentity,
  readDevSwitch,
  removeDevEnvironment,
} from "./identity.ts";
import { joinDesktop } from "./join-desktop.ts";
import { installNavigationGuards, openExternalSafe } from "./navigation-guards.ts";
import { forwardSystemChanges } from "./system-changes.ts";

const WEB_ORIGIN = "https://orvane.app";
const shellDir = dirname(fileURLToPath(import.meta.url));
const rendererDistDir = join(shellDir, "..", "renderer");

/** What a packaged build was made with. */
export interface BuildSettings {
  readonly releaseFeed: ReleaseFeed | null;
  /** Where crashes are reported. */
  readonly crashEndpoint: string | null;
}

export async function startApplication(
  host: WindowHost,
  settings: BuildSettings = { releaseFeed: null, crashEndpoint: null },
): Promise<void> {
  const { app } = host;
  if (app.packaged) {
    refuseDebugging(app);
    removeDevEnvironment();
  }

  const identity = loadAppIdentity(app);
  applySavedBrowserLanguage(app, identity.businessDataDir);
  const deepLinks = new DeepLinkRouter(identity.deepLinkScheme);
  if (!(await app.takeInstanceLock((argv) => deepLinks.ingestArguments(argv)))) {
    app.quit();
    return;
  }

  const endpoint = app.packaged ? settings.crashEndpoint : readDevSwitch(app, "crashReports");
  const crashConfig = crashReportConfig(app, endpoint ?? undefined, identity.stage);
  const crashReports = new CrashReports(crashConfig, app.paths.home);
  if (crashConfig) endOnFault(crashReports);

  // Their processes must be gone before the core opens the data.
  const oldInstallations = await replaceOldInstallations({
    app,
    system: host.system,
    businessDataDir: identity.businessDataDir,
    deepLinkScheme: identity.deepLinkScheme,
  });

  // The browser starts while the core opens its store.
  const ready = app.whenReady();
  const events = new DomainEvents();
  const core = await openCore(host, identity, events, crashConfig).catch((error) =>
    reportFatalStartupError(host, crashReports, identity.userDataDir, error),
  );
  captureConsole(core, app);
  logOldInstallReport(oldInstallations);
  const language = await askCore<LanguageState>(core, "settings.getLanguage");
  if (language) {
    setShellLocale(language.locale);
    crashReports.setLocale(language.locale);
  }
  forwardSystemChanges(host, core);

  const pageServer = readDevSwitch(app, "pageServer")?.replace(/\/$/, "");
  const trusted = new TrustedUrls(pageServer);
  guardPages(host, trusted);
  serveOwnOrigins(host, core, trusted);

  const windowManager = new WindowManager({
    app,
    windows: host.windows,
    stateStore: new WindowStateStore(identity.businessDataDir, host.system),
    bridgeScript: join(shellDir, "bridge.js"),
    pageServer,
    onLastWindowClosed: () => {
      if (app.os !== "macos") app.quit();
    },
  });
  const globalKeys = new GlobalShortcutRegistry({
    businessDataDir: identity.businessDataDir,
    os: app.os,
    globalKeys: host.globalKeys,
    onQuickAsk: () => void windowManager.toggleQuickAsk(),
  });
  const releases = app.packaged ? findReleases(host, identity, settings) : undefined;
  const updater = new UpdateController({
    app,
    updater: releases,
    onBeforeQuitAndInstall: (version) => launchUpdateOverlay(app, identity.bundleId, version),
  });
  const sandboxPool = createViewPool(host, core, windowManager, pageServer);
  const managers = {
    host,
    core,
    events,
    crashReports,
    windowManager,
    globalKeys,
    updater,
    sandboxPool,
  };
  const pages = connectPages(managers, trusted);
  const desktop = joinDesktop(managers, pages, { name: identity.name, website: WEB_ORIGIN });

  app.onBeforeQuit(() => {
    try {
      core.flushAnalytics();
    } catch (error) {
      console.error("[analytics] not sent on quit:", error);
    }
    windowManager.markQuitting();
    host.globalKeys.unregisterAll();
    sandboxPool.disposeAll();
    desktop.leave();
    releases?.installOnQuit();
    core.shutdown().catch((error) => console.error("[Main] the core did not shut down:", error));
  });

  updater.startScheduledChecks();
  await ready;
  const main = windowManager.openOrFocusMain();
  deepLinks.onDeepLink((link) => follow(link, core, pages.navigateMain));
  // What nobody sees before the window can wait for it.
  main.onReadyToShow(() => {
    deepLinks.register(app);
    desktop.showTray();
    void globalKeys.registerDefaults();
    if (oldInstallations.trashed.length > 0) tellOfReplacement(host, main);
  });
}

function refuseDebugging(app: WindowHost["app"]): void {
  const { NODE_OPTIONS = "" } = process.env;
  const refused = findDebugSwitch([...NODE_OPTIONS.split(/\s+/), ...process.execArgv, ...app.argv]);
  if (refused) {
    console.error(`[Main] refusing to start with ${refused}`);
    app.exit(1);
  }
  // Without a listener this signal opens the runtime's inspector.
  if (app.os !== "windows") process.on("SIGUSR1", () => undefined);
}

/** The process ends as it would without us, once somebody has heard why. */
function endOnFault(crashReports: CrashReports): void {
  process.on("uncaughtException", (error) => {
    console.error("[Main] uncaught:", error);
    crashReports.reportFatal(error);
    crashReports.flush().finally(() => process.exit(1));
  });
}

function tellOfReplacement({ dialogs }: WindowHost, window: HostWindow): void {
  void dialogs.message(window, {
    type: "info",
    message: shellText("desktop.legacy.replaced_title"),
    detail: shellText("desktop.legacy.replaced_body"),
    buttons: ["OK"],
    defaultId: 0,
    cancelId: 0,
  });
}

function openCore(
  { app }: WindowHost,
  identity: AppIdentity,
  events: DomainEvents,
  crashReporting: CrashReportConfig | null,
): Promise<CoreHost> {
  const analyticsInDevelopment = readDevSwitch(app, "analytics") === "1" ? "development" : null;
  return openCoreHost(
    {
      businessDataDir: identity.businessDataDir,
      logsDir: join(identity.userDataDir, "logs"),
      stage: identity.stage,
      version: app.version,
      packaged: app.packaged,
      systemLanguages: app.systemLanguages(),
      crashReporting,
      analytics: app.packaged ? "production" : analyticsInDevelopment,
      onDomainEvent: events.handle,
    },
    {
      modulePath: findNativeCoreModule({
        packaged: app.packaged,
        resourcesDir: app.paths.resources,
        shellDir,
      }),
      developmentCoreWanted: readDevSwitch(app, "developmentCore") === "1",
    },
  );
}

function findReleases(
  { app }: WindowHost,
  { userDataDir }: AppIdentity,
  { releaseFeed: feed }: BuildSettings,
): ReleaseUpdater | undefined {
  if (!feed) return undefined;
  return new ReleaseUpdater({
    feed,
    version: app.version,
    system: `${process.platform}-${app.arch}`,
    applicationDir: dirname(app.paths.resources),
    downloadsDir: join(userDataDir, "releases"),
    installerPath: join(shellDir, "install-release.mjs"),
    fetch,
    quit: app.quit,
  });
}

function guardPages(host: WindowHost, trusted: TrustedUrls): void {
  installNavigationGuards(host.app, host.system, trusted);
  host.app.onPageCreated((page) => installContextMenu(page, host));
  for (const origin of trusted.origins) {
    host.profile.grant(origin, ["microphone", "clipboardWrite"]);
  }
}

function serveOwnOrigins({ profile }: WindowHost, core: CoreHost, trusted: TrustedUrls): void {
  profile.serve(
    APP_ORIGIN,
    appSchemeHandler({ rendererDistDir, trusted, fetchMedia: core.fetchMedia }),
  );
  profile.serve(CARD_ORIGIN, cardSchemeHandler(core.lookupCardHtml));
  profile.rewriteHeaders(`${MAP_EMBED_ORIGIN}/maps/embed/`, (headers) => {
    headers.delete("cookie");
    headers.set("referer", `${WEB_ORIGIN}/`);
    return headers;
  });
}

function createViewPool(
  { views, dialogs, system }: WindowHost,
  core: CoreHost,
  windowManager: WindowManager,
  pageServer: string | undefined,
): ArtifactSandboxPool {
  return new ArtifactSandboxPool({
    views,
    site: new ViewSite({ rendererDistDir, pageServer, fetchMedia: core.fetchMedia }),
    openExternal: (url) => openExternalSafe(system, url),
    async onDownloadPdf({ window, owner, mediaUrl: url, fileName: suggestedName }) {
      const destPath = await askSavePath(dialogs, window, suggestedName);
      if (!destPath || owner.isDestroyed()) return;
      const context = { windowId: windowManager.kernelWindowId(owner), traceId: randomUUID() };
      const args = { url, suggestedName, destPath };
      const result = await core.command(context, "system.downloadAttachment", args);
      if (!result.ok) throw new Error(result.error.message);
    },
  });
}

/** The window that the link is for is open by now. */
function follow(
  link: DeepLink,
  core: CoreHost,
  navigateMain: ReturnType<typeof connectPages>["navigateMain"],
): void {
  if (link.kind === "app_link") {
    navigateMain(navigationOf(link.target));
    return;
  }
  navigateMain();
  core
    .completeOAuthCallback(link)
    .catch((error) => console.error("[Main] the sign-in was not completed:", error));
}
