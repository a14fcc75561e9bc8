// The window host on the installed Chromium, put together from its parts.

import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { openOutside, revealOutside } from "../../../../scripts/open-outside.mjs";
import { desktopServices } from "../desktop/services.ts";
import type {
  ForeseenWindow,
  GlobalKeys,
  HostWindow,
  Notices,
  PageCall,
  PageMessages,
  System,
  Views,
  WindowHost,
  WindowOptions,
  Windows,
} from "../host.ts";
import { type Deeds, obey, type RelayReport } from "../page/relay-messages.ts";
import { Application } from "./application.ts";
import { BodyServer } from "./body-server.ts";
import { BrowserKeys } from "./browser-keys.ts";
import { type Browser, startBrowser } from "./browser-process.ts";
import { ChromiumDialogs } from "./dialogs.ts";
import { Interception } from "./interception.ts";
import { LastingBrowser } from "./lasting-browser.ts";
import { DrawnMenus } from "./menus.ts";
import { OpenWindows } from "./open-windows.ts";
import { PageNotices } from "./page-notices.ts";
import { SaveDialog } from "./save-dialog.ts";
import { ServedProfile } from "./serving.ts";
import { Spelling } from "./spelling.ts";
import { hasDisplay, isDisplayGone, moveToTrash, networkAddresses } from "./system.ts";
import { serveTests } from "./test-channel.ts";
import type { ChromiumWindow } from "./window.ts";

export interface ChromiumHostOptions {
  readonly executable: string;
  readonly packaged: boolean;
  readonly version: string;
  /** Path of the script that connects pages with this host. */
  readonly relayScript: string;
  /** Path of the script that checks words in a thread of its own. */
  readonly spellingScript: string;
  readonly resources: string;
  /** Path of the application's picture. */
  readonly icon: string;
  readonly argv: readonly string[];
  /** What starts the application, whichever version of it is the current one then. */
  readonly starter?: string | undefined;
  /** The origin of a development page server. */
  readonly pageServer?: string | undefined;
  /** Ends the process. Tests outlive the application. */
  readonly end?: (code: number) => never;
}

type Handler = (call: PageCall, ...args: unknown[]) => unknown;

/**
 * Signal listeners replace Node's default exit, so ending the process is left to quit. It is
 * handed over without its object and Node passes it the signal's name, so it must work without a
 * `this` from the caller.
 */
export function createChromiumHost(options: ChromiumHostOptions): WindowHost {
  const host = new ChromiumHost(options);
  // The end of the person's session, or Ctrl+C.
  for (const signal of ["SIGTERM", "SIGINT", "SIGHUP"]) process.on(signal, host.app.quit);
  if (!options.packaged) serveTests(host.windows, host.app.quit);
  return host;
}

/**
 * Field initialisers run from top to bottom before the constructor body, even those declared below
 * it. What they need from app, #open or #spelling, which the constructor sets, therefore has to
 * stay inside arrow functions that run later.
 */
