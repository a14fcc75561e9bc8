// One page of ours, through all its documents, and through all browsers that show it.

import { mayHappen, Signal } from "@orvane/protocol/signal";
import type { ZoomStep } from "@orvane/protocol/zoom-keys";
import type { KeyChord } from "../accelerators.ts";
import type { ConsoleMessage, ContextMenuRequest, EditAction, Page, Rect } from "../host.ts";
import {
  type Deeds,
  type OfKind,
  obey,
  PRESSED_BY_HOST,
  type RelayReport,
} from "../page/relay-messages.ts";
import type { DevToolsSession, ProtocolRecord } from "./devtools.ts";
import type { Guest, GuestWatch } from "./guests.ts";
import { PageCalls, type Receive } from "./page-calls.ts";
import { openByLink, PageFrames } from "./page-frames.ts";
import { type Relay, RelayLink } from "./relay-link.ts";
import { SearchBar } from "./search-bar.ts";
import type { ServedProfile } from "./serving.ts";
import type { ChromiumView } from "./view.ts";
import { ViewStorage } from "./view-storage.ts";

export interface PageScripts {
  readonly relay: string;
  readonly bridge: string;
}

/** What the page's window and its host do for it. */
export interface PageHooks {
  open(url: string): void;
  /** The session of a frame that runs in a process of its own. */
  sessionOf(id: string): DevToolsSession;
  readonly receive: Receive;
  report(report: RelayReport): void;
  /** Undefined when the word is right. */
  corrections(word: string): Promise<readonly string[] | undefined>;
}

/** As the browser counts held keys. */
const [CTRL, META, SHIFT] = [2, 4, 8];
/** A page that crashes again so soon would do so for ever. */
const RECOVERY_MS = 60_000;
/** Each try after the second waits twice as long: Escape may be held down. */
const MOST_LOADS = 8;
const FIRST_WAIT_MS = 100;

/** By their numbers, as the browser knows its own keys. */
const ESCAPE = 27;
const zoomKeys = { reset: 48, in: 187, out: 189 } as const;

const COMMAND = process.platform === "darwin" ? META : CTRL;

function undoKeys(action: "undo" | "redo") {
  const shift = action === "redo" ? SHIFT : 0;
  return { key: "z", code: "KeyZ", windowsVirtualKeyCode: 90, modifiers: COMMAND | shift };
}

