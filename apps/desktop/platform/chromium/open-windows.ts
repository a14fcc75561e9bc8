// The windows that are open, and the pages that the browser makes for them. They
// outlive the browser: the next one gets them all back, each where it was.

import { readFileSync } from "node:fs";
import type { Protocol } from "devtools-protocol/types/protocol.js";
import type { DesktopServices } from "../desktop/services.ts";
import type { PageCall, View, ViewOptions, WindowOptions } from "../host.ts";
import type { RelayReport } from "../page/relay-messages.ts";
import { waitBriefly } from "../wait-briefly.ts";
import type { Browser } from "./browser-process.ts";
import type { DevToolsConnection } from "./devtools.ts";
import { GuestWatch } from "./guests.ts";
import { Hiding } from "./hiding.ts";
import type { PausedRequest, Verdict } from "./interception.ts";
import type { LastingBrowser } from "./lasting-browser.ts";
import { ChromiumPage } from "./page.ts";
import { Screens } from "./screens.ts";
import type { ServedProfile } from "./serving.ts";
import { ChromiumView } from "./view.ts";
import { ChromiumWindow } from "./window.ts";

const FAREWELL_MS = 1000;

export interface WindowHooks {
  receive(call: PageCall, channel: string, args: readonly unknown[]): Promise<unknown> | undefined;
  report(window: ChromiumWindow, report: RelayReport): void;
  corrections(word: string): Promise<readonly string[] | undefined>;
  /** The browser was asked for a window of its own. */
  activated(): void;
  readonly leave: DesktopServices["leave"];
}

/** What the browser shows in a window that nobody opened for a purpose. */
const NEW_TAB = /^chrome:\/\/new-?tab/;

export class OpenWindows {
  readonly all: ChromiumWindow[] = [];
  /** Windows by the browser's own name for their page, which is that of its main frame. */
  readonly #targets = new Map<string, ChromiumWindow>();
  /** Windows whose page the browser is about to make, in the order asked for. */
  #awaited: { readonly window: ChromiumWindow; made(): void }[] = [];
  #opening: Promise<void> = Promise.resolve();
  #connection: DevToolsConnection | undefined;
  #lastPageId = 0;
  readonly screens: Screens;
  readonly hiding: Hiding;
  readonly #guestWatch = new GuestWatch(() => this.all.map(({ page }) => page));

  readonly #browser: LastingBrowser;
  readonly #profile: ServedProfile;
  /** Path of the script that connects pages with the host. */
  readonly #relayScript: string;
  readonly #headless: boolean;
  readonly #hooks: WindowHooks;

