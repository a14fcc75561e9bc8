// The window host on the installed Chromium: one browser process, one window a
// page, and the application's own life around them.

import { mkdirSync, readFileSync } from "node:fs";
import { homedir, release, tmpdir } from "node:os";
import { join } from "node:path";
import { registerLinkScheme } from "../desktop/link-scheme.ts";
import { desktopServices } from "../desktop/services.ts";
import type {
  App,
  HostWindow,
  Page,
  PageCall,
  PageMessages,
  Rect,
  System,
  View,
  ViewOptions,
  Views,
  WindowHost,
  WindowOptions,
  Windows,
} from "../host.ts";
import { takeInstanceLock } from "../instance-lock.ts";
import type { RelayReport } from "../page/relay-messages.ts";
import { Signal } from "../signal.ts";
import { BodyServer } from "./body-server.ts";
import { type Browser, startBrowser } from "./browser-process.ts";
import type { DevToolsConnection, ProtocolRecord } from "./devtools.ts";
import { ChromiumDialogs } from "./dialogs.ts";
import { Interception, type PausedRequest, type Verdict } from "./interception.ts";
import { DrawnMenus } from "./menus.ts";
import { ChromiumPage } from "./page.ts";
import { ProcessFinder } from "./processes.ts";
import { Screens } from "./screens.ts";
import { ServedProfile } from "./serving.ts";
import {
  isOnline,
  moveToTrash,
  networkAddresses,
  openInBrowser,
  openWithSystem,
  revealInFolder,
  systemLanguages,
} from "./system.ts";
import { serveTests } from "./test-channel.ts";
import { ChromiumView } from "./view.ts";
import { ChromiumWindow } from "./window.ts";

export interface ChromiumHostOptions {
  readonly executable: string;
  readonly packaged: boolean;
  readonly version: string;
  /** Path of the script that connects pages with this host. */
  readonly relayScript: string;
  readonly resources: string;
  readonly argv: readonly string[];
  /** The origin of a development page server. */
  readonly pageServer?: string | undefined;
  /** Ends the process. Tests outlive the application. */
  readonly end?: (code: number) => never;
}

const PAGE_FAREWELL_MS = 1000;

type Handler = (call: PageCall, ...args: unknown[]) => unknown;

export function createChromiumHost(options: ChromiumHostOptions): WindowHost {
  const host = new ChromiumHost(options);
  // The end of the person's session, or Ctrl+C.
  for (const signal of ["SIGTERM", "SIGINT", "SIGHUP"]) process.on(signal, host.app.quit);
  if (!options.packaged) serveTests(host.windows, host.app.quit);
  return host;
}

class ChromiumHost implements WindowHost {
  private readonly handlers = new Map<string, Handler>();
  private readonly open: ChromiumWindow[] = [];
  /** Pages by the browser's own name for them, which is that of their main frame. */
  private readonly targets = new Map<string, ChromiumWindow>();
  /** Windows whose page the browser is about to make, in the order asked for. */
  private readonly awaited: { readonly window: ChromiumWindow; made(): void }[] = [];
  private opening: Promise<void> = Promise.resolve();
  private readonly bodies = new BodyServer();
  private readonly screens = new Screens();
  private readonly processes = new ProcessFinder();
  private browser: Promise<Browser> | undefined;
  private connection: DevToolsConnection | undefined;
  private lastPageId = 0;
  private name = "Orvane";
  private pageDataDir = join(tmpdir(), "orvane");
  private userDataDir = this.pageDataDir;
  private pageLanguage: string | undefined;
  private quitting = false;
  private readonly end: (code: number) => never;
  private readonly headless =
    process.platform === "linux" && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY;

  private readonly beforeQuit = new Signal();
  private readonly allClosed = new Signal();
  private readonly windowFocus = new Signal<[HostWindow]>();
  private readonly windowBlur = new Signal<[HostWindow]>();
  private readonly pageCreated = new Signal<[Page]>();

