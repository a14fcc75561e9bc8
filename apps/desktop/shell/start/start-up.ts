// The shell's composition root: every manager in its order, each with just what
// it needs.

import { randomUUID } from "node:crypto";
import { dirname, join } from "node:path";
import { fileURLToPath } from "node:url";
import type { WindowHost } from "../../platform/host.ts";
import type { DomainEvent, LanguageState } from "../../shared/core-protocol.ts";
import { APP_ORIGIN, CARD_ORIGIN } from "../../shared/origins.ts";
import type { CoreHost } from "../core/core-host.ts";
import { findNativeCoreModule } from "../core/native-core.ts";
import { openCoreHost } from "../core/open-core-host.ts";
import { IpcRouter } from "../router.ts";
import { appSchemeHandler, MAP_EMBED_ORIGIN } from "../schemes/app-scheme.ts";
import { cardSchemeHandler } from "../schemes/card-scheme.ts";
import { TrustedUrls } from "../schemes/trusted-urls.ts";
import { setShellLocale } from "../texts.ts";
import { WindowManager } from "../windows/window-manager.ts";
import { WindowStateStore } from "../windows/window-state.ts";
import { applySavedBrowserLanguage } from "./browser-language.ts";
import {
  findDebugSwitch,
  loadAppIdentity,
  readDevSwitch,
  removeDevEnvironment,
} from "./identity.ts";
import { forwardSystemChanges } from "./system-changes.ts";

const WEB_ORIGIN = "https://orvane.app";
const deepLink = /^orvane-desktop(?:-dev)?:\/\//;

export async function startApplication(host: WindowHost): Promise<void> {
  const { app } = host;
  if (app.packaged) {
    const refused = findDebugSwitch([...process.execArgv, ...app.argv]);
    if (refused) {
      console.error(`[Main] refusing to start with ${refused}`);
      app.exit(1);
    }
    removeDevEnvironment();
  }

  const identity = loadAppIdentity(app);
  applySavedBrowserLanguage(app, identity.businessDataDir);
  const isFirst = await app.takeInstanceLock((argv) => {
    const link = argv.find((argument) => deepLink.test(argument));
    if (link) void link;
  });
  if (!isFirst) {
    app.quit();
    return;
  }

  const shellDir = dirname(fileURLToPath(import.meta.url));
  const rendererDistDir = join(shellDir, "..", "renderer");
  const pageServer = readDevSwitch(app, "pageServer")?.replace(/\/$/, "");
  const trusted = new TrustedUrls(pageServer);
  let revision = 100_000;
  const nextRev = () => {
    revision += 1;
    return revision;
  };

  // The core may speak before those who listen exist: what they don't hear they ask.
  let router: IpcRouter | undefined;
  let applyLanguage = (_state: LanguageState) => {};
  const reactions: Readonly<Record<string, (event: DomainEvent) => void>> = {
    language_changed: ({ payload }) => applyLanguage(payload as unknown as LanguageState),
  };
  const handleDomainEvent = (event: DomainEvent) => {
    try {
      reactions[event.kind]?.(event);
    } catch (error) {
      // The pages must hear of the change all the same.
      console.error("[Main] the shell's own step failed:", event.kind, error);
    }
    router?.broadcastDomainEvent(event);
  };

  // The browser starts while the core opens its store.
  const ready = app.whenReady();
  const core = await openCoreHost(
    {
      businessDataDir: identity.businessDataDir,
      logsDir: join(identity.userDataDir, "logs"),
      stage: identity.stage,
      version: app.version,
      packaged: app.packaged,
      systemLanguages: app.systemLanguages(),
      crashReporting: null,
      analytics: app.packaged
        ? "production"
        : readDevSwitch(app, "analytics") === "1"
          ? "development"
          : null,
      onDomainEvent: handleDomainEvent,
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

  applyLanguage = ({ locale }) => {
    setShellLocale(locale);
    core.setSystemLanguages(app.systemLanguages());
  };
  const language = await core.query(shellContext(), "settings.getLanguage");
  if (language.ok) setShellLocale((language.data as LanguageState).locale);
  forwardSystemChanges(host, core);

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
  router = new IpcRouter({ core, windowManager, messages: host.messages, trusted, nextRev });
  router.install();
  serveOwnOrigins(host, core, rendererDistDir, trusted);

  app.onBeforeQuit(() => {
    try {
      core.flushAnalytics();
    } catch (error) {
      console.error("[analytics] not sent on quit:", error);
    }
    windowManager.markQuitting();
    core.shutdown().catch((error) => console.error("[Main] the core did not shut down:", error));
  });
  await ready;
  windowManager.openOrFocusMain();
}

function shellContext() {
  return { windowId: "main", traceId: randomUUID() };
}

function serveOwnOrigins(
  { profile }: WindowHost,
  core: CoreHost,
  rendererDistDir: string,
  trusted: TrustedUrls,
): void {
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
