// The shell's windows: the workbench, a detached window for each conversation
// taken out of it, and the Quick Ask panel.

import type { ShellCommands } from "@orvane/protocol/core-operations";
import type { NavigateToPayload } from "@orvane/protocol/core-protocol";
import { APP_ORIGIN } from "@orvane/protocol/origins";
import type { App, HostWindow, Page, WindowOptions, Windows } from "../../platform/host.ts";
import { CloseRequests } from "./close-requests.ts";
import type { WindowBounds, WindowStateStore } from "./window-state.ts";

type PlaceInWindow = Pick<NavigateToPayload, "convStreamId" | "messageId">;

export interface WindowManagerParts {
  readonly app: Pick<App, "os">;
  readonly windows: Windows;
  readonly stateStore: WindowStateStore;
  readonly bridgeScript: string;
  /** The address of a development page server. */
  readonly pageServer?: string | undefined;
  /** The last window that people work in has closed. A hidden Quick Ask panel is none. */
  readonly onLastWindowClosed: () => void;
}

const BACKGROUND = "#0f1115";
/**
 * The browser keeps one place and size for all windows of one path. Under Wayland it also names
 * windows after it, with "_" for each of these signs: so a desktop takes them for one program's.
 */
const MAIN_PAGE = "**";
const DETACHED_PAGE = "*:";
const QUICK_ASK_PAGE = "::";
const MAIN_SIZE = { width: 1320, height: 840, minWidth: 960, minHeight: 640 };
const DETACHED_SIZE = { width: 920, height: 720, minWidth: 560, minHeight: 480 };
/** Every screen has room for so many lines. */
const SURE_HEIGHT = 600;
const QUICK_ASK_SIZE = { width: 640, height: 420 };

export class WindowManager {
  #mainWindow: HostWindow | null = null;
  #quickAskWindow: HostWindow | null = null;
  /** The panel while it was asked for, and can't take what is typed yet. */
  #awaitedPanel: HostWindow | undefined;
  readonly #detachedWindows = new Map<string, HostWindow>();
  readonly #accountKeys = new WeakMap<HostWindow, string>();
  readonly #closeRequests = new CloseRequests();
  #quitting = false;
  /** People go on to other topics in the window of one: it has to come back to its own. */
  onDetachedAgain = (_page: Page, _place: PlaceInWindow): void => undefined;

  readonly #parts: WindowManagerParts;

  constructor(parts: WindowManagerParts) {
    this.#parts = parts;
  }