export class ChromiumPage implements Page {
  #session: DevToolsSession | undefined;
  mainFrame: string | undefined;
  readonly relays: RelayLink;
  readonly views = new Set<ChromiumView>();
  viewStorage = this.#newViewStorage();
  readonly searchBar = new SearchBar(() => this.#pressForBrowser(ESCAPE));
  #address = "";
  /** Where `load` sends the page. */
  #ordered = "";
  #destroyed = false;
  #crashed = false;
  #loading = false;
  #focused = false;
  /**
   * Whether the page's window is there. It may be wanted again while the browser still
   * closes it.
   */
  #stay: "open" | "leaving" | "returning" | "away" = "open";
  #heldChord: { repeated(): void; keyUp(): void } | undefined;
  readonly #frames: PageFrames;
  readonly #calls: PageCalls;
  #recoveredAt = Number.NEGATIVE_INFINITY;
  #loadEnded: (() => void)[] = [];
  /** How often the page was stopped since it was whole, or was sent somewhere. */
  #stops = 0;

  readonly #gone = new Signal();
  readonly #startLoading = new Signal();
  readonly #newDocument = new Signal();
  readonly #processGone = new Signal<[reason: string]>();
  readonly #navigation = new Signal<[{ url: string; cancel(): void }]>();
  readonly #newWindow = new Signal<[url: string]>();
  readonly #cardLink = new Signal<[url: string]>();
  readonly #console = new Signal<[ConsoleMessage]>();
  readonly #contextMenu = new Signal<[ContextMenuRequest]>();
  #lastRightClick: object | undefined;

  readonly id: number;
  readonly #scripts: PageScripts;
  readonly #hooks: PageHooks;

  constructor(
    id: number,
    scripts: PageScripts,
    profile: ServedProfile,
    guestWatch: GuestWatch,
    hooks: PageHooks,
  ) {
    this.id = id;
    this.#scripts = scripts;
    this.#hooks = hooks;
    // Both scripts share a name that no page can know.
    const key = `orvane ${crypto.randomUUID()}`;
    const withKey = (source: string) => source.replaceAll("ORVANE_BRIDGE_KEY", key);
    this.#scripts = { relay: withKey(scripts.relay), bridge: withKey(scripts.bridge) };
    this.relays = new RelayLink(this.#scripts.relay, (report, from) =>
      this.#received(report, from),
    );
    this.#frames = new PageFrames(this.relays, profile, this.views, guestWatch, {
      sessionOf: hooks.sessionOf,
      heard: (message) => this.#console.fire(message),
      mayNavigate: (url) => this.mayNavigate(url),
    });
    this.#calls = new PageCalls(this, this.relays, hooks.receive);
  }

  get guests(): readonly Guest[] {
    const views = [...this.views].filter(({ isEmpty }) => !isEmpty);
    return [...views, ...this.#frames.guests.values()];
  }

  #newViewStorage(): ViewStorage {
    return new ViewStorage((storageKey) =>
      this.protocol("Storage.clearDataForStorageKey", { storageKey, storageTypes: "all" }),
    );
  }

  /** The browser made the page and holds it back until the last of these calls. */
  attach(session: DevToolsSession, mainFrame: string): void {
    this.#session = session;
    this.mainFrame = mainFrame;
    session.on("Page.frameStartedLoading", ({ frameId }) => {
      if (frameId === mainFrame) this.#startedLoading();
    });
    let isWhole = false;
    session.on("Page.loadEventFired", () => {
      isWhole = true;
      this.#stops = 0;
    });
    session.on("Page.frameStoppedLoading", ({ frameId }) => {
      if (frameId !== mainFrame) return;
      if (!isWhole) this.#stops += 1;
      if (isWhole || this.#stops >= MOST_LOADS) this.#stoppedLoading();
      else this.#loadAgain(session);
    });
    session.on("Page.frameNavigated", ({ frame }) => {
      if (frame.parentId) return;
      isWhole = false;
      this.#frames.forget();
      this.#address = frame.url + (frame.urlFragment ?? "");
      for (const view of [...this.views]) view.close();
      // What frames of the last document have stored, no other document can read.
      this.viewStorage = this.#newViewStorage();
      this.#newDocument.fire();
    });
    session.on("Page.navigatedWithinDocument", ({ frameId, url }) => {
      if (frameId === mainFrame) this.#address = url;
    });
    // The browser would ask in our name. Our own pages only object to being left.
    session.on("Page.javascriptDialogOpening", ({ url, type }) => {
      const stays = this.#stay === "returning";
      session.tell("Page.handleJavaScriptDialog", { accept: type === "beforeunload" && !stays });
      if (type === "beforeunload" && stays) {
        this.#stay = "open";
        this.focus();
      }
      if (URL.canParse(url)) this.#viewAt(new URL(url).hostname)?.asked();
    });
    session.on("Page.windowOpen", ({ url }) => this.#newWindow.fire(url));
    session.on("Inspector.targetCrashed", () => {
      this.relays.forget(session);
      if (this.#focused) this.#focusAgain();
      this.#lost("crashed");
      const isFirst = performance.now() - this.#recoveredAt > RECOVERY_MS;
      this.#recoveredAt = performance.now();
      if (isFirst) this.reload();
    });
    this.#frames.attach(session, mainFrame);
    session.tell("Page.enable");
    session.tell("Page.addScriptToEvaluateOnNewDocument", {
      source: `if (window === window.top) {${openByLink}\n${this.#scripts.bridge}}`,
    });
    session.tell("Runtime.runIfWaitingForDebugger");
    if (!this.isOpen) session.tell("Page.close");
  }

  /** The browser shows a notice of its own in place of a dead page, which takes the focus with it. */
  #focusAgain(): void {
    const off = this.#newDocument.on(() => {
      off();
      // Within a window that has the focus, only this order moves it.
      this.#session?.tell("Page.bringToFront");
    });
  }

  /** The browser takes Escape as a wish to stop, which would leave the window empty. */
  #loadAgain(session: DevToolsSession): void {
    const stops = this.#stops;
    const isOrdered = this.#loadEnded.length > 0 || this.#address === "";
    const url = isOrdered ? this.#ordered : this.#address;
    const load = () => {
      // The page may have been sent elsewhere, or its window put away.
      if (this.#stops !== stops || this.#stay !== "open") return;
      // Sent to a "#place" in the document that it has, a page would stay as it is.
      if (url === this.#address) session.tell("Page.reload", {});
      else session.tell("Page.navigate", { url });
    };
    if (stops === 1) load();
    else setTimeout(load, FIRST_WAIT_MS * 2 ** (stops - 2)).unref();
  }

  /** The browser was lost, and the next one shows the page as it was. */
  openAgain(): void {
    if (this.#stay !== "open") {
      this.#wentAway();
      return;
    }
    this.#leaveSession();
    this.#lost("killed");
    this.#hooks.open(this.#address || this.#ordered);
  }

  /** Its window is there, or on its way. */
  get isOpen(): boolean {
    return this.#stay === "open";
  }

  /** The window goes, and the page's part in the application goes on. */
  putAway(): void {
    if (this.#stay === "open") this.#session?.tell("Page.close");
    if (this.#stay !== "away") this.#stay = "leaving";
  }

  /** The page loads anew, in a window of the same kind. */
  comeBack(): void {
    // A window that the browser still makes has nothing to come back from.
    if (this.#stay === "leaving") this.#stay = this.#session ? "returning" : "open";
    if (this.#stay !== "away") return;
    this.#stay = "open";
    this.#hooks.open(this.#address || this.#ordered);
  }

  #wentAway(): void {
    this.#leaveSession();
    const isWanted = this.#stay === "returning";
    this.#stay = "away";
    if (this.#focused) this.#hooks.report({ kind: "focus", focused: false });
    this.#focused = false;
    if (isWanted) this.comeBack();
  }

  #leaveSession(): void {
    if (this.#session) this.relays.forget(this.#session);
    this.#session = undefined;
    this.mainFrame = undefined;
    for (const view of [...this.views]) view.close();
  }

  #lost(reason: string): void {
    this.#crashed = true;
    this.#focused = false;
    this.#processGone.fire(reason);
  }

  detached(): void {
    if (this.#destroyed) return;
    if (this.#stay !== "open") {
      this.#wentAway();
      return;
    }
    this.#destroyed = true;
    for (const view of [...this.views]) view.close();
    this.#stoppedLoading();
    this.#gone.fire();
  }

  url = () => this.#address;
  isDestroyed = () => this.#destroyed;
  isCrashed = () => this.#crashed;
  isLoadingMain = () => this.#loading;
  isFocused = () => this.#focused;

  load(url: string): Promise<void> {
    if (this.#destroyed) return Promise.resolve();
    this.#loading = true;
    this.#stops = 0;
    this.#ordered = url;
    const ended = new Promise<void>((resolve) => this.#loadEnded.push(resolve));
    if (this.#session) this.#session.tell("Page.navigate", { url });
    else this.#hooks.open(url);
    return ended;
  }

  reload(ignoreCache = false): void {
    this.#session?.tell("Page.reload", { ignoreCache });
  }

  send(channel: string, ...data: unknown[]): void {
    this.relays.deliver({ kind: "event", channel, data });
  }

  focus(): void {
    const targetId = this.mainFrame;
    // After "Page.bringToFront", the page believes that it has the focus, whatever the desktop says.
    if (targetId) this.#session?.tell("Target.activateTarget", { targetId });
    // The focus may be in a frame of the page.
    this.#session?.tell("Runtime.evaluate", { expression: "window.focus()" });
  }

  close(): void {
    this.#stay = "open";
    if (this.#session) this.#session.tell("Page.close");
    else this.detached();
  }

  edit(action: EditAction): void {
    // Pages of ours undo by themselves, and know it by its keys.
    const keys = action === "undo" || action === "redo" ? undoKeys(action) : {};
    const event = {
      type: "rawKeyDown" as const,
      ...keys,
      location: PRESSED_BY_HOST,
      commands: [action],
    };
    this.#session?.tell("Input.dispatchKeyEvent", event);
  }

  /** The step counts for all windows that show the same application. */
  zoom(step: ZoomStep): void {
    this.#pressForBrowser(zoomKeys[step], COMMAND).catch(() => undefined);
  }

  /**
   * Pages know keys by their names, and this one has none. The browser hears only those that have a
   * native number, too: any other ends with the page.
   */
  async #pressForBrowser(number: number, modifiers = 0): Promise<void> {
    const key = { windowsVirtualKeyCode: number, nativeVirtualKeyCode: number, modifiers };
    for (const type of ["rawKeyDown", "keyUp"] as const)
      await this.protocol("Input.dispatchKeyEvent", { type, key: "Unidentified", ...key });
  }

  replaceWord(replacement: string): void {
    this.relays
      .evaluate(`orvaneReplaceWord(${JSON.stringify(replacement)})`)
      .catch((error) => console.warn("[Windows] the word was not replaced:", error));
  }

  copyImage(): void {
    this.relays
      .evaluate("orvaneCopyImage()")
      .catch((error) => console.warn("[Windows] the picture was not copied:", error));
  }

  offerFile(name: string, path: string): Promise<void> {
    return this.relays.fill(`orvaneOfferFile(${JSON.stringify(name)})`, path);
  }

  async capture(clip: Rect, format: "png" | "jpeg"): Promise<string | undefined> {
    const quality = format === "jpeg" ? { quality: 92 } : {};
    const parameters = { format, ...quality, clip: { ...clip, scale: 1 } };
    const answer = await this.#session?.call("Page.captureScreenshot", parameters);
    return answer?.data;
  }

  /** Hands over each event of a moment's trace. One trace runs at a time. */
  async trace(category: string, event: (event: ProtocolRecord) => void): Promise<void> {
    const session = this.#session;
    if (!session) return;
    const offs = [session.on("Tracing.dataCollected", ({ value }) => value.forEach(event))];
    const ended = new Promise<void>((resolve) => {
      offs.push(
        session.on("Tracing.tracingComplete", () => resolve()),
        this.#gone.on(resolve),
      );
    });
    try {
      await session.call("Tracing.start", {
        transferMode: "ReportEvents",
        traceConfig: { includedCategories: [category], excludedCategories: ["*"] },
      });
      await session.call("Tracing.end");
      await ended;
    } finally {
      for (const off of offs) off();
    }
  }

  /** Tests press keys and take pictures by this, as a person would. */
  protocol(method: string, params?: Readonly<Record<string, unknown>>): Promise<unknown> {
    return (
      this.#session?.callByName(method, params) ??
      Promise.reject(new Error("The page is not open yet"))
    );
  }

  async evaluate(script: string): Promise<unknown> {
    return this.#session?.evaluate(script);
  }

  onDestroyed = this.#gone.on;
  onStartLoading = this.#startLoading.on;
  onNewDocument = this.#newDocument.on;
  onProcessGone = this.#processGone.on;
  onNewWindow = this.#newWindow.on;
  onCardLink = this.#cardLink.on;
  onConsole = this.#console.on;
  onNavigate = this.#navigation.on;

  onContextMenu = (callback: (request: ContextMenuRequest) => void): void => {
    this.#contextMenu.on(callback);
    this.relays.stand({ kind: "watchContextMenu" });
  };

  holdBack(chord: KeyChord, on: { repeated(): void; keyUp(): void }): void {
    this.#heldChord = on;
    this.relays.stand({ kind: "watchChord", chord });
  }

  /** False when somebody refused the navigation. Reloads and our own orders need no leave. */
  mayNavigate(url: string): boolean {
    if ([this.#ordered, this.#address].some((known) => isSameDocument(known, url))) return true;
    return mayHappen((cancel) => this.#navigation.fire({ url, cancel }));
  }

  #startedLoading(): void {
    this.#loading = true;
    this.#crashed = false;
    this.#startLoading.fire();
  }

  #stoppedLoading(): void {
    this.#loading = false;
    for (const resolve of this.#loadEnded.splice(0)) resolve();
  }

  #viewAt(host: string): ChromiumView | undefined {
    return [...this.views].find((view) => view.host === host);
  }

  #received(report: RelayReport, from: Relay): void {
    from.view?.received(report);
    if (obey(this.#deeds, report, from)) return;
    if (report.kind === "focus") {
      if (!from.isMain) return;
      this.#focused = report.focused;
    }
    this.#hooks.report(report);
  }

  /** All other reports are for the host. */
  readonly #deeds: Deeds<RelayReport, [from: Relay]> = {
    call: (report, from) => from.isMain && this.#calls.add(report, from),
    chordRepeated: () => this.#heldChord?.repeated(),
    keyUp: () => this.#heldChord?.keyUp(),
    menuOpen: (report) => this.relays.orderAll(report),
    menuKey: (report) => this.relays.order(report),
    interrupted: ({ view }) => this.#viewAt(view)?.end("interrupts"),
    search: (_report, from) => {
      this.searchBar.opened();
      if (from.view) this.relays.order({ kind: "searchView" });
    },
    viewCalled: ({ view }) =>
      this.#viewAt(view)
        ?.enter()
        // One that is just closing needs no keys.
        .catch(() => undefined),
    focusKept: ({ times }) => this.#tellFramesOfFocus(times),
    // The window is still the person's. Each script of the host counts as something they do.
    activationEnded: () => this.relays.evaluate("0").catch(() => undefined),
    link: ({ url, newWindow }, from) => {
      if (from.view) return;
      if (!from.isMain) this.#cardLink.fire(url);
      else if (newWindow) this.#newWindow.fire(url);
      else this.mayNavigate(url);
    },
    contextMenu: (report) => this.#rightClicked(report),
  };

  /** A frame answers once it is done with what was pressed in it before. */
  async #tellFramesOfFocus(times: number): Promise<void> {
    await this.relays.pingFrames();
    await this.relays.evaluate(`orvaneLetFocusGo(${times})`).catch(() => undefined);
  }

  async #correctionsOf(word: string): Promise<readonly string[] | undefined> {
    try {
      return word === "" ? undefined : await this.#hooks.corrections(word);
    } catch (error) {
      console.warn("[Windows] a word can't be checked:", error);
      return undefined;
    }
  }

  async #rightClicked({ request, word }: OfKind<RelayReport, "contextMenu">): Promise<void> {
    this.#lastRightClick = request;
    const hasText = request.selection !== "";
    const { editable } = request;
    const found = this.#correctionsOf(word);
    const can = { cut: editable && hasText, copy: hasText, paste: editable, selectAll: true };
    const suggestions = await found;
    const misspelled = suggestions ? word : "";
    // Its corrections would go to the word that was clicked since.
    if (this.#lastRightClick !== request) return;
    this.#contextMenu.fire({ ...request, can, misspelled, suggestions: suggestions ?? [] });
  }
}

function isSameDocument(known: string, url: string): boolean {
  return known.split("#", 1)[0] === url.split("#", 1)[0];
}
