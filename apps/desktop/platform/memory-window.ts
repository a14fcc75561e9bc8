// A window and its page in memory. Tests act as the person in front of it, and as the
// page that calls the shell.

import { mayHappen, Signal } from "@orvane/protocol/signal";
import type { KeyChord } from "./accelerators.ts";
import type { EditAction, HostWindow, Page, PageCall, Rect, WindowOptions } from "./host.ts";

/**
 * The call, with its page and frame, comes first, then the page's arguments spread out.
 */
export type Handler = (call: PageCall, ...args: unknown[]) => unknown;

export class MemoryPage implements Page {
  readonly sent: { readonly channel: string; readonly data: readonly unknown[] }[] = [];
  readonly edits: EditAction[] = [];
  readonly evaluated: string[] = [];
  readonly offered: { readonly name: string; readonly path: string }[] = [];
  readonly destroyed = new Signal();
  readonly startLoading = new Signal();
  readonly newDocument = new Signal();
  readonly processGone = new Signal<[reason: string]>();
  readonly newWindow = new Signal<[url: string]>();
  readonly cardLink = new Signal<[url: string]>();
  readonly console = new Signal<Parameters<Parameters<Page["onConsole"]>[0]>>();
  readonly contextMenu = new Signal<Parameters<Parameters<Page["onContextMenu"]>[0]>>();
  /**
   * Holds the latest request alone; a test plays the keys by calling `repeated` and `keyUp` on it.
   */
  heldChord: { chord: KeyChord; repeated(): void; keyUp(): void } | undefined;
  loading = false;
  focused = false;
  #address = "";
  #gone = false;
  #crashed = false;
  readonly #navigation = new Signal<[{ url: string; cancel(): void }]>();

  readonly id: number;
  /**
   * Read-only here, but the host goes on filling it.
   */
  readonly #handlers: ReadonlyMap<string, Handler>;

  constructor(id: number, handlers: ReadonlyMap<string, Handler>) {
    this.id = id;
    this.#handlers = handlers;
  }

