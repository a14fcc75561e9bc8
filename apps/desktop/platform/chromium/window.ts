// A window of Chromium as the shell knows it. The browser tells where a window is
// only when asked, so the page's relay reports moves and the state is kept here.

import { mayHappen, Signal } from "@orvane/protocol/signal";
import { X11Window } from "../desktop/x11-windows.ts";
import type { HostWindow, Rect, WindowOptions } from "../host.ts";
import type { DevToolsSession } from "./devtools.ts";
import type { OpenWindows } from "./open-windows.ts";
import type { ChromiumPage } from "./page.ts";
import type { Size } from "./screens.ts";

/** While somebody drags an edge, the window changes more often than this. */
const RESIZE_MS = 300;

/** A calm desktop needs no longer to bring up a minimized window. */
const COMES_UP_MS = 10;

/** After so many looks the desktop has left it minimized, or brings it up where it last stood. */
const COMES_UP_TRIES = 1000;

/**
 * A window that the desktop lets come forward has the focus by then; no desktop tells of one that
 * stays behind. After a wrong guess it opens anew, which closes a file beside the conversation.
 */
const COMES_FORWARD_MS = 500;

/** The second press opens nothing else, and means no other place. */
const DOUBLE_CLICK_MS = 500;

type Surroundings = Pick<OpenWindows, "all" | "focused" | "screens" | "hiding" | "takeLeave">;
type WindowState = "normal" | "minimized" | "maximized" | "fullscreen";

export class ChromiumWindow implements HostWindow {
  #session: DevToolsSession | undefined;
  #windowId: number | undefined;
  #current: Rect;
  #normal: Rect;
  #state: WindowState = "normal";
  #visible: boolean;
  #painted = false;
  /** When somebody last clicked in it. */
  #pressedAt = 0;
  readonly #openedAt = performance.now();
  #held: X11Window | undefined;
  #resizing: NodeJS.Timeout | undefined;
  /** Somebody has chosen a place for the window. */
  #isPlaced: boolean;
  /** It has had the focus since it opened, and lost it. */
  #isLeft = false;
  /** How often it has got the focus. */
  #visits = 0;
  readonly #waitForPicture: (() => void)[] = [];
  readonly #closing = new Signal<[event: { cancel(): void }]>();
  readonly #closed = new Signal();
  readonly #focused = new Signal();
  readonly #blurred = new Signal();
  readonly #moved = new Signal();
  readonly #resized = new Signal();
  readonly #fullScreenLeft = new Signal();

  readonly page: ChromiumPage;
  readonly #options: WindowOptions;
  readonly #windows: Surroundings;

