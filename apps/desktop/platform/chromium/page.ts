// One page of ours: its documents, its bridge and what happens in it.

import type { ConsoleMessage, HeldChord, HostFile, Page, PageCall, Rect } from "../host.ts";
import type { HostDelivery, HostOrder, RelayReport } from "../page/relay-messages.ts";
import { decodeCall } from "./decode-call.ts";
import type { DevToolsSession } from "./devtools.ts";

const RELAY_WORLD = "orvane relay";

export interface PageScripts {
  readonly relay: string;
  readonly bridge: string;
}

export interface PageHooks {
  receive(call: PageCall, channel: string, args: readonly unknown[]): Promise<unknown> | undefined;
  bounds(bounds: Rect): void;
  focus(focused: boolean): void;
  painted(): void;
}

type Listeners<T extends unknown[]> = ((...args: T) => void)[];

function emit<T extends unknown[]>(listeners: Listeners<T>, ...args: T): void {
  for (const listener of [...listeners]) listener(...args);
}

export class ChromiumPage implements Page {
  private session: DevToolsSession | undefined;
  private address = "";
  private destroyed = false;
  private crashed = false;
  private loading = false;
  private focused = false;
  /** The relay's world in the main frame's present document. */
  private relayContext: number | undefined;
  private heldChord: { chord: HeldChord; repeated(): void; keyUp(): void } | undefined;
  /** Reports are worked off one after the other, so that calls stay in order. */
  private reports: Promise<void> = Promise.resolve();

  private readonly destroyedListeners: Listeners<[]> = [];
  private readonly startLoadingListeners: Listeners<[]> = [];
  private readonly newDocumentListeners: Listeners<[]> = [];
  private readonly processGoneListeners: Listeners<[string]> = [];
  private readonly navigateListeners: Listeners<[{ url: string; cancel(): void }]> = [];
  private readonly newWindowListeners: Listeners<[string]> = [];
  private readonly consoleListeners: Listeners<[ConsoleMessage]> = [];
  private loadEnded: Listeners<[]> = [];

  constructor(
    readonly id: number,
    private readonly scripts: PageScripts,
    private readonly open: (url: string) => void,
    private readonly hooks: PageHooks,
  ) {}

  /** The browser made the page and holds it back until the last of these calls. */
  attach(session: DevToolsSession, mainFrame: string): void {
    this.session = session;
    session.on(
      "Page.frameStartedLoading",
      ({ frameId }) => frameId === mainFrame && this.startedLoading(),
    );
    session.on(
      "Page.frameStoppedLoading",
      ({ frameId }) => frameId === mainFrame && this.stoppedLoading(),
    );
    session.on("Page.frameNavigated", ({ frame }) => {
      if (frame.parentId) return;
      this.address = frame.url;
      emit(this.newDocumentListeners);
    });
    session.on("Page.navigatedWithinDocument", ({ frameId, url }) => {
      if (frameId === mainFrame) this.address = url;
    });
    session.on("Page.windowOpen", ({ url }) => emit(this.newWindowListeners, url));
    session.on("Runtime.executionContextCreated", ({ context }) => {
      const isOurs = context.name === RELAY_WORLD && context.auxData.frameId === mainFrame;
      if (isOurs) this.relayReady(context.id);
    });
    session.on("Runtime.executionContextDestroyed", ({ executionContextId }) => {
      if (executionContextId === this.relayContext) this.relayContext = undefined;
    });
    session.on("Runtime.bindingCalled", ({ payload, executionContextId }) =>
      this.enqueue(JSON.parse(payload), executionContextId),
    );
    session.on("Runtime.consoleAPICalled", (call) => this.consoleCalled(call));
    session.on("Runtime.exceptionThrown", ({ exceptionDetails: details }) => {
      const text = details.exception?.description ?? details.text;
      emit(this.consoleListeners, {
        level: "error",
        text,
        source: details.url ?? "",
        line: details.lineNumber + 1,
        mainFrame: true,
      });
    });
    session.on("Inspector.targetCrashed", () => {
      this.crashed = true;
      this.relayContext = undefined;
      emit(this.processGoneListeners, "crashed");
    });

    // Scripts get a key that no page can know before it has served its purpose.
    const key = `orvane ${crypto.randomUUID()}`;
    const withKey = (source: string) => source.replaceAll("ORVANE_BRIDGE_KEY", key);
    session.tell("Page.enable");
    session.tell("Runtime.enable");
    session.tell("Runtime.addBinding", { name: "orvaneReport", executionContextName: RELAY_WORLD });
    session.tell("Page.addScriptToEvaluateOnNewDocument", {
      source: withKey(this.scripts.relay),
      worldName: RELAY_WORLD,
    });
    session.tell("Page.addScriptToEvaluateOnNewDocument", {
      source: `if (window === window.top) {${withKey(this.scripts.bridge)}}`,
    });
    session.tell("Runtime.runIfWaitingForDebugger");
  }

  detached(): void {
    if (this.destroyed) return;
    this.destroyed = true;
    this.relayContext = undefined;
    this.stoppedLoading();
    emit(this.destroyedListeners);
  }

  url = () => this.address;
  isDestroyed = () => this.destroyed;
  isCrashed = () => this.crashed;
  isLoadingMain = () => this.loading;
  isFocused = () => this.focused;

