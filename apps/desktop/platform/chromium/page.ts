// One page of ours: its documents, its bridge and what happens in it.

import type {
  ConsoleMessage,
  ContextMenuRequest,
  EditAction,
  HeldChord,
  Page,
  PageCall,
  Rect,
} from "../host.ts";
import { HostFile } from "../host-file.ts";
import type { RelayReport } from "../page/relay-messages.ts";
import { Signal } from "../signal.ts";
import { decodeCall } from "./decode-call.ts";
import type { DevToolsSession, ProtocolRecord } from "./devtools.ts";
import { type Relay, RelayLink } from "./relay-link.ts";
import type { ServedProfile } from "./serving.ts";
import type { ChromiumView } from "./view.ts";

export interface PageScripts {
  readonly relay: string;
  readonly bridge: string;
}

/** What the page's window and its host do for it. */
export interface PageHooks {
  open(url: string): void;
  /** The session of a frame that runs in a process of its own. */
  sessionOf(id: string): DevToolsSession;
  receive(call: PageCall, channel: string, args: readonly unknown[]): Promise<unknown> | undefined;
  report(report: RelayReport): void;
}

/** Opening a window is the host's matter: the page's script asks by a link. */
const openByLink = `window.open = (url = "") => {
  const link = Object.assign(document.createElement("a"), { href: url, target: "_blank" });
  document.documentElement.append(link);
  link.click();
  link.remove();
  return null;
};`;

export class ChromiumPage implements Page {
  private session: DevToolsSession | undefined;
  mainFrame: string | undefined;
  readonly relays: RelayLink;
  readonly views = new Set<ChromiumView>();
  /** Settles when nothing is left of the views that were closed. */
  viewStorage: Promise<unknown> = Promise.resolve();
  private address = "";
  /** Of the first document in each of the page's frames. */
  private readonly frameOrigins = new Map<string, string>();
  /** Where `load` sends the page. */
  private ordered = "";
  private destroyed = false;
  private crashed = false;
  private loading = false;
  private focused = false;
  private heldChord: { repeated(): void; keyUp(): void } | undefined;
  /** Calls are worked off one after the other, so that they stay in order. */
  private calls: Promise<void> = Promise.resolve();
  private loadEnded: (() => void)[] = [];

  private readonly gone = new Signal();
  private readonly startLoading = new Signal();
  private readonly newDocument = new Signal();
  private readonly processGone = new Signal<[reason: string]>();
  private readonly navigation = new Signal<[{ url: string; cancel(): void }]>();
  private readonly newWindow = new Signal<[url: string]>();
  private readonly console = new Signal<[ConsoleMessage]>();
  private readonly contextMenu = new Signal<[ContextMenuRequest]>();

  constructor(
    readonly id: number,
    private readonly scripts: PageScripts,
    private readonly profile: ServedProfile,
    private readonly hooks: PageHooks,
  ) {
    // Both scripts share a name that no page can know before it has served its purpose.
    const key = `orvane ${crypto.randomUUID()}`;
    const withKey = (source: string) => source.replaceAll("ORVANE_BRIDGE_KEY", key);
    this.scripts = { relay: withKey(scripts.relay), bridge: withKey(scripts.bridge) };
    this.relays = new RelayLink(this.scripts.relay, (report, from) => this.received(report, from));
  }

