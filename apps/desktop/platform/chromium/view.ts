// A view as a frame in its owner's page, on a site of its own: it has its own
// process, scrolls and zooms with the page, and lies below the page's menus.

import { mayGuest } from "@orvane/protocol/guest-rights";
import { Signal } from "@orvane/protocol/signal";
import type { ZoomStep } from "@orvane/protocol/zoom-keys";
import type { HostResponse, Rect, View, ViewOptions } from "../host.ts";
import { PRESSED_BY_HOST, type PressedKey, type RelayReport } from "../page/relay-messages.ts";
import { cancel } from "./body-server.ts";
import type { DevToolsSession } from "./devtools.ts";
import type { Guest, GuestWatch } from "./guests.ts";
import type { PausedRequest, Verdict } from "./interception.ts";
import type { ChromiumPage } from "./page.ts";
import { nextFactor } from "./zoom.ts";

const emptyPage: HostResponse = {
  status: 200,
  headers: [
    ["Content-Type", "text/html"],
    ["Content-Security-Policy", "default-src 'none'"],
  ],
  body: new Uint8Array(),
};

export class ChromiumView implements View, Guest {
  #session: DevToolsSession | undefined;
  /** The frame that keys are for. */
  #reader: { readonly session: DevToolsSession; readonly frame: string } | undefined;
  /** All its frames that have a process of their own, the view's main frame first. */
  readonly frames = new Set<string>();
  /** Nothing of a stranger's is in it yet: only its process waits. */
  isEmpty = false;
  /** It has a document, which stays when a link of it leads nowhere. */
  #isShown = false;
  #closed = false;
  /** How often its scripts have asked something in a dialog of the browser. */
  #questions = 0;
  #focused = false;
  #top: number | undefined;
  #zoomFactor = 1;
  #bounds: Rect | null = null;
  #name: string | undefined;
  /** Every site that it asked for anything, and that may have stored something. */
  readonly #reached = new Set<string>();
  #loaded: (() => void) | undefined;
  #loading: Promise<void> = Promise.resolve();
  readonly #gone = new Signal<[reason: string]>();
  readonly #input = new Signal<["mouseDown" | "keyDown"]>();
  readonly #escape = new Signal();
  readonly #scroll = new Signal<[top: number]>();
  readonly #link = new Signal<[url: string]>();
  readonly #download = new Signal<[{ url: string; suggestedName: string }]>();

  readonly #page: ChromiumPage;
  readonly #options: ViewOptions;
  readonly #watch: GuestWatch;

  constructor(page: ChromiumPage, options: ViewOptions, watch: GuestWatch) {
    this.#page = page;
    this.#options = options;
    this.#watch = watch;
  }

  get content(): ViewOptions["content"] {
    return this.#options.content;
  }

  get host(): string {
    return this.#options.host;
  }

  /** Which keys its frames leave to others. */
  get keys() {
    const { escape: use, content } = this.#options;
    return { use, isSearched: content === "pdf" || use === "shared" };
  }

  prepare(): Promise<void> {
    this.isEmpty = true;
    return this.#load("/", "transparent");
  }

  load(path: string, background = this.#options.background): Promise<void> {
    this.isEmpty = false;
    this.#loading = this.#load(path, background);
    return this.#loading;
  }