  constructor(page: ChromiumPage, options: WindowOptions, windows: Surroundings) {
    this.page = page;
    this.#options = options;
    this.#windows = windows;
    const { width, height, x = 0, y = 0 } = options;
    this.#normal = { x, y, width, height };
    this.#current = this.#normal;
    this.#isPlaced = options.x !== undefined && options.y !== undefined;
    this.#visible = options.show;
    if (options.startsHidden) this.#state = "minimized";
    page.onDestroyed(() => this.#closed.fire());
    // The window stands where it belongs by then. One with a background waits until its page has
    // painted it: the browser's own is white.
    page.onNewDocument(() => {
      if (this.#visible && !options.background) void this.#held?.reveal();
    });
  }

  /** The browser is about to make the window. */
  async awaitBirth(processId: number): Promise<void> {
    // The browser has no X11 window under Wayland that could be found.
    if (!this.#windows.hiding.isX11) return;
    void this.#held?.reveal();
    try {
      await this.#windows.hiding.ask();
      const isHelper = !this.#windows.hiding.byMinimizing && this.#options.skipTaskbar === true;
      const startsHidden = this.#options.startsHidden === true && !this.#visible;
      const before = startsHidden ? undefined : this.#windows.focused;
      const isLeft = () => {
        // A window that has closed or hidden itself leaves its keys to this one.
        if (!before?.isVisible()) return false;
        // Whoever clicks in it once more goes on there.
        return (
          this.#windows.focused === undefined ||
          before.#pressedAt - this.#openedAt > DOUBLE_CLICK_MS
        );
      };
      const waitsForKeys = before !== undefined;
      const look = { ...this.#options, startsHidden, isHelper, waitsForKeys, isLeft };
      this.#held = await X11Window.awaitNext(processId, look);
    } catch (error) {
      console.warn("[Windows] a plain window:", error);
    }
  }

  /** The browser has made the window; it takes its place before its page loads. */
  async attach(session: DevToolsSession): Promise<void> {
    if (!this.page.isOpen) return;
    this.#session = session;
    this.#isLeft = false;
    const color = this.#options.background && readColor(this.#options.background);
    if (color) session.tell("Emulation.setDefaultBackgroundColorOverride", { color });
    const wanted = this.#normal;
    // Some desktops choose its place by the size that it has when they see it first.
    const [{ windowId, bounds }] = await Promise.all([
      session.call("Browser.getWindowForTarget"),
      this.#windows.screens.ask(session),
    ]);
    this.#windowId = windowId;
    const place = this.#isPlaced
      ? this.#windows.screens.fitted(wanted)
      : this.#windows.screens.grown(this.#windows.screens.centered(wanted), bounds.height);
    const others = this.#windows.all.filter((other) => other !== this);
    this.#normal = this.#windows.screens.beside(
      place,
      others.map((other) => other.normalBounds()),
    );
    this.#isPlaced = true;
    this.#painted = false;
    this.#placeNormal();
    if (this.#state !== "normal") this.#applyState(this.#state);
  }

  show(): void {
    this.#visible = true;
    void this.#held?.settle();
    this.page.comeBack();
    if (this.#state === "minimized") this.#applyState("normal");
  }

  hide(): void {
    this.#visible = false;
    if (this.#windows.hiding.byMinimizing) {
      // A page that nobody sees any more may never tell of its first picture.
      this.onReadyToShow(() => {
        if (!this.#visible) this.#applyState("minimized");
      });
      return;
    }
    this.#session = undefined;
    this.#windowId = undefined;
    this.page.putAway();
  }

  focus(): void {
    if (!process.env.WAYLAND_DISPLAY) {
      this.page.focus();
      void this.#held?.comeHere().catch(() => undefined);
      void this.#comeWithinReach();
    } else if (!this.#isLeft || this.#windows.focused) this.page.focus();
    else void this.#comeForward();
  }

  async #comeForward(): Promise<void> {
    if (await this.#windows.takeLeave().catch(() => false)) {
      const before = this.#visits;
      this.page.focus();
      await new Promise((resolve) => setTimeout(resolve, COMES_FORWARD_MS).unref());
      // Whoever has seen it, and went elsewhere since, isn't followed.
      if (this.#visits > before || !this.#isLeft || this.#windows.focused) return;
    }
    // The desktop would leave the window behind the others, but never hides a new one.
    this.page.putAway();
    this.page.comeBack();
  }

  /** The screen that it stood on may be gone, and nobody could get hold of it there. */
  async #comeWithinReach(): Promise<void> {
    if (!this.#session) return;
    await this.#windows.screens.ask(this.#session);
    if (!this.#windows.screens.holds(this.#normal)) this.center();
  }

  center(): void {
    void this.#standInTheMiddle();
  }

  async #standInTheMiddle(): Promise<void> {
    if (!this.#session) {
      // The browser is still to make it, and puts it there.
      this.#isPlaced = false;
      return;
    }
    // Since the last window was made, a screen may have come or gone.
    await this.#windows.screens.ask(this.#session);
    // One that was made unseen may not have had its size yet.
    this.#normal = this.#windows.screens.centered({
      ...this.#normal,
      ...this.#allowed(this.#normal),
    });
    // The browser leaves minimized windows where they are, and has to be asked whether one is up:
    // its page counts as visible as soon as that was ordered, however busy the desktop is.
    for (let tries = 1; this.#visible && tries <= COMES_UP_TRIES; tries += 1) {
      if ((await this.#askBounds())?.windowState !== "minimized") break;
      await new Promise((resolve) => setTimeout(resolve, COMES_UP_MS));
    }
    this.#placeNormal();
  }

  minimize(): void {
    this.#applyState("minimized");
  }

  restore(): void {
    if (this.#state === "minimized") this.#applyState("normal");
  }

  maximize(): void {
    this.#applyState("maximized");
  }

  /** A window that comes back from the taskbar may be as large as before, which only the browser knows. */
  async zoom(): Promise<void> {
    const now = await this.#askBounds();
    this.#applyState(now?.windowState === "maximized" ? "normal" : "maximized");
  }

  close(): void {
    if (mayHappen((cancel) => this.#closing.fire({ cancel }))) this.destroy();
  }

  destroy(): void {
    this.page.close();
  }

  /** Windows without a frame have no menu bar either. */
  get hasFrame(): boolean {
    return this.#options.frame !== false;
  }

  isDestroyed = () => this.page.isDestroyed();
  isVisible = () => this.#visible && !this.isDestroyed();
  isMinimized = () => this.#state === "minimized";
  isMaximized = () => this.#state === "maximized";
  isFullScreen = () => this.#state === "fullscreen";

  setFullScreen(on: boolean): void {
    if (on === this.isFullScreen()) return;
    this.#applyState(on ? "fullscreen" : "normal");
    if (!on) this.#fullScreenLeft.fire();
  }

  bounds = () => this.#current;
  normalBounds = () => this.#normal;

  /** They go with their page, and one that only says something stays for moments. */
  get canRaiseNotices(): boolean {
    return this.#painted && this.#options.page.bridgeScript !== null;
  }

  /** A page that was put away comes only once its window is shown. */
  onReadyToShow(callback: () => void): void {
    if (this.#painted || !this.page.isOpen) callback();
    else this.#waitForPicture.push(callback);
  }

  onClose = this.#closing.on;
  onClosed = this.#closed.on;
  onFocus = this.#focused.on;
  onBlur = this.#blurred.on;
  onMove = this.#moved.on;
  onResize = this.#resized.on;
  onLeaveFullScreen = this.#fullScreenLeft.on;

  async pagePainted(): Promise<void> {
    if (this.#painted) return;
    this.#painted = true;
    // The browser may have put its first window back to where it was left, perhaps on a larger screen.
    if (this.#state === "normal") this.#placeNormal();
    await this.#held?.reveal();
    for (const callback of this.#waitForPicture.splice(0)) callback();
  }

  pagePressed(): void {
    this.#pressedAt = performance.now();
  }

  pageFocused(focused: boolean): void {
    if (focused) this.#windows.screens.lastInUse = () => this.#current;
    this.#isLeft = !focused;
    if (focused) this.#visits += 1;
    (focused ? this.#focused : this.#blurred).fire();
  }

  async pageMoved(bounds: Rect): Promise<void> {
    const current = this.#current;
    this.#current = bounds;
    clearTimeout(this.#resizing);
    // Maximizing by the title bar looks like any other resize from inside.
    if (this.#windowId !== undefined) {
      const now = await this.#askBounds();
      // A slow answer must not bring back a size that the window had before.
      if (this.#current !== bounds) return;
      this.#state = now?.windowState ?? this.#state;
      // A page that is moved and resized at once tells its new place with its former size.
      const { left = bounds.x, top = bounds.y } = { ...now };
      const { width = bounds.width, height = bounds.height } = { ...now };
      this.#current = { x: left, y: top, width, height };
    }
    const { x, y, width, height } = this.#current;
    // On its way to its place a new window tells of others, which nobody has chosen.
    if (this.#state === "normal" && this.#painted) {
      this.#normal = this.#current;
      this.#keepSize();
    }
    if (current.x !== x || current.y !== y) this.#moved.fire();
    if (current.width !== width || current.height !== height) this.#resized.fire();
  }

  /**
   * The browser lets people make its windows of any size; ours go back once they let go.
   * What a page told may be from before the window was placed, so the browser is asked.
   */
  #keepSize(): void {
    // Under Wayland the desktop has the last word, and would cut off what has no room.
    if (process.env.WAYLAND_DISPLAY || this.#isAllowed(this.#normal)) return;
    this.#resizing = setTimeout(async () => {
      const now = await this.#askBounds();
      if (now?.windowState !== "normal") return;
      const size = { width: now.width ?? 0, height: now.height ?? 0 };
      if (!this.#isAllowed(size)) this.#place(this.#allowed(size));
    }, RESIZE_MS).unref();
  }

  async #askBounds() {
    if (this.#windowId === undefined) return undefined;
    const answer = await this.#session
      ?.call("Browser.getWindowBounds", { windowId: this.#windowId })
      .catch(() => undefined);
    return answer?.bounds;
  }

  #isAllowed(size: Size): boolean {
    const { width, height } = this.#allowed(size);
    return width === size.width && height === size.height;
  }

  #allowed({ width, height }: Size): Size {
    const { resizable, minWidth = 0, minHeight = 0, ...fixed } = this.#options;
    if (resizable === false) return fixed;
    const least = this.#windows.screens.least({ width: minWidth, height: minHeight }, this.#normal);
    return { width: Math.max(width, least.width), height: Math.max(height, least.height) };
  }

  #applyState(state: WindowState): void {
    this.#state = state;
    this.#place({ windowState: state });
  }

  #placeNormal(): void {
    const { x: left, y: top, width, height } = this.#normal;
    this.#place({ left, top, width, height });
  }

  #place(bounds: Readonly<Record<string, unknown>>): void {
    if (this.#windowId === undefined) return;
    this.#session?.tell("Browser.setWindowBounds", { windowId: this.#windowId, bounds });
  }
}

/** "#rrggbb", as shown until the page has painted its own. */
function readColor(text: string): { r: number; g: number; b: number } | undefined {
  const digits = /^#([\da-f]{2})([\da-f]{2})([\da-f]{2})$/i.exec(text)?.slice(1);
  const [r, g, b] = (digits ?? []).map((pair) => Number.parseInt(pair, 16));
  return r === undefined || g === undefined || b === undefined ? undefined : { r, g, b };
}