  /** The browser made the page and holds it back until the last of these calls. */
  attach(session: DevToolsSession, mainFrame: string): void {
    this.session = session;
    this.mainFrame = mainFrame;
    session.on("Page.frameStartedLoading", ({ frameId }) => {
      if (frameId === mainFrame) this.startedLoading();
    });
    session.on("Page.frameStoppedLoading", ({ frameId }) => {
      if (frameId === mainFrame) this.stoppedLoading();
    });
    session.on("Page.frameNavigated", ({ frame }) => {
      if (frame.parentId) return;
      this.frameOrigins.clear();
      this.address = frame.url;
      for (const view of [...this.views]) view.close();
      // What frames of the last document have stored, no other document can read.
      this.viewStorage = Promise.resolve();
      this.newDocument.fire();
    });
    session.on("Page.navigatedWithinDocument", ({ frameId, url }) => {
      if (frameId === mainFrame) this.address = url;
    });
    session.on("Page.windowOpen", ({ url }) => this.newWindow.fire(url));
    session.on("Inspector.targetCrashed", () => {
      this.crashed = true;
      this.relays.forget(session);
      this.processGone.fire("crashed");
    });
    this.relays.attach(session, { mainFrame });
    this.listenToConsole(session, true);
    void this.profile.watchPage(session, this.mayShow);
    this.followFrames(session);
    session.tell("Page.enable");
    session.tell("Page.addScriptToEvaluateOnNewDocument", {
      source: `if (window === window.top) {${openByLink}\n${this.scripts.bridge}}`,
    });
    session.tell("Runtime.runIfWaitingForDebugger");
  }

  /** Frames of other sites have sessions of their own, caught before their first script. */
  private followFrames(session: DevToolsSession, inView?: ChromiumView): void {
    session.on("Page.frameNavigated", ({ frame }) => {
      const { origin } = new URL(frame.url);
      const isFirst = !this.frameOrigins.has(frame.id) && origin !== "null";
      if (isFirst && frame.id !== this.mainFrame) this.frameOrigins.set(frame.id, origin);
    });
    session.on("Target.attachedToTarget", ({ sessionId, targetInfo }: ProtocolRecord) => {
      const frame = this.hooks.sessionOf(sessionId);
      if (targetInfo.type !== "iframe") {
        // A worker's requests come on the session of the frame that owns it.
        frame.tell("Runtime.runIfWaitingForDebugger");
        return;
      }
      const view = inView ?? [...this.views].find((each) => each.owns(targetInfo.targetId));
      this.relays.attach(frame, view ? { view } : {});
      if (view) {
        view.attach(frame, targetInfo.targetId);
        void this.profile.watchView(frame, view);
      } else {
        this.listenToConsole(frame, false);
        void this.profile.watchPage(frame, this.mayShow);
      }
      this.followFrames(frame, view);
      frame.tell("Page.enable");
      frame.tell("Page.addScriptToEvaluateOnNewDocument", { source: openByLink });
      frame.tell("Runtime.runIfWaitingForDebugger");
    });
    session.on("Target.detachedFromTarget", ({ sessionId }: ProtocolRecord) =>
      this.relays.forget(this.hooks.sessionOf(sessionId)),
    );
    session.tell("Target.setAutoAttach", {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
    });
  }

  detached(): void {
    if (this.destroyed) return;
    this.destroyed = true;
    for (const view of [...this.views]) view.close();
    this.stoppedLoading();
    this.gone.fire();
  }

  url = () => this.address;
  isDestroyed = () => this.destroyed;
  isCrashed = () => this.crashed;
  isLoadingMain = () => this.loading;
  isFocused = () => this.focused;

  load(url: string): Promise<void> {
    if (this.destroyed) return Promise.resolve();
    this.loading = true;
    this.ordered = url;
    const ended = new Promise<void>((resolve) => this.loadEnded.push(resolve));
    if (this.session) this.session.tell("Page.navigate", { url });
    else this.hooks.open(url);
    return ended;
  }

  /**
   * All views of one document share what other sites store in their frames. The key of
   * one of them tells those of all. While something is left, no further view opens.
   */
  clearViewStorage(view: DevToolsSession, frameId: string, origins: ReadonlySet<string>): void {
    const clear = async () => {
      const { storageKey: ofView } = await view.call("Storage.getStorageKey", { frameId });
      const shared = ofView.replace(/^https:\/\/[^/]*/, "");
      const keys = [...origins].map((origin) => origin + shared);
      const types = { storageTypes: "all" };
      await Promise.all(
        keys.map((storageKey) =>
          this.protocol("Storage.clearDataForStorageKey", { storageKey, ...types }),
        ),
      );
    };
    this.viewStorage = Promise.all([this.viewStorage, clear()]);
    this.viewStorage.catch(() => undefined);
  }