  readonly app: App;
  readonly profile: ServedProfile;
  readonly menus: DrawnMenus;
  readonly dialogs: ChromiumDialogs;
  private readonly desktop = desktopServices(() => this.name);
  readonly notices = this.desktop.notices;
  readonly tray = this.desktop.tray;
  readonly globalKeys = this.desktop.globalKeys;

  constructor(private readonly options: ChromiumHostOptions) {
    this.end = options.end ?? process.exit;
    this.app = this.createApp();
    this.profile = new ServedProfile(
      new Interception(this.bodies),
      (request) => this.openView(request),
      options.pageServer,
    );
    this.menus = new DrawnMenus(this.app, () => this.open);
    this.dialogs = new ChromiumDialogs(
      (wanted) =>
        this.open.find((window) => window === wanted) ?? this.focusedWindow() ?? this.open[0],
      async () => (await this.startedBrowser()).connection.browser,
      this.headless,
      options.executable,
    );
  }

  readonly windows: Windows = {
    create: (options) => this.createWindow(options),
    all: () => this.open.filter((window) => !window.isDestroyed()),
    focused: () => this.focusedWindow() ?? null,
    fromPage: (page) => this.open.find((window) => window.page === page) ?? null,
  };

  readonly messages: PageMessages = {
    onRequest: (channel, handler) => void this.handlers.set(channel, handler),
    onMessage: (channel, handler) => void this.handlers.set(channel, handler),
  };

  readonly views: Views = { create: (options) => this.createView(options) };

  readonly system: System = {
    onSuspend: this.desktop.session.onSuspend,
    onResume: this.desktop.session.onResume,
    onScreenLock: this.desktop.session.onLock,
    onScreenUnlock: this.desktop.session.onUnlock,
    workAreas: () => this.screens.workAreas,
    online: isOnline,
    networkInterfaces: networkAddresses,
    clipboardWriteText: (text) => this.writeClipboard(text),
    openExternal: (url) =>
      openWithSystem(url).catch((error) => {
        if (!/^https?:/i.test(url)) throw error;
        openInBrowser(this.options.executable, url);
      }),
    openPath: openWithSystem,
    revealPath: (path) =>
      void revealInFolder(path).catch((error) =>
        console.warn("[Windows] the folder could not be shown:", error),
      ),
    moveToTrash,
  };

  private createApp(): App {
    const { platform } = process;
    return {
      os: platform === "darwin" ? "macos" : platform === "win32" ? "windows" : "linux",
      osMajor: Number.parseInt(release(), 10),
      arch: process.arch,
      packaged: this.options.packaged,
      version: this.options.version,
      argv: this.options.argv,
      paths: {
        appData: appDataFolder(),
        home: homedir(),
        temp: tmpdir(),
        downloads: join(homedir(), "Downloads"),
        resources: this.options.resources,
        executable: process.execPath,
      },
      setIdentity: ({ name, userDataDir, pageDataDir }) => {
        this.name = name;
        this.userDataDir = userDataDir;
        this.pageDataDir = pageDataDir;
      },
      setPageLanguage: (tag) => {
        this.pageLanguage = tag;
      },
      takeInstanceLock: (onOther) => takeInstanceLock(this.userDataDir, this.options.argv, onOther),
      registerLinkScheme: (scheme) =>
        void registerLinkScheme({
          scheme,
          applicationName: this.name,
          command: process.argv.slice(0, 2),
          env: { ORVANE_CHROMIUM: this.options.executable },
        }).catch((error) => console.warn("[Main] links won't find the application:", error)),
      whenReady: async () => void (await this.startedBrowser()),
      systemLanguages,
      quit: () => this.quit(),
      exit: (code) => this.end(code),
      onBeforeQuit: this.beforeQuit.on,
      onAllWindowsClosed: this.allClosed.on,
      onWindowFocus: this.windowFocus.on,
      onWindowBlur: this.windowBlur.on,
      onPageCreated: this.pageCreated.on,
    };
  }