class ChromiumHost implements WindowHost {
  /**
   * Shared by requests and messages: a channel has one handler, and registering the same name
   * again, through either method, replaces the earlier one.
   */
  readonly #handlers = new Map<string, Handler>();
  readonly #bodies = new BodyServer();
  /**
   * Asked once, while the host is built. A display that comes or goes afterwards doesn't change
   * it.
   */
  readonly #headless = !hasDisplay();
  readonly #browser = new LastingBrowser(
    () => this.#startBrowser(),
    (browser) => this.#prepare(browser),
    () => this.#open.close(),
    async () => {
      // A browser that ended while the display is still there doesn't quit the application here.
      if (await isDisplayGone()) this.app.quit();
    },
  );
  readonly #open: OpenWindows;
  readonly #spelling: Spelling;

  readonly app: Application;
  readonly profile: ServedProfile;
  readonly menus: DrawnMenus;
  readonly dialogs: ChromiumDialogs;
  readonly #desktop = desktopServices(
    () => this.app,
    (place) => this.#open.screens.usedAt(place),
  );
  readonly notices: Notices;
  readonly #pageNotices = new PageNotices(
    async () => (await this.#browser.started()).connection.browser,
    () => {
      // Only windows able to raise notices count, the focused one first. With A unable and B and C
      // able, focus on C gives C, while focus on A gives B. If none is able the result is
      // undefined.
      const able = this.#open.all.filter(({ canRaiseNotices }) => canRaiseNotices);
      return able.find(({ page }) => page.isFocused()) ?? able[0];
    },
  );
  /**
   * Read at once, so #desktop has to be declared above it.
   */
  readonly tray = this.#desktop.tray;
  readonly globalKeys: GlobalKeys;
  readonly #browserKeys = new BrowserKeys(
    () => this.#browser.started(),
    () => join(this.app.pageDataDir, "keys"),
    () => this.app.os,
  );

  readonly #options: ChromiumHostOptions;

  constructor(options: ChromiumHostOptions) {
    this.#options = options;
    this.app = new Application(options, this.#browser);
    // The desktop's own service wins here and for the global keys; the one built on the browser
    // stands in where the desktop offers none.
    this.notices = this.#desktop.notices ?? this.#pageNotices;
    this.globalKeys = this.#desktop.globalKeys ?? this.#browserKeys;
    this.#spelling = new Spelling(
      join(options.resources, "dictionaries"),
      options.spellingScript,
      () => this.app.pageDataDir,
      () => [this.app.pageLanguage ?? "", ...this.app.systemLanguages()],
    );
    // Made before #open, which takes it as an argument. The way back from profile to #open is a
    // callback, since the field is still unset at this point.
    this.profile = new ServedProfile(
      new Interception(this.#bodies),
      (request) => this.#open.openView(request),
      async (word) => this.#spelling.learn(word, (await this.#browser.started()).connection),
      options.pageServer,
    );
    this.#open = new OpenWindows(this.#browser, this.profile, options.relayScript, this.#headless, {
      receive: (call, channel, args) => this.#receive(call, channel, args),
      // The window goes along as an extra argument, so a deed knows which page sent its report.
      report: (window, report) => obey(this.#deeds, report, window),
      corrections: (word) => this.#spelling.corrections(word),
      activated: () => this.app.activated.fire(),
      leave: this.#desktop.leave,
    });
    this.menus = new DrawnMenus(this.app, () => this.#open.all);
    // A wanted window counts only while it is still among the open ones. Otherwise the dialog goes
    // to the focused window, then to the first, and the result is undefined when no window is
    // open.
    this.dialogs = new ChromiumDialogs(
      (wanted) =>
        this.#open.all.find((window) => window === wanted) ??
        this.#open.focused ??
        this.#open.all[0],
      new SaveDialog(
        () => this.#browser.started(),
        this.#bodies,
        () => this.app.pageDataDir,
      ),
      this.#headless,
      options.executable,
      this.#desktop.choosePlace,
      this.app.paths.downloads,
    );
  }

  /**
   * Read at each start of the browser, so a list set while one is running first matters at the
   * next start.
   */
  #foreseen: readonly ForeseenWindow[] = [];

  readonly windows: Windows = {
    foresee: (windows) => {
      this.#foreseen = windows;
    },
    canStartHidden: () => this.#open.hiding.isX11 && this.#open.hiding.byMinimizing,
    create: (options) => this.#createWindow(options),
    // A copy, so a caller can sort or change the array without touching the list kept by #open.
    all: () => [...this.#open.all],
    focused: () => this.#open.focused ?? null,
    fromPage: (page) => this.#open.all.find((window) => window.page === page) ?? null,
  };

  readonly messages: PageMessages = {
    onRequest: (channel, handler) => void this.#handlers.set(channel, handler),
    onMessage: (channel, handler) => void this.#handlers.set(channel, handler),
  };

  readonly views: Views = { create: (options) => this.#open.createView(options) };

  readonly system: System = {
    onSleep: this.#desktop.session.onSleep,
    onScreenLock: this.#desktop.session.onLock,
    networkAddresses,
    clipboardWriteText: (text) => this.#writeClipboard(text),
    openExternal: openOutside,
    openPath: openOutside,
    revealPath: (path) =>
      void revealOutside(path).catch((error) =>
        console.warn("[Windows] the folder could not be shown:", error),
      ),
    moveToTrash,
  };

  async #startBrowser(): Promise<Browser> {
    const { pageDataDir, pageLanguage, paths } = this.app;
    // With `recursive`, a folder that already exists is no error, so later starts pass here too.
    mkdirSync(pageDataDir, { recursive: true });
    // Not awaited yet: the question runs while the body server starts, and its answer is collected
    // just before the browser is launched.
    const isListenedTo = this.#desktop.hasScreenReader();
    // Has to finish before the launch below, which reads the server's origins.
    await this.#bodies.start();
    const { executable, pageServer } = this.#options;
    const browser = startBrowser({
      executable,
      profileDir: pageDataDir,
      headless: this.#headless,
      isListenedTo: await isListenedTo,
      language: pageLanguage,
      downloads: paths.downloads,
      bodyOrigins: this.#bodies.origins,
      pageServer: pageServer && new URL(pageServer).host,
      spelling: this.#spelling,
      foreseen: this.#foreseen,
    });
    // The first window needs the answer, and tells if there is none.
    this.#open.hiding.ask().catch(() => undefined);
    return browser;
  }

  async #prepare(browser: Browser): Promise<void> {
    if (this.#headless)
      console.log("No display found: Orvane runs without windows. Ctrl+C ends it.");
    // Listening comes before auto-attach is switched on, because the browser may report targets as
    // soon as that command arrives.
    this.#open.listen(browser);
    const session = browser.connection.browser;
    // Chromium itself saves nothing, but still sends its download events.
    session.tell("Browser.setDownloadBehavior", { behavior: "deny", eventsEnabled: true });
    // Both are sent without one waiting for the other, and a failure of either fails the
    // preparation. New targets are held at their start until they are told to run, which leaves
    // time to set them up before their scripts begin.
    await Promise.all([
      this.profile.start(session),
      session.call("Target.setAutoAttach", {
        autoAttach: true,
        waitForDebuggerOnStart: true,
        flatten: true,
      }),
    ]);
    // Not awaited, so restoring chords neither delays the browser nor makes its preparation fail.
    this.#browserKeys
      .restore(browser)
      .catch((error) => console.warn("[Windows] a chord was lost with its browser:", error));
  }

  #createWindow(options: WindowOptions): HostWindow {
    const window = this.#open.create(options);
    // Menus come first, so the window is already equipped when pageCreated is fired.
    this.menus.equip(window);
    this.app.pageCreated.fire(window.page);
    return window;
  }

  #receive(
    call: PageCall,
    channel: string,
    args: readonly unknown[],
  ): Promise<unknown> | undefined {
    const handler = this.#handlers.get(channel);
    // An unknown channel gives plain undefined, not a promise. The async wrapper turns a handler's
    // direct throw into a rejection, so the caller meets failures in one form.
    return handler && (async () => handler(call, ...args))();
  }

  readonly #deeds: Deeds<RelayReport, [window: ChromiumWindow]> = {
    bounds: ({ bounds }, window) => window.pageMoved(bounds),
    focus: ({ focused }, window) => {
      if (focused) void this.#tellListener(window);
      window.pageFocused(focused);
      // Fired after the window has taken in its new state, so listeners that ask it find the
      // change made.
      (focused ? this.app.windowFocus : this.app.windowBlur).fire(window);
    },
    // Presses by anything but the mouse are ignored.
    pressed: ({ by }, window) => by === "mouse" && window.pagePressed(),
    // Notices that had to wait are tried again once the window has dealt with its painting.
    painted: (_report, window) => window.pagePainted().then(() => this.#pageNotices.showWaiting()),
    menuChosen: ({ item, byAccelerator }, window) => this.menus.chosen(window, item, byAccelerator),
    notice: (report) => this.#pageNotices.reported(report),
    popupClosed: ({ popup }) => this.menus.popupClosed(popup),
    dialogAnswered: (report) => this.dialogs.answered(report),
  };

  /** A screen reader may have been started since. Elsewhere than on Linux, nobody knows. */
  async #tellListener({ page }: ChromiumWindow): Promise<void> {
    // Off Linux the answer is true without asking. On Linux the desktop is asked again each time a
    // window gains focus.
    const isListenedTo = this.app.os !== "linux" || (await this.#desktop.hasScreenReader());
    page.relays.stand({ kind: "listenedTo", isListenedTo });
  }

  /** The clipboard belongs to the browser, which wants a page of ours to write to it. */
  #writeClipboard(text: string): void {
    // Without an open window there is no page, and the text is silently not written.
    const page = (this.#open.focused ?? this.#open.all[0])?.page;
    // JSON.stringify makes the text a complete string literal, so quotes and line breaks can't end
    // the expression early: a"b is sent as "a\"b".
    page?.relays
      .evaluate(`navigator.clipboard.writeText(${JSON.stringify(text)})`)
      .catch((error) => console.warn("[Windows] the clipboard took nothing:", error));
  }
}
