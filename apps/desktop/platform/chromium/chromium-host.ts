// The window host on the installed Chromium: one browser process, one window a
// page, and the application's own life around them.

import { mkdirSync, readFileSync } from "node:fs";
import { homedir, release, tmpdir } from "node:os";
import { join } from "node:path";
import type {
  App,
  HostWindow,
  Page,
  PageCall,
  PageMessages,
  Rect,
  System,
  WindowHost,
  WindowOptions,
  Windows,
} from "../host.ts";
import { takeInstanceLock } from "../instance-lock.ts";
import { type Browser, startBrowser } from "./browser-process.ts";
import type { ProtocolRecord } from "./devtools.ts";
import { ChromiumPage, type PageHooks } from "./page.ts";
import { Screens } from "./screens.ts";
import { ServedProfile } from "./serving.ts";
import { isOnline, networkAddresses, systemLanguages } from "./system.ts";
import { serveTests } from "./test-channel.ts";
import { ChromiumWindow } from "./window.ts";

export interface ChromiumHostOptions {
  readonly executable: string;
  readonly packaged: boolean;
  readonly version: string;
  /** Path of the script that connects pages with this host. */
  readonly relayScript: string;
  readonly resources: string;
  readonly argv: readonly string[];
}

type Handler = (call: PageCall, ...args: unknown[]) => unknown;

export function createChromiumHost(options: ChromiumHostOptions): WindowHost {
  const host = new ChromiumHost(options);
  if (!options.packaged) serveTests(host.windows);
  return host;
}

class ChromiumHost implements WindowHost {
  readonly profile = new ServedProfile((frameId, url) => this.mayNavigate(frameId, url));
  private readonly handlers = new Map<string, Handler>();
  private readonly open: ChromiumWindow[] = [];
  /** Pages by the browser's own name for them, which is that of their main frame. */
  private readonly targets = new Map<string, ChromiumWindow>();
  /** Windows whose page the browser is about to make, in the order asked for. */
  private readonly awaited: ChromiumWindow[] = [];
  private opening: Promise<void> = Promise.resolve();
  private readonly screens = new Screens();
  private browser: Promise<Browser> | undefined;
  private lastPageId = 0;
  private pageDataDir = join(tmpdir(), "orvane");
  private userDataDir = this.pageDataDir;
  private pageLanguage: string | undefined;
  private quitting = false;
  private readonly headless =
    process.platform === "linux" && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY;

  private readonly beforeQuit: (() => void)[] = [];
  private readonly allClosed: (() => void)[] = [];
  private readonly windowFocus: ((window: HostWindow) => void)[] = [];
  private readonly windowBlur: ((window: HostWindow) => void)[] = [];
  private readonly pageCreated: ((page: Page) => void)[] = [];

  readonly app: App;

  constructor(private readonly options: ChromiumHostOptions) {
    this.app = this.createApp();
  }

  readonly windows: Windows = {
    create: (options) => this.createWindow(options),
    all: () => this.open.filter((window) => !window.isDestroyed()),
    focused: () => this.open.find(({ page }) => page.isFocused()) ?? null,
    fromPage: (page) => this.open.find((window) => window.page === page) ?? null,
  };

  readonly messages: PageMessages = {
    onRequest: (channel, handler) => void this.handlers.set(channel, handler),
    onMessage: (channel, handler) => void this.handlers.set(channel, handler),
  };