  reload(ignoreCache = false): void {
    this.session?.tell("Page.reload", { ignoreCache });
  }

  send(channel: string, ...data: unknown[]): void {
    this.relays.deliver({ kind: "event", channel, data });
  }

  focus(): void {
    this.session?.tell("Page.bringToFront");
    // The focus may be in a frame of the page.
    this.session?.tell("Runtime.evaluate", { expression: "window.focus()" });
  }

  close(): void {
    this.session?.tell("Page.close");
  }

  edit(action: EditAction): void {
    this.session?.tell("Input.dispatchKeyEvent", { type: "rawKeyDown", commands: [action] });
  }

  /** Some things, such as zoom, the browser only does for its own keys. */
  pressBrowserKey(key: string, code: string, windowsVirtualKeyCode: number): void {
    const modifiers = process.platform === "darwin" ? 4 : 2;
    for (const type of ["rawKeyDown", "keyUp"]) {
      this.session?.tell("Input.dispatchKeyEvent", {
        type,
        modifiers,
        key,
        code,
        windowsVirtualKeyCode,
      });
    }
  }

  copyImage(): void {
    this.relays
      .evaluate("orvaneCopyImage()")
      .catch((error) => console.warn("[Windows] the picture was not copied:", error));
  }

  async capture(clip: Rect, format: "png" | "jpeg"): Promise<string | undefined> {
    const quality = format === "jpeg" ? { quality: 92 } : {};
    const parameters = { format, ...quality, clip: { ...clip, scale: 1 } };
    const answer = await this.session?.call("Page.captureScreenshot", parameters);
    return answer?.data;
  }