  /** A request or message as a frame of this page sends it, by default the main frame. */
  async call(
    channel: string,
    args: readonly unknown[] = [],
    frame: PageCall["frame"] = { url: this.#address, isMain: true },
  ): Promise<unknown> {
    // Looked up at each call, so the page may exist before its handlers do. A missing handler, or
    // one that throws, becomes a rejected promise because the method is async.
    const handler = this.#handlers.get(channel);
    if (!handler) throw new Error(`No handler for ${channel}`);
    return handler({ page: this, frame }, ...args);
  }

  /** The page follows a link. False when the shell refuses. */
  navigate(url: string): boolean {
    const allowed = mayHappen((cancel) => this.#navigation.fire({ url, cancel }));
    // `load` has no await inside, so the address has changed and its signals have fired by the
    // time `navigate` returns. Calling `load` directly skips the question to `onNavigate`.
    if (allowed) void this.load(url);
    return allowed;
  }

  crash(reason = "crashed"): void {
    // Set before the signal, so listeners see `isCrashed()` true. The page isn't destroyed by it,
    // and the next `load` clears the flag.
    this.#crashed = true;
    this.processGone.fire(reason);
  }

  url = () => this.#address;
  isDestroyed = () => this.#gone;
  isCrashed = () => this.#crashed;
  isLoadingMain = () => this.loading;
  isFocused = () => this.focused;

  async load(url: string): Promise<void> {
    // Address and crash flag change first, so listeners of both signals read the new state.
    // `loading` is left alone: a test sets it.
    this.#address = url;
    this.#crashed = false;
    this.startLoading.fire();
    this.newDocument.fire();
  }
  send(channel: string, ...data: unknown[]): void {
    // What is sent after the page has closed is dropped without an error.
    if (!this.#gone) this.sent.push({ channel, data });
  }
  focus(): void {
    // Just the flag: the focus signal comes from `MemoryWindow.focus`, which calls this first.
    this.focused = true;
  }
  close(): void {
    // Closing again does nothing, so `destroyed` fires once at most. The flag is set before
    // firing, and listeners find the page destroyed.
    if (this.#gone) return;
    this.#gone = true;
    this.destroyed.fire();
  }
  async evaluate(script: string): Promise<unknown> {
    // The script is noted and not run, so the answer is undefined whatever it says.
    this.evaluated.push(script);
    return undefined;
  }
  edit(action: EditAction): void {
    this.edits.push(action);
  }
  replaceWord(): void {}
  copyImage(): void {}
  async offerFile(name: string, path: string): Promise<void> {
    this.offered.push({ name, path });
  }
  holdBack(chord: KeyChord, on: { repeated(): void; keyUp(): void }): void {
    this.heldChord = { chord, ...on };
  }

  onDestroyed = this.destroyed.on;
  onStartLoading = this.startLoading.on;
  onNewDocument = this.newDocument.on;
  onProcessGone = this.processGone.on;
  onNavigate = this.#navigation.on;
  onNewWindow = this.newWindow.on;
  onCardLink = this.cardLink.on;
  onConsole = this.console.on;
  onContextMenu = this.contextMenu.on;
}

/**
 * Whether the window is destroyed is known by its page alone, so closing the page closes the
 * window with it. `onClosed` is passed on from the page's signal.
 */
export class MemoryWindow implements HostWindow {
  readonly readyToShow = new Signal();
  readonly closed = new Signal();
  readonly focusGained = new Signal();
  readonly focusLost = new Signal();
  readonly moved = new Signal();
  readonly resized = new Signal();
  readonly fullScreenLeft = new Signal();
  state: "normal" | "minimized" | "maximized" | "fullscreen" = "normal";
  #visible: boolean;
  #place: Rect;
  #normal: Rect;
  readonly #closing = new Signal<[{ cancel(): void }]>();

  readonly page: MemoryPage;
  readonly options: WindowOptions;

  constructor(page: MemoryPage, options: WindowOptions) {
    this.page = page;
    this.options = options;
    const { x = 0, y = 0, width, height, show } = options;
    this.#place = { x, y, width, height };
    // Both start as the same rectangle and part once the window is moved while it isn't in its
    // normal state.
    this.#normal = this.#place;
    this.#visible = show;
    page.onDestroyed(() => this.closed.fire());
  }

  /** A person moves or resizes the window. */
  moveTo(bounds: Rect): void {
    this.#place = bounds;
    // The normal bounds stay behind while the state is another. A window of 800 by 600 that is
    // maximized and then moved to 1920 by 1080 has 1920 by 1080 as `bounds()` and still 800 by 600
    // as `normalBounds()`. The state has to change first, since `maximize` itself touches no
    // bounds.
    if (this.state === "normal") this.#normal = bounds;
    this.moved.fire();
    this.resized.fire();
  }

  show(): void {
    this.#visible = true;
  }
  hide(): void {
    this.#visible = false;
  }
  focus(): void {
    // The page's flag changes before the signal, so a listener that asks the host for the focused
    // window can find this one. Other windows keep their flags until they are blurred.
    this.page.focus();
    this.focusGained.fire();
  }
  blur(): void {
    this.page.focused = false;
    this.focusLost.fire();
  }
  center(): void {}
  minimize(): void {
    this.state = "minimized";
  }
  restore(): void {
    this.state = "normal";
  }
  maximize(): void {
    this.state = "maximized";
  }
  close(): void {
    // Listeners of `onClose` may cancel this; `destroy` doesn't ask them.
    if (mayHappen((cancel) => this.#closing.fire({ cancel }))) this.destroy();
  }
  destroy(): void {
    this.page.close();
  }
  setFullScreen(on: boolean): void {
    // Turning full screen off in a maximized window ends here and leaves it maximized. Leaving
    // real full screen leads to "normal", whatever the state was before.
    if (on === this.isFullScreen()) return;
    this.state = on ? "fullscreen" : "normal";
    if (!on) this.fullScreenLeft.fire();
  }

  isDestroyed = () => this.page.isDestroyed();
  /**
   * A minimized window still counts as visible; a destroyed one doesn't, even if it was never
   * hidden.
   */
  isVisible = () => this.#visible && !this.isDestroyed();
  isMinimized = () => this.state === "minimized";
  isMaximized = () => this.state === "maximized";
  isFullScreen = () => this.state === "fullscreen";
  bounds = () => this.#place;
  normalBounds = () => this.#normal;

  onReadyToShow = this.readyToShow.on;
  onClose = this.#closing.on;
  onClosed = this.closed.on;
  onFocus = this.focusGained.on;
  onBlur = this.focusLost.on;
  onMove = this.moved.on;
  onResize = this.resized.on;
  onLeaveFullScreen = this.fullScreenLeft.on;
}