  async #load(path: string, background: string): Promise<void> {
    await Promise.all([this.#page.viewStorage.empty(), this.#page.searchBar.closed]);
    if (this.#closed) return;
    const { host, slot, content } = this.#options;
    const url = `https://${host}${path}`;
    await new Promise<void>((resolve) => {
      this.#loaded = resolve;
      const { isSearched } = this.keys;
      const order = { view: host, slot, url, background, content, isSearched };
      if (!this.#page.relays.order({ kind: "openView", ...order })) resolve();
      this.place(this.#bounds, this.#name);
    });
  }

  get isPlaced(): boolean {
    return this.#bounds !== null;
  }

  place(bounds: Rect | null, name?: string): void {
    if (!bounds) this.#leaveSearch();
    this.#bounds = bounds;
    this.#name = name;
    this.#page.relays.order({ kind: "placeView", view: this.host, bounds, name });
  }

  #leaveSearch(): void {
    if (!this.#bounds || !this.keys.isSearched) return;
    const others = [...this.#page.views].filter((view) => view !== this);
    this.#page.searchBar.close(Promise.allSettled(others.map((view) => view.#loading)));
  }

  async decide(request: PausedRequest): Promise<Verdict> {
    const { url, frameId, isDocument } = request;
    if (this.#closed || !/^https:/i.test(url)) return { kind: "refuse" };
    if (this.isEmpty) return { kind: "answer", response: emptyPage };
    const { origin, hostname } = new URL(url);
    this.#reached.add(origin);
    const leadsAway = hostname !== this.host;
    if (isDocument && leadsAway && frameId !== undefined && frameId === this.#mainFrame) {
      this.#link.fire(url);
      return { kind: "stay" };
    }
    if (leadsAway && !mayGuest(this.#options.content, "requests")) return { kind: "refuse" };
    const response = await this.#answer(request);
    if (!isDocument || response.status < 400 || frameId !== this.#mainFrame)
      return { kind: "answer", response };
    await cancel(response);
    if (!this.#isShown) this.lost("broken");
    return { kind: "stay" };
  }

  async #answer(request: PausedRequest): Promise<HostResponse> {
    const response = await this.#options.answer(request);
    // Names are looked up by whoever answers, never ahead of a request.
    return { ...response, headers: [...response.headers, ["X-DNS-Prefetch-Control", "off"]] };
  }

  get #mainFrame(): string | undefined {
    return this.frames.values().next().value;
  }

  /** The first document's request names the frame that the page has made for us. */
  adopt(frame: string): void {
    if (this.frames.size === 0) this.frames.add(frame);
  }

  owns(frame: string): boolean {
    return this.frames.has(frame);
  }

  attach(session: DevToolsSession, frame: string): void {
    this.frames.add(frame);
    this.#watch.forget();
    session.on("Inspector.targetCrashed", () =>
      this.lost(this.#questions > 1 ? "interrupts" : "crashed"),
    );
    // The browser shows a PDF in frames of its own, and reads keys in the innermost.
    if (frame === this.#mainFrame || this.#options.content === "pdf")
      this.#reader = { session, frame };
    if (frame !== this.#mainFrame) return;
    this.#session = session;
    session.on("Page.frameNavigated", ({ frame: { id, url } }) => {
      if (id !== frame) return;
      this.#isShown = !this.isEmpty;
      // The browser's own sign tells nobody what to do.
      if (new URL(url).hostname === this.host) void this.#page.viewStorage.learn(session, frame);
      else this.lost("broken");
    });
    session.on("Page.domContentEventFired", () => {
      if (!this.isEmpty && this.#options.content !== "pdf") this.#hearsKeys();
    });
    session.on("Page.frameStoppedLoading", ({ frameId }) => {
      if (frameId === frame) this.#loadEnded();
    });
  }

  received(report: RelayReport): void {
    if (report.kind === "pressed")
      this.#input.fire(report.by === "mouse" ? "mouseDown" : "keyDown");
    if (report.kind === "focus") this.#focused = report.focused;
    if (report.kind === "escape") this.#escape.fire();
    if (report.kind === "zoom") this.#zoom(report.step);
    if (report.kind === "scrolled") this.#scroll.fire(report.top);
    if (report.kind === "link") this.#link.fire(report.url);
    if (report.kind === "pdfRead") this.#hearsKeys();
  }

  #hearsKeys(): void {
    this.#page.relays.order({ kind: "viewReady", view: this.host });
  }

  #zoom(step: ZoomStep): void {
    const { relays } = this.#page;
    if (this.#options.content === "pdf") {
      relays.orderView(this, { kind: "zoomPdf", step });
      return;
    }
    this.#zoomFactor = nextFactor(this.#zoomFactor, step);
    relays.order({ kind: "zoomView", view: this.host, factor: this.#zoomFactor });
  }

  downloads(url: string, suggestedName: string): void {
    this.#download.fire({ url, suggestedName });
  }

  /** Brings the focus here, and then what was pressed before it came, in that order. */
  async enter(): Promise<void> {
    const { relays } = this.#page;
    const reader = relays.of(this.#reader?.frame);
    const view = JSON.stringify(this.host);
    // A page that is busy would take the focus later, from whatever the person does by then.
    await this.ping();
    if (!reader || !(await relays.evaluate(`orvaneIsCalled(${view})`))) return;
    await relays.evaluate("orvaneEnter()", reader);
    let keys = (await relays.evaluate(`orvaneTakeKeys(${view})`)) as readonly PressedKey[];
    do {
      for (const key of keys) await press(key, reader.session);
      keys = (await relays.evaluate("orvaneTakeKeys()", reader)) as readonly PressedKey[];
    } while (keys.length > 0);
  }

  /** Where the document of a PDF begins, which comes late. */
  get top(): number | undefined {
    return this.#top;
  }

  scrollTo(top: number): void {
    // Other pages may load themselves anew, and their readers are elsewhere by then.
    if (this.#options.content === "pdf") this.#top = top;
    this.#page.relays.orderView(this, { kind: "scrollTo", top });
  }

  hasFocus = () => this.#focused && !this.#closed;
  isClosed = () => this.#closed;

  /** Only tests use this. */
  protocol(method: string, params?: Readonly<Record<string, unknown>>): Promise<unknown> {
    return (
      this.#session?.callByName(method, params) ??
      Promise.reject(new Error("The view is not open yet"))
    );
  }

  async evaluate(script: string): Promise<unknown> {
    const answer = await this.#session?.call("Runtime.evaluate", {
      expression: script,
      returnByValue: true,
    });
    return answer?.result.value;
  }

  async capture(format: "png" | "jpeg"): Promise<string | null> {
    if (this.#closed || !this.#bounds) return null;
    const data = await this.#page.capture(this.#bounds, format);
    return data ? `data:image/${format};base64,${data}` : null;
  }

  async ping(): Promise<void> {
    await this.evaluate("0");
  }

  /**
   * Nobody saw the question. Whoever asks again may never stop. The frame stays until its script
   * is gone: the browser ends when a frame does that still asks.
   */
  asked(): void {
    this.#questions += 1;
    if (this.#questions === 2) this.#reader?.session.tell("Page.crash");
  }

  end(reason: string): void {
    this.#session?.tell("Page.crash");
    this.lost(reason);
  }

  close(): void {
    if (this.#closed) return;
    this.#closed = true;
    this.#loadEnded();
    this.#leaveSearch();
    const session = this.#session;
    const mainFrame = this.#mainFrame;
    if (session && mainFrame) this.#page.viewStorage.leave(session, mainFrame, this.#reached);
    this.#page.relays.order({ kind: "closeView", view: this.host });
    this.#page.views.delete(this);
  }

  /** The owner's document is gone, and this frame with it. */
  lost(reason: string): void {
    if (this.#closed) return;
    this.close();
    this.#gone.fire(reason);
  }

  onGone = this.#gone.on;
  onInput = this.#input.on;
  onEscape = this.#escape.on;
  onScroll = this.#scroll.on;
  onLink = this.#link.on;
  onDownload = this.#download.on;

  #loadEnded(): void {
    this.#loaded?.();
    this.#loaded = undefined;
  }
}

/** Alt, Ctrl and Meta, as the protocol counts them. With these, a key types nothing. */
const CHORDS = 1 | 2 | 4;

async function press(key: PressedKey, session: DevToolsSession): Promise<void> {
  // A space only scrolls if it types its letter, too.
  const isLetter = [...key.key].length === 1 && (key.modifiers & CHORDS) === 0;
  const text = key.key === "Enter" ? "\r" : isLetter ? key.key : "";
  const typed = text ? { type: "keyDown" as const, text } : { type: "rawKeyDown" as const };
  // The browser has uses of its own only for keys that have a native number, too.
  const nativeVirtualKeyCode = key.windowsVirtualKeyCode;
  const event = { ...typed, ...key, nativeVirtualKeyCode, location: PRESSED_BY_HOST };
  await session.call("Input.dispatchKeyEvent", event);
}