  readonly system: System = {
    // Node hears nothing of sleep: the clock tells that a tick came much too late.
    onSuspend: () => undefined,
    onResume: (callback) => onClockJump(callback),
    workAreas: () => this.screens.workAreas,
    online: isOnline,
    networkInterfaces: networkAddresses,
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
      setIdentity: ({ userDataDir, pageDataDir }) => {
        this.userDataDir = userDataDir;
        this.pageDataDir = pageDataDir;
      },
      setPageLanguage: (tag) => {
        this.pageLanguage = tag;
      },
      takeInstanceLock: (onOther) => takeInstanceLock(this.userDataDir, this.options.argv, onOther),
      whenReady: async () => void (await this.startedBrowser()),
      systemLanguages,
      quit: () => this.quit(),
      exit: (code) => process.exit(code),
      onBeforeQuit: (callback) => void this.beforeQuit.push(callback),
      onAllWindowsClosed: (callback) => void this.allClosed.push(callback),
      onWindowFocus: (callback) => void this.windowFocus.push(callback),
      onWindowBlur: (callback) => void this.windowBlur.push(callback),
      onPageCreated: (callback) => void this.pageCreated.push(callback),
    };
  }

  private startedBrowser(): Promise<Browser> {
    this.browser ??= this.start();
    return this.browser;
  }

  private async start(): Promise<Browser> {
    if (this.headless)
      console.log("[Windows] no display: the application runs without showing its windows");
    mkdirSync(this.pageDataDir, { recursive: true });
    const browser = await startBrowser({
      executable: this.options.executable,
      profileDir: this.pageDataDir,
      headless: this.headless,
      language: this.pageLanguage,
    });
    browser.ended.then(() => this.browserEnded());
    const session = browser.connection.browser;
    session.on("Target.attachedToTarget", (attached) => this.attached(browser, attached));
    session.on("Target.detachedFromTarget", ({ sessionId, targetId }) => {
      browser.connection.forget(sessionId);
      this.closed(targetId);
    });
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
    const hooks: PageHooks = {
      receive: (call, channel, args) => this.receive(call, channel, args),
      bounds: (bounds: Rect) => void window.pageMoved(bounds),
      focus: (focused) => {
        window.pageFocused(focused);
        for (const listener of focused ? this.windowFocus : this.windowBlur) listener(window);
      },
      painted: () => window.pagePainted(),
    };
    const page = new ChromiumPage(
      this.lastPageId,
      scripts,
      (url) => this.openPage(window, url),
      hooks,
    );
    const window = new ChromiumWindow(page, options, this.screens);
    this.open.push(window);
    for (const listener of this.pageCreated) listener(page);
    return window;
  }

  /** One after the other: the browser doesn't say which request a new page answers. */
  private openPage(window: ChromiumWindow, url: string): void {
    this.opening = this.opening.then(async () => {
      const browser = await this.startedBrowser();
      if (window.isDestroyed()) return;
      const made = new Promise<void>((resolve) => this.pageMade.push(resolve));
      this.awaited.push(window);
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

  private readonly pageMade: (() => void)[] = [];

  private attached(browser: Browser, { sessionId, targetInfo }: ProtocolRecord): void {
    const session = browser.connection.session(sessionId);
    if (targetInfo.type !== "page" || targetInfo.url.startsWith("chrome")) {
      session.tell("Runtime.runIfWaitingForDebugger");
      return;
    }
    const window = targetInfo.openerId ? undefined : this.awaited.shift();
    if (!window) {
      // A page opened it. Its opener has heard the address and decides.
      browser.connection.browser.tell("Target.closeTarget", { targetId: targetInfo.targetId });
      return;
    }
    this.targets.set(targetInfo.targetId, window);
    window.page.attach(session, targetInfo.targetId);
    void window.attach(session).catch(() => undefined);
    this.pageMade.shift()?.();
  }

  private closed(targetId: string): void {
    const window = this.targets.get(targetId);
    if (!window) return;
    this.targets.delete(targetId);
    this.open.splice(this.open.indexOf(window), 1);
    window.page.detached();
    if (this.open.length === 0 && !this.quitting) {
      for (const listener of this.allClosed) listener();
    }
  }

  private receive(
    call: PageCall,
    channel: string,
    args: readonly unknown[],
  ): Promise<unknown> | undefined {
    const handler = this.handlers.get(channel);
    return handler && (async () => handler(call, ...args))();
  }

  private mayNavigate(frameId: string, url: string): boolean {
    const window = this.targets.get(frameId);
    return window === undefined || window.page.mayNavigate(url);
  }

  private quit(): void {
    if (this.quitting) return;
    this.quitting = true;
    for (const listener of this.beforeQuit) listener();
    if (!this.browser) process.exit(0);
    const end = () => process.exit(0);
    setTimeout(end, 3000).unref();
    this.browser
      .then(({ connection, ended }) => {
        connection.browser.tell("Browser.close");
        return ended;
      })
      .then(end, end);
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

const TICK = 10_000;

function onClockJump(callback: () => void): void {
  let last = Date.now();
  setInterval(() => {
    const now = Date.now();
    if (now - last > 3 * TICK) callback();
    last = now;
  }, TICK).unref();
}