  private focusedWindow(): ChromiumWindow | undefined {
    return this.open.find(({ page }) => page.isFocused());
  }

  private startedBrowser(): Promise<Browser> {
    this.browser ??= this.start();
    return this.browser;
  }

  private async start(): Promise<Browser> {
    if (this.headless)
      console.log("[Windows] no display: the application runs without showing its windows");
    mkdirSync(this.pageDataDir, { recursive: true });
    await this.bodies.start();
    const { pageServer } = this.options;
    const browser = await startBrowser({
      executable: this.options.executable,
      profileDir: this.pageDataDir,
      headless: this.headless,
      language: this.pageLanguage,
      downloads: this.app.paths.downloads,
      bodyOrigin: this.bodies.origin,
      pageServer: pageServer && new URL(pageServer).host,
    });
    const { connection } = browser;
    this.connection = connection;
    browser.ended.then(() => this.browserEnded());
    const session = connection.browser;
    session.on("Target.attachedToTarget", (attached) => this.attached(connection, attached));
    session.on("Target.detachedFromTarget", ({ sessionId, targetId }) => {
      connection.forget(sessionId);
      this.closed(targetId);
    });
    session.on("Browser.downloadWillBegin", ({ frameId, url, suggestedFilename }) => {
      const views = this.open.flatMap(({ page }) => [...page.views]);
      views.find((view) => view.owns(frameId))?.downloads(url, suggestedFilename);
    });
    session.tell("Browser.setDownloadBehavior", { behavior: "deny", eventsEnabled: true });
    await Promise.all([
      this.profile.start(session),
      session.call("Target.setAutoAttach", {
        autoAttach: true,
        waitForDebuggerOnStart: true,
        flatten: true,
      }),
    ]);
    return browser;
  }

  private createWindow(options: WindowOptions): HostWindow {
    this.lastPageId += 1;
    const scripts = {
      relay: readFileSync(this.options.relayScript, "utf8"),
      bridge: readFileSync(options.page.bridgeScript, "utf8"),
    };
    const page = new ChromiumPage(this.lastPageId, scripts, this.profile, {
      open: (url) => this.openPage(window, url),
      sessionOf: (id) => {
        if (!this.connection) throw new Error("The browser has not started");
        return this.connection.session(id);
      },
      receive: (call, channel, args) => this.receive(call, channel, args),
      report: (report) => this.reported(window, report),
    });
    const window = new ChromiumWindow(page, options, this.screens);
    this.open.push(window);
    this.menus.equip(window);
    this.pageCreated.fire(page);
    return window;
  }

  private createView(options: ViewOptions): View {
    const window = this.open.find(({ page }) => page === options.owner);
    if (!window) throw new Error("A view needs the page of an open window");
    const view = new ChromiumView(window.page, options, this.processes);
    window.page.views.add(view);
    return view;
  }

  /** The first document of a view is asked for by the page that holds its frame. */
  private openView(request: PausedRequest): Promise<Verdict> | undefined {
    const { hostname } = new URL(request.url);
    const views = this.open.flatMap(({ page }) => [...page.views]);
    const view = views.find(({ host }) => host === hostname);
    if (!view || !request.frameId) return undefined;
    if (request.isDocument) view.adopt(request.frameId);
    return view.owns(request.frameId) ? view.decide(request) : undefined;
  }

  /** One after the other: the browser doesn't say which request a new page answers. */
  private openPage(window: ChromiumWindow, url: string): void {
    this.opening = this.opening.then(async () => {
      const browser = await this.startedBrowser();
      if (window.isDestroyed()) return;
      const made = new Promise<void>((resolve) => this.awaited.push({ window, made: resolve }));
      if (this.headless) {
        const { width, height } = window.bounds();
        browser.connection.browser.tell("Target.createTarget", {
          url,
          width,
          height,
          newWindow: true,
        });
      } else {
        browser.openAppWindow(url);
      }
      await made;
    });
  }