  /** Hands over each event of a moment's trace. One trace runs at a time. */
  async trace(category: string, event: (event: ProtocolRecord) => void): Promise<void> {
    const { session } = this;
    if (!session) return;
    const offs = [session.on("Tracing.dataCollected", ({ value }) => value.forEach(event))];
    const ended = new Promise<void>((resolve) => {
      offs.push(
        session.on("Tracing.tracingComplete", () => resolve()),
        this.gone.on(resolve),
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

  /** For tests, which press keys and take pictures as a person would. */
  protocol(method: string, params?: Readonly<Record<string, unknown>>): Promise<unknown> {
    return (
      this.session?.call(method, params) ?? Promise.reject(new Error("The page is not open yet"))
    );
  }

  async evaluate(script: string): Promise<unknown> {
    const answer = await this.session?.call("Runtime.evaluate", {
      expression: script,
      awaitPromise: true,
      returnByValue: true,
    });
    const thrown = answer?.exceptionDetails;
    if (thrown) throw new Error(thrown.exception?.description ?? thrown.text);
    return answer?.result.value;
  }

  onDestroyed = this.gone.on;
  onStartLoading = this.startLoading.on;
  onNewDocument = this.newDocument.on;
  onProcessGone = this.processGone.on;
  onNewWindow = this.newWindow.on;
  onConsole = this.console.on;
  onNavigate = this.navigation.on;

  onContextMenu = (callback: (request: ContextMenuRequest) => void): void => {
    this.contextMenu.on(callback);
    this.relays.stand({ kind: "watchContextMenu" });
  };

  holdBack(chord: HeldChord, on: { repeated(): void; keyUp(): void }): void {
    this.heldChord = on;
    this.relays.stand({ kind: "watchChord", ...chord });
  }

  /** A frame shows what the page has opened it for, and never leads itself elsewhere. */
  private readonly mayShow = (frameId: string, url: string): boolean => {
    if (frameId === this.mainFrame) return this.mayNavigate(url);
    const shown = this.frameOrigins.get(frameId);
    return shown === undefined || shown === new URL(url).origin;
  };

  /** False when somebody refused the navigation. Reloads and our own orders need no leave. */
  mayNavigate(url: string): boolean {
    if ([this.ordered, this.address].some((known) => isSameDocument(known, url))) return true;
    let allowed = true;
    const cancel = () => {
      allowed = false;
    };
    this.navigation.fire({ url, cancel });
    return allowed;
  }

  private startedLoading(): void {
    this.loading = true;
    this.crashed = false;
    this.startLoading.fire();
  }

  private stoppedLoading(): void {
    this.loading = false;
    for (const resolve of this.loadEnded.splice(0)) resolve();
  }

  private received(report: RelayReport, from: Relay): void {
    from.view?.received(report);
    switch (report.kind) {
      case "call":
        if (from.isMain) this.enqueue(report, from);
        return;
      case "focus":
        if (!from.isMain) return;
        this.focused = report.focused;
        break;
      case "chordRepeated":
        this.heldChord?.repeated();
        return;
      case "keyUp":
        this.heldChord?.keyUp();
        return;
      case "link":
        if (from.view) return;
        if (report.newWindow) this.newWindow.fire(report.url);
        else this.mayNavigate(report.url);
        return;
      case "contextMenu": {
        const { request } = report;
        const hasText = request.selection !== "";
        const { editable } = request;
        const can = { cut: editable && hasText, copy: hasText, paste: editable, selectAll: true };
        this.contextMenu.fire({ ...request, can });
        return;
      }
    }
    this.hooks.report(report);
  }

  private enqueue({ text, files }: Extract<RelayReport, { kind: "call" }>, from: Relay): void {
    const found = files.length > 0 ? Promise.all(files.map((id) => hostFile(id, from))) : [];
    // The document may close right after its last call.
    const frame = this.relays.isOpen(from) ? { url: this.address, isMain: true } : null;
    this.calls = this.calls
      .then(async () => this.call(text, Array.isArray(found) ? found : await found, from, frame))
      .catch((error) => console.error("[Windows] a page's call can't be read:", error));
  }

  private call(
    text: string,
    files: readonly HostFile[],
    from: Relay,
    frame: PageCall["frame"],
  ): void {
    const { id, channel, args } = decodeCall(text, files);
    const answer = this.hooks.receive({ page: this, frame }, channel, args);
    if (id === undefined) {
      // The page waits for nothing, and its fault must not end the application.
      answer?.catch((error) => console.error(`[Windows] ${channel} failed:`, error));
      return;
    }
    (answer ?? Promise.reject(new Error(`No handler for ${channel}`))).then(
      (value) => this.relays.deliver({ kind: "answer", id, value }, from),
      (error: unknown) => {
        const message = error instanceof Error ? error.message : String(error);
        this.relays.deliver({ kind: "refusal", id, message }, from);
      },
    );
  }

  private listenToConsole(session: DevToolsSession, mainFrame: boolean): void {
    const levels = { error: "error", assert: "error", warning: "warn", debug: "debug" } as const;
    session.on("Runtime.consoleAPICalled", ({ type, args, stackTrace }: ProtocolRecord) => {
      const at = stackTrace?.callFrames[0];
      const texts = args.map(({ value, description }: ProtocolRecord) =>
        String(value ?? description ?? ""),
      );
      this.console.fire({
        level: levels[type as keyof typeof levels] ?? "info",
        text: texts.join(" "),
        source: at?.url ?? "",
        line: (at?.lineNumber ?? -1) + 1,
        mainFrame,
      });
    });
    session.on("Runtime.exceptionThrown", ({ exceptionDetails: details }) =>
      this.console.fire({
        level: "error",
        text: details.exception?.description ?? details.text,
        source: details.url ?? "",
        line: details.lineNumber + 1,
        mainFrame,
      }),
    );
  }
}

function isSameDocument(known: string, url: string): boolean {
  return known.split("#", 1)[0] === url.split("#", 1)[0];
}

/** The browser tells where a file lies; a page could only claim it. */
async function hostFile(id: number, { session, context }: Relay): Promise<HostFile> {
  try {
    const file = await session.call("Runtime.evaluate", {
      expression: `orvaneFile(${id})`,
      contextId: context,
    });
    const { objectId } = file.result;
    const info = await session.call("DOM.getFileInfo", { objectId });
    session.tell("Runtime.releaseObject", { objectId });
    return new HostFile(info.path);
  } catch {
    return new HostFile("");
  }
}