  constructor(
    browser: LastingBrowser,
    profile: ServedProfile,
    relayScript: string,
    headless: boolean,
    hooks: WindowHooks,
  ) {
    this.#browser = browser;
    this.#profile = profile;
    this.#relayScript = relayScript;
    this.#headless = headless;
    this.screens = new Screens(headless);
    this.hiding = new Hiding(headless);
    this.#hooks = hooks;
    browser.lost.on((isOver) => this.#lost(isOver));
  }

  get focused(): ChromiumWindow | undefined {
    return this.all.find(({ page }) => page.isFocused());
  }

  /** A new browser tells of its pages. */
  listen({ connection }: Browser): void {
    this.#connection = connection;
    const session = connection.browser;
    void this.#guestWatch.start(session);
    session.on("Target.attachedToTarget", (attached) => this.#attached(connection, attached));
    session.on("Target.detachedFromTarget", ({ targetId = "" }) => this.#closed(targetId));
    session.on("Browser.downloadWillBegin", ({ frameId, url, suggestedFilename }) => {
      this.#views.find((view) => view.owns(frameId))?.downloads(url, suggestedFilename);
    });
  }

  create(options: WindowOptions): ChromiumWindow {
    this.#lastPageId += 1;
    const { bridgeScript } = options.page;
    const scripts = {
      relay: readFileSync(this.#relayScript, "utf8"),
      bridge: bridgeScript === null ? "" : readFileSync(bridgeScript, "utf8"),
    };
    const page = new ChromiumPage(this.#lastPageId, scripts, this.#profile, this.#guestWatch, {
      open: (url) => this.#openPage(window, url),
      sessionOf: (id) => {
        if (!this.#connection) throw new Error("The browser has not started");
        return this.#connection.session(id);
      },
      receive: this.#hooks.receive,
      corrections: this.#hooks.corrections,
      report: (report) => this.#hooks.report(window, report),
    });
    // Whoever hears of its end must find it gone.
    page.onDestroyed(() => this.all.splice(this.all.indexOf(window), 1));
    const window: ChromiumWindow = new ChromiumWindow(page, options, this);
    this.all.push(window);
    return window;
  }

  /** Whether the browser has got the desktop's leave to bring a window forward. */
  async takeLeave(): Promise<boolean> {
    const leave = this.#hooks.leave();
    if (!leave) return false;
    const browser = await this.#browser.started();
    await browser.takeLeave(leave);
    return true;
  }

  /** Settles when all are gone, or have had their time. */
  close(): Promise<void> {
    const closed = this.all.map(({ page }) => new Promise<void>((done) => page.onDestroyed(done)));
    for (const { page } of this.all) page.close();
    return waitBriefly(Promise.all(closed), FAREWELL_MS);
  }

  createView(options: ViewOptions): View {
    const window = this.all.find(({ page }) => page === options.owner);
    if (!window) throw new Error("A view needs the page of an open window");
    const view = new ChromiumView(window.page, options, this.#guestWatch);
    window.page.views.add(view);
    return view;
  }

  /** The first document of a view is asked for by the page that holds its frame. */
  openView(request: PausedRequest): Promise<Verdict> | undefined {
    const { hostname } = new URL(request.url);
    const view = this.#views.find(({ host }) => host === hostname);
    if (!view || !request.frameId) return undefined;
    if (request.isDocument) view.adopt(request.frameId);
    return view.owns(request.frameId) ? view.decide(request) : undefined;
  }

  get #views(): ChromiumView[] {
    return this.all.flatMap(({ page }) => [...page.views]);
  }

  /** One after the other: the browser doesn't say which request a new page answers. */
  #openPage(window: ChromiumWindow, url: string): void {
    this.#opening = this.#opening
      .then(async () => {
        const browser = await this.#browser.started();
        if (window.isDestroyed()) return;
        const made = new Promise<void>((resolve) => this.#awaited.push({ window, made: resolve }));
        if (this.#headless) {
          const { width, height } = window.bounds();
          const target = { url, width, height, newWindow: true };
          browser.connection.browser.tell("Target.createTarget", target);
        } else {
          await window.awaitBirth(browser.processId);
          browser.openAppWindow(url);
        }
        await made;
      })
      .catch((error) => console.error("[Windows] no window could be opened:", error));
  }

  #attached(
    connection: DevToolsConnection,
    { sessionId, targetInfo }: Protocol.Target.AttachedToTargetEvent,
  ): void {
    const session = connection.session(sessionId);
    if (targetInfo.type === "page" && NEW_TAB.test(targetInfo.url)) {
      // A click on its icon in a Mac's Dock asks for one, and means us.
      connection.browser.tell("Target.closeTarget", { targetId: targetInfo.targetId });
      this.#hooks.activated();
      return;
    }
    if (targetInfo.type !== "page" || targetInfo.url.startsWith("chrome")) {
      session.tell("Runtime.runIfWaitingForDebugger");
      return;
    }
    const next = targetInfo.openerId ? undefined : this.#awaited.shift();
    next?.made();
    if (!next || next.window.isDestroyed()) {
      // A page opened it, which its opener has heard and decides about, or it comes too late.
      connection.browser.tell("Target.closeTarget", { targetId: targetInfo.targetId });
      return;
    }
    const { window } = next;
    this.#targets.set(targetInfo.targetId, window);
    window.page.attach(session, targetInfo.targetId);
    void window.attach(session).catch(() => undefined);
  }

  #closed(targetId: string): void {
    const window = this.#targets.get(targetId);
    this.#targets.delete(targetId);
    window?.page.detached();
  }

  #lost(isOver: boolean): void {
    this.#connection = undefined;
    this.#targets.clear();
    for (const { made } of this.#awaited.splice(0)) made();
    if (!isOver) for (const { page } of [...this.all]) page.openAgain();
  }
}