  load(url: string): Promise<void> {
    if (this.destroyed) return Promise.resolve();
    this.loading = true;
    const ended = new Promise<void>((resolve) => this.loadEnded.push(resolve));
    if (this.session) this.session.tell("Page.navigate", { url });
    else this.open(url);
    return ended;
  }

  send(channel: string, ...data: unknown[]): void {
    this.deliver({ kind: "event", channel, data }, this.relayContext);
  }

  focus(): void {
    this.session?.tell("Page.bringToFront");
  }

  close(): void {
    this.session?.tell("Page.close");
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
    if (answer?.exceptionDetails) {
      throw new Error(
        answer.exceptionDetails.exception?.description ?? answer.exceptionDetails.text,
      );
    }
    return answer?.result.value;
  }

  onDestroyed = (callback: () => void) => void this.destroyedListeners.push(callback);
  onStartLoading = (callback: () => void) => void this.startLoadingListeners.push(callback);
  onNewDocument = (callback: () => void) => void this.newDocumentListeners.push(callback);
  onProcessGone = (callback: (reason: string) => void) =>
    void this.processGoneListeners.push(callback);
  onNewWindow = (callback: (url: string) => void) => void this.newWindowListeners.push(callback);
  onConsole = (callback: (message: ConsoleMessage) => void) =>
    void this.consoleListeners.push(callback);
  onNavigate = (callback: (event: { readonly url: string; cancel(): void }) => void) =>
    void this.navigateListeners.push(callback);

  holdBack(chord: HeldChord, on: { repeated(): void; keyUp(): void }): void {
    this.heldChord = { chord, ...on };
    if (this.relayContext !== undefined) this.order({ kind: "watchChord", ...chord });
  }

  /** False when somebody refused the navigation. */
  mayNavigate(url: string): boolean {
    let allowed = true;
    emit(this.navigateListeners, {
      url,
      cancel() {
        allowed = false;
      },
    });
    return allowed;
  }

  private startedLoading(): void {
    this.loading = true;
    this.crashed = false;
    emit(this.startLoadingListeners);
  }

  private stoppedLoading(): void {
    this.loading = false;
    const ended = this.loadEnded;
    this.loadEnded = [];
    emit(ended);
  }

  private relayReady(context: number): void {
    this.relayContext = context;
    if (this.heldChord) this.order({ kind: "watchChord", ...this.heldChord.chord });
  }

  private enqueue(report: RelayReport, context: number): void {
    switch (report.kind) {
      case "call":
        if (report.files.length === 0) {
          this.reports = this.reports.then(() => this.call(report.text, [], context));
        } else {
          const files = Promise.all(report.files.map((file) => this.hostFile(file, context)));
          this.reports = this.reports.then(async () =>
            this.call(report.text, await files, context),
          );
        }
        break;
      case "bounds":
        this.hooks.bounds(report.bounds);
        break;
      case "focus":
        this.focused = report.focused;
        this.hooks.focus(report.focused);
        break;
      case "painted":
        this.hooks.painted();
        break;
      case "chordRepeated":
        this.heldChord?.repeated();
        break;
      case "keyUp":
        this.heldChord?.keyUp();
    }
  }

  private call(text: string, files: readonly HostFile[], context: number): void {
    const { id, channel, args } = decodeCall(text, files);
    const frame = context === this.relayContext ? { url: this.address, isMain: true } : null;
    const answer = this.hooks.receive({ page: this, frame }, channel, args);
    if (id === undefined) return;
    (answer ?? Promise.reject(new Error(`No handler for ${channel}`))).then(
      (value) => this.deliver({ kind: "answer", id, value }, context),
      (error: unknown) => {
        const message = error instanceof Error ? error.message : String(error);
        this.deliver({ kind: "refusal", id, message }, context);
      },
    );
  }

  /** The browser tells where a file lies; a page could only claim it. */
  private async hostFile(id: number, context: number): Promise<HostFile> {
    try {
      const file = await this.session?.call("Runtime.evaluate", {
        expression: `orvaneFile(${id})`,
        contextId: context,
      });
      const { objectId } = file.result;
      const info = await this.session?.call("DOM.getFileInfo", { objectId });
      this.session?.tell("Runtime.releaseObject", { objectId });
      return { kind: "file", path: info.path };
    } catch {
      return { kind: "file", path: "" };
    }
  }

  private deliver(delivery: HostDelivery, context: number | undefined): void {
    if (context === undefined || context !== this.relayContext) return;
    this.session?.tell("Runtime.callFunctionOn", {
      functionDeclaration: "(text) => orvaneDeliver(text)",
      executionContextId: context,
      arguments: [{ value: JSON.stringify(delivery) }],
    });
  }

  private order(order: HostOrder): void {
    this.session?.tell("Runtime.callFunctionOn", {
      functionDeclaration: "(order) => orvaneOrder(order)",
      executionContextId: this.relayContext,
      arguments: [{ value: order }],
    });
  }

  private consoleCalled(call: {
    type: string;
    args: { value?: unknown; description?: string }[];
    stackTrace?: { callFrames: { url: string; lineNumber: number }[] };
  }): void {
    const levels = { error: "error", assert: "error", warning: "warn", debug: "debug" } as const;
    const at = call.stackTrace?.callFrames[0];
    emit(this.consoleListeners, {
      level: levels[call.type as keyof typeof levels] ?? "info",
      text: call.args.map(({ value, description }) => String(value ?? description ?? "")).join(" "),
      source: at?.url ?? "",
      line: (at?.lineNumber ?? -1) + 1,
      mainFrame: true,
    });
  }
}