  /** Called before the browser starts. */
  foresee(): void {
    const { stateStore, windows } = this.#parts;
    const main = stateStore.getBounds("main", MAIN_SIZE);
    // Nobody knows the screen yet, but where the main window had room, others have it, too.
    const room = main.x === undefined ? SURE_HEIGHT : main.height;
    // A window that is shown before it has its own size grows downwards.
    const foresee = (size: Pick<WindowBounds, "width" | "height">, page: string) => {
      const height = Math.min(size.height, room);
      return { x: 0, y: 0, ...size, height, url: this.#pageAddress(page) };
    };
    windows.foresee([
      foresee(main, MAIN_PAGE),
      foresee(DETACHED_SIZE, DETACHED_PAGE),
      foresee(QUICK_ASK_SIZE, QUICK_ASK_PAGE),
    ]);
  }

  openOrFocusMain(route?: string): HostWindow {
    const open = this.getMainWindow();
    if (open) return bringForward(open);

    const { isMaximized, ...bounds } = this.#parts.stateStore.getBounds("main", MAIN_SIZE);
    const address = this.#pageAddress(MAIN_PAGE, { surface: "main", route });
    const window = this.#openForWork("main", bounds, address);
    if (isMaximized) window.maximize();
    if (this.#parts.app.os === "macos")
      window.onClose((event) => this.#hideInsteadOfClosing(window, event));
    this.#mainWindow = window;
    return window;
  }

  openOrFocusDetached(request: ShellCommands["window.openDetached"]["params"]): HostWindow {
    const { targetKey, accountKey, workspaceId, route, title } = request;
    const known = this.#detachedWindows.get(targetKey);
    // Two accounts may take part in one group.
    if (known && this.#accountKeys.get(known) !== accountKey) known.destroy();
    if (this.focusDetached(targetKey)) return this.#detachedWindows.get(targetKey) as HostWindow;
    const key = `detached:${targetKey}`;
    const { isMaximized: _, ...bounds } = this.#parts.stateStore.getBounds(key, DETACHED_SIZE);
    const parameters = { workspaceId, route, targetKey, account: accountKey, title };
    const address = this.#pageAddress(DETACHED_PAGE, { surface: "detached", ...parameters });
    const window = this.#openForWork(key, bounds, address);
    window.onClosed(() => {
      if (this.#detachedWindows.get(targetKey) === window) this.#detachedWindows.delete(targetKey);
    });
    this.#detachedWindows.set(targetKey, window);
    if (accountKey) this.#accountKeys.set(window, accountKey);
    return window;
  }

  /** Whoever has signed out has no windows any more. */
  closeDetachedExcept(accountKeys: readonly string[]): void {
    const left = [...this.#detachedWindows.values()].filter((window) => {
      const owner = this.#accountKeys.get(window);
      return owner !== undefined && !accountKeys.includes(owner);
    });
    // With the last window, the application would end.
    if (left.length > 0 && !this.getMainWindow()) this.openOrFocusMain();
    for (const window of left) window.destroy();
  }

  /** True when the panel is visible afterwards. */
  toggleQuickAsk(): boolean {
    const panel = this.#quickAsk ?? this.#createQuickAsk();
    const isWanted = !panel.isVisible() && panel !== this.#awaitedPanel;
    this.#awaitedPanel = isWanted ? panel : undefined;
    if (!isWanted) panel.hide();
    else
      panel.onReadyToShow(() => {
        if (panel !== this.#awaitedPanel) return;
        this.#awaitedPanel = undefined;
        showCentered(panel);
      });
    return isWanted;
  }

  /** Whoever summons the panel types on at once: by then it has to be there. */
  prepareQuickAsk(): void {
    if (this.#parts.windows.canStartHidden() && !this.#quickAsk) this.#createQuickAsk();
  }

  get #quickAsk(): HostWindow | null {
    return this.#quickAskWindow?.isDestroyed() ? null : this.#quickAskWindow;
  }

  #createQuickAsk(): HostWindow {
    const window = this.#create({
      startsHidden: this.#parts.windows.canStartHidden(),
      ...QUICK_ASK_SIZE,
      show: false,
      frame: false,
      alwaysOnTop: true,
      skipTaskbar: true,
      resizable: false,
    });
    window.onBlur(() => window.isVisible() && window.hide());
    void window.page.load(this.#pageAddress(QUICK_ASK_PAGE, { surface: "quick-ask" }));
    this.#quickAskWindow = window;
    return window;
  }

  /** There is no gallery window. */
  openDesignGallery(): boolean {
    return false;
  }

  markQuitting(): void {
    this.#quitting = true;
  }

  getMainWindow(): HostWindow | null {
    return this.#mainWindow?.isDestroyed() ? null : this.#mainWindow;
  }

  kernelWindowId(page: Page): string {
    return this.getMainWindow()?.page === page ? "main" : `wc:${page.id}`;
  }

  /** Quick Ask only tells that an answer has come. */
  showsMessages(window: HostWindow): boolean {
    return window !== this.#quickAskWindow;
  }

  focusDetached(
    targetKey: string,
    place: PlaceInWindow = { convStreamId: targetKey },
    accountKey?: string,
  ): boolean {
    const window = this.#detachedWindows.get(targetKey);
    if (!window || window.isDestroyed()) return false;
    // Two accounts may take part in one group.
    if (accountKey !== undefined && this.#accountKeys.get(window) !== accountKey) return false;
    bringForward(window);
    this.onDetachedAgain(window.page, place);
    return true;
  }

  getAllWindows(): HostWindow[] {
    return this.#parts.windows.all();
  }

  requestClose(window: HostWindow, fromAccelerator = false): void {
    if (window.isDestroyed()) return;
    if (window === this.#quickAskWindow) window.hide();
    else this.#closeRequests.request(window, fromAccelerator);
  }

  completeCloseRequest(page: Page, handled: boolean): void {
    const window = this.#parts.windows.fromPage(page);
    if (window) this.#closeRequests.complete(window, handled);
  }

  #openForWork(key: string, bounds: WindowBounds, address: string): HostWindow {
    const window = this.#create({ ...bounds, show: false, background: BACKGROUND });
    this.#parts.stateStore.track(key, window);
    this.#closeRequests.watch(window, this.#parts.app.os);
    window.onReadyToShow(() => window.show());
    void window.page.load(address);
    return window;
  }

  #create(options: Omit<WindowOptions, "page">): HostWindow {
    const page = { bridgeScript: this.#parts.bridgeScript };
    const window = this.#parts.windows.create({ ...options, page });
    window.onClosed(() => {
      const others = this.getAllWindows().filter((other) => other !== this.#quickAskWindow);
      if (others.length === 0) this.#parts.onLastWindowClosed();
    });
    return window;
  }

  #hideInsteadOfClosing(window: HostWindow, event: { cancel(): void }): void {
    if (this.#quitting) return;
    event.cancel();
    if (!window.isFullScreen()) {
      window.hide();
      return;
    }
    const off = window.onLeaveFullScreen(() => {
      off();
      window.hide();
    });
    window.setFullScreen(false);
  }

  #pageAddress(
    page: string,
    parameters: Readonly<Record<string, string | undefined>> = {},
  ): string {
    const address = new URL(page, this.#parts.pageServer ?? APP_ORIGIN);
    for (const [name, value] of Object.entries(parameters))
      if (value) address.searchParams.set(name, value);
    // Orca reads out each page that has just loaded, and takes letters for commands meanwhile. It
    // leaves alone the ones whose address leads to a place in them.
    if (address.search) address.hash = "here";
    return address.href;
  }
}

function bringForward(window: HostWindow): HostWindow {
  if (window.isMinimized()) window.restore();
  window.show();
  window.focus();
  return window;
}

function showCentered(window: HostWindow): void {
  window.center();
  window.show();
  window.focus();
}