  private attached(
    connection: DevToolsConnection,
    { sessionId, targetInfo }: ProtocolRecord,
  ): void {
    const session = connection.session(sessionId);
    if (targetInfo.type !== "page" || targetInfo.url.startsWith("chrome")) {
      session.tell("Runtime.runIfWaitingForDebugger");
      return;
    }
    const next = targetInfo.openerId ? undefined : this.awaited.shift();
    if (!next) {
      // A page opened it. Its opener has heard the address and decides.
      connection.browser.tell("Target.closeTarget", { targetId: targetInfo.targetId });
      return;
    }
    const { window, made } = next;
    this.targets.set(targetInfo.targetId, window);
    window.page.attach(session, targetInfo.targetId);
    void window.attach(session).catch(() => undefined);
    made();
  }

  private closed(targetId: string): void {
    const window = this.targets.get(targetId);
    if (!window) return;
    this.targets.delete(targetId);
    this.open.splice(this.open.indexOf(window), 1);
    window.page.detached();
    if (this.open.length === 0 && !this.quitting) this.allClosed.fire();
  }

  private receive(
    call: PageCall,
    channel: string,
    args: readonly unknown[],
  ): Promise<unknown> | undefined {
    const handler = this.handlers.get(channel);
    return handler && (async () => handler(call, ...args))();
  }

  private reported(window: ChromiumWindow, report: RelayReport): void {
    switch (report.kind) {
      case "bounds":
        void window.pageMoved(report.bounds as Rect);
        break;
      case "focus":
        window.pageFocused(report.focused);
        (report.focused ? this.windowFocus : this.windowBlur).fire(window);
        break;
      case "painted":
        void window.pagePainted();
        break;
      case "menuChosen":
        this.menus.chosen(window, report.item, report.byAccelerator);
        break;
      case "popupClosed":
        this.menus.popupClosed(report.popup);
        break;
      case "dialogAnswered":
        this.dialogs.answered(report);
    }
  }

  /** The clipboard belongs to the browser, which wants a page of ours to write to it. */
  private writeClipboard(text: string): void {
    const page = (this.focusedWindow() ?? this.open[0])?.page;
    page?.relays
      .evaluate(`navigator.clipboard.writeText(${JSON.stringify(text)})`)
      .catch((error) => console.warn("[Windows] the clipboard took nothing:", error));
  }

  private quit(): void {
    if (this.quitting) return;
    this.quitting = true;
    this.beforeQuit.fire();
    const end = () => this.end(0);
    if (!this.browser) end();
    setTimeout(end, 3000).unref();
    this.browser
      ?.then(async ({ connection, ended }) => {
        await this.closePages();
        connection.browser.tell("Browser.close");
        return ended;
      })
      .then(end, end);
  }

  /** One by one they may still say what they must; the browser would just drop them. */
  private async closePages(): Promise<void> {
    const closed = this.open.map(({ page }) => new Promise<void>((done) => page.onDestroyed(done)));
    for (const { page } of this.open) page.close();
    const late = new Promise((resolve) => setTimeout(resolve, PAGE_FAREWELL_MS).unref());
    await Promise.race([Promise.all(closed), late]);
  }

  private browserEnded(): void {
    for (const targetId of [...this.targets.keys()]) this.closed(targetId);
    if (!this.quitting) this.quit();
  }
}

function appDataFolder(): string {
  const { APPDATA, XDG_CONFIG_HOME } = process.env;
  switch (process.platform) {
    case "darwin":
      return join(homedir(), "Library", "Application Support");
    case "win32":
      return APPDATA ?? join(homedir(), "AppData", "Roaming");
    default:
      return XDG_CONFIG_HOME || join(homedir(), ".config");
  }
}
