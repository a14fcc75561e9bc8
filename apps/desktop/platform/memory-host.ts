// The whole window host in memory, for tests of the shell. Tests act as the people,
// pages and systems around it: they send a page's calls with the frame of their
// choice, fire events, and read what the shell has sent, shown and asked for.

import type {
  App,
  Dialogs,
  EditAction,
  GlobalKeys,
  HeldChord,
  HostRequest,
  HostResponse,
  HostWindow,
  MenuItem,
  Menus,
  MessageOptions,
  Notice,
  Notices,
  Page,
  PageCall,
  PageMessages,
  PagePermission,
  Profile,
  Rect,
  SaveOptions,
  System,
  Tray,
  View,
  ViewOptions,
  Views,
  WindowHost,
  WindowOptions,
  Windows,
} from "./host.ts";
import { Signal } from "./signal.ts";

type Handler = (call: PageCall, ...args: unknown[]) => unknown;

export class MemoryPage implements Page {
  readonly sent: { readonly channel: string; readonly data: readonly unknown[] }[] = [];
  readonly edits: EditAction[] = [];
  readonly evaluated: string[] = [];
  readonly destroyed = new Signal();
  readonly startLoading = new Signal();
  readonly newDocument = new Signal();
  readonly processGone = new Signal<[reason: string]>();
  readonly newWindow = new Signal<[url: string]>();
  readonly console = new Signal<Parameters<Parameters<Page["onConsole"]>[0]>>();
  readonly contextMenu = new Signal<Parameters<Parameters<Page["onContextMenu"]>[0]>>();
  heldChord: { chord: HeldChord; repeated(): void; keyUp(): void } | undefined;
  loading = false;
  focused = false;
  private address = "";
  private gone = false;
  private crashed = false;
  private readonly navigation = new Signal<[{ url: string; cancel(): void }]>();

  constructor(
    readonly id: number,
    private readonly handlers: ReadonlyMap<string, Handler>,
  ) {}

  /** A request or message as a frame of this page sends it, by default the main frame. */
  async call(
    channel: string,
    args: readonly unknown[] = [],
    frame: PageCall["frame"] = { url: this.address, isMain: true },
  ): Promise<unknown> {
    const handler = this.handlers.get(channel);
    if (!handler) throw new Error(`No handler for ${channel}`);
    return handler({ page: this, frame }, ...args);
  }

  /** The page follows a link. False when the shell refuses. */
  navigate(url: string): boolean {
    let allowed = true;
    const cancel = () => {
      allowed = false;
    };
    this.navigation.fire({ url, cancel });
    if (allowed) void this.load(url);
    return allowed;
  }

  crash(reason = "crashed"): void {
    this.crashed = true;
    this.processGone.fire(reason);
  }

  url = () => this.address;
  isDestroyed = () => this.gone;
  isCrashed = () => this.crashed;
  isLoadingMain = () => this.loading;
  isFocused = () => this.focused;

  async load(url: string): Promise<void> {
    this.address = url;
    this.crashed = false;
    this.startLoading.fire();
    this.newDocument.fire();
  }
  send(channel: string, ...data: unknown[]): void {
    if (!this.gone) this.sent.push({ channel, data });
  }
  focus(): void {
    this.focused = true;
  }
  close(): void {
    if (this.gone) return;
    this.gone = true;
    this.destroyed.fire();
  }
  async evaluate(script: string): Promise<unknown> {
    this.evaluated.push(script);
    return undefined;
  }
  edit(action: EditAction): void {
    this.edits.push(action);
  }
  copyImage(): void {}
  holdBack(chord: HeldChord, on: { repeated(): void; keyUp(): void }): void {
    this.heldChord = { chord, ...on };
  }

  onDestroyed = this.destroyed.on;
  onStartLoading = this.startLoading.on;
  onNewDocument = this.newDocument.on;
  onProcessGone = this.processGone.on;
  onNavigate = this.navigation.on;
  onNewWindow = this.newWindow.on;
  onConsole = this.console.on;
  onContextMenu = this.contextMenu.on;
}

export class MemoryWindow implements HostWindow {
  readonly readyToShow = new Signal();
  readonly closed = new Signal();
  readonly focusGained = new Signal();
  readonly focusLost = new Signal();
  readonly moved = new Signal();
  readonly resized = new Signal();
  readonly fullScreenLeft = new Signal();
  state: "normal" | "minimized" | "maximized" | "fullscreen" = "normal";
  buttonsVisible = true;
  private visible: boolean;
  private place: Rect;
  private readonly closing = new Signal<[{ cancel(): void }]>();

  constructor(
    readonly page: MemoryPage,
    readonly options: WindowOptions,
  ) {
    const { x = 0, y = 0, width, height, show } = options;
    this.place = { x, y, width, height };
    this.visible = show;
    page.onDestroyed(() => this.closed.fire());
  }

  /** A person moves or resizes the window. */
  moveTo(bounds: Rect): void {
    this.place = bounds;
    this.moved.fire();
    this.resized.fire();
  }

  show(): void {
    this.visible = true;
  }
  hide(): void {
    this.visible = false;
  }
  focus(): void {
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
    let cancelled = false;
    const cancel = () => {
      cancelled = true;
    };
    this.closing.fire({ cancel });
    if (!cancelled) this.destroy();
  }
  destroy(): void {
    this.page.close();
  }
  setFullScreen(on: boolean): void {
    if (on === this.isFullScreen()) return;
    this.state = on ? "fullscreen" : "normal";
    if (!on) this.fullScreenLeft.fire();
  }
  setButtonsVisible(visible: boolean): void {
    this.buttonsVisible = visible;
  }

  isDestroyed = () => this.page.isDestroyed();
  isVisible = () => this.visible && !this.isDestroyed();
  isMinimized = () => this.state === "minimized";
  isMaximized = () => this.state === "maximized";
  isFullScreen = () => this.state === "fullscreen";
  bounds = () => this.place;
  normalBounds = () => this.place;

  onReadyToShow = this.readyToShow.on;
  onClose = this.closing.on;
  onClosed = this.closed.on;
  onFocus = this.focusGained.on;
  onBlur = this.focusLost.on;
  onMove = this.moved.on;
  onResize = this.resized.on;
  onLeaveFullScreen = this.fullScreenLeft.on;
}

export class MemoryView implements View {
  readonly loaded: string[] = [];
  readonly evaluated: string[] = [];
  readonly gone = new Signal<[reason: string]>();
  readonly input = new Signal<["mouseDown" | "keyDown"]>();
  readonly escape = new Signal();
  readonly link = new Signal<[url: string]>();
  readonly download = new Signal<[{ url: string; suggestedName: string }]>();
  placed: Rect | null = null;
  focused = false;
  picture: string | null = null;
  memory: number | undefined;
  crashed = false;
  /** Never settles while the view hangs. */
  answersPings = true;
  private closed = false;

  constructor(readonly options: ViewOptions) {}

  async load(path: string): Promise<void> {
    this.loaded.push(path);
  }
  place(bounds: Rect | null): void {
    this.placed = bounds;
  }
  hasFocus = () => this.focused;
  evaluate(script: string): Promise<unknown> {
    this.evaluated.push(script);
    return this.answersPings ? Promise.resolve(undefined) : new Promise(() => undefined);
  }
  capture = async () => this.picture;
  memoryKiB = async () => this.memory;
  crash(): void {
    this.crashed = true;
  }
  close(): void {
    this.closed = true;
  }
  isClosed = () => this.closed;
  onGone = this.gone.on;
  onInput = this.input.on;
  onEscape = this.escape.on;
  onLink = this.link.on;
  onDownload = this.download.on;
}

export interface MemoryNotice extends Notice {
  readonly title: string;
  readonly body: string;
  readonly clicked: Signal;
  readonly closed: Signal;
  isShown: boolean;
}

export class MemoryHost implements WindowHost {
  readonly opened: MemoryWindow[] = [];
  readonly beforeQuit = new Signal();
  readonly allWindowsClosed = new Signal();
  readonly suspend = new Signal();
  readonly resume = new Signal();
  readonly screenLock = new Signal();
  readonly screenUnlock = new Signal();
  readonly laterStart = new Signal<[argv: readonly string[]]>();
  /** Null until the shell ends the application. */
  exitCode: number | null = null;
  readonly linkSchemes: string[] = [];
  languages = ["en-US"];
  isOnline = true;
  /** Addresses and paths given to the system, in order. */
  readonly handedOver: string[] = [];
  clipboard = "";
  applicationMenu: readonly MenuItem[] = [];
  readonly popups: (readonly MenuItem[])[] = [];
  readonly asked: (MessageOptions | SaveOptions)[] = [];
  messageAnswer = { button: 0, checked: false };
  savePath: string | null = null;
  readonly errors: { readonly title: string; readonly body: string }[] = [];
  readonly shownNotices: MemoryNotice[] = [];
  trayMenu: readonly MenuItem[] | undefined;
  /** Chords that other applications hold. */
  readonly takenKeys = new Set<string>();
  readonly registeredKeys = new Map<string, () => void>();

  readonly openedViews: MemoryView[] = [];
  private readonly handlers = new Map<string, Handler>();
  private readonly origins = new Map<string, (request: HostRequest) => Promise<HostResponse>>();
  readonly grants = new Map<string, readonly PagePermission[]>();
  private readonly pageCreated = new Signal<[Page]>();
  private readonly windowFocus = new Signal<[HostWindow]>();
  private readonly windowBlur = new Signal<[HostWindow]>();
  private lastPageId = 0;
  readonly app: App;

  constructor(facts: Partial<Pick<App, "os" | "osMajor" | "packaged" | "argv" | "paths">> = {}) {
    this.app = {
      os: "linux",
      osMajor: 6,
      arch: "x64",
      packaged: false,
      version: "0.0.0",
      argv: [],
      paths: {
        appData: "/appData",
        home: "/home",
        temp: "/temp",
        downloads: "/downloads",
        resources: "/resources",
        executable: "/executable",
      },
      ...facts,
      setIdentity: () => undefined,
      setPageLanguage: () => undefined,
      takeInstanceLock: async (onOther) => {
        this.laterStart.on(onOther);
        return true;
      },
      registerLinkScheme: (scheme) => void this.linkSchemes.push(scheme),
      whenReady: async () => undefined,
      systemLanguages: () => this.languages,
      quit: () => {
        if (this.exitCode !== null) return;
        this.exitCode = 0;
        this.beforeQuit.fire();
      },
      exit: (code) => {
        this.exitCode = code;
        throw new Error(`The application ended with code ${code}`);
      },
      onBeforeQuit: this.beforeQuit.on,
      onAllWindowsClosed: this.allWindowsClosed.on,
      onWindowFocus: this.windowFocus.on,
      onWindowBlur: this.windowBlur.on,
      onPageCreated: this.pageCreated.on,
    };
  }

  readonly windows: Windows = {
    create: (options) => this.createWindow(options),
    all: () => this.opened.filter((window) => !window.isDestroyed()),
    focused: () => this.opened.find((window) => window.page.isFocused()) ?? null,
    fromPage: (page) => this.opened.find((window) => window.page === page) ?? null,
  };

  private createWindow(options: WindowOptions): MemoryWindow {
    this.lastPageId += 1;
    const page = new MemoryPage(this.lastPageId, this.handlers);
    const window = new MemoryWindow(page, options);
    window.onFocus(() => this.windowFocus.fire(window));
    window.onBlur(() => this.windowBlur.fire(window));
    this.opened.push(window);
    this.pageCreated.fire(page);
    window.onClosed(() => {
      if (this.windows.all().length === 0) this.allWindowsClosed.fire();
    });
    return window;
  }

  readonly messages: PageMessages = {
    onRequest: (channel, handler) => void this.handlers.set(channel, handler),
    onMessage: (channel, handler) => void this.handlers.set(channel, handler),
  };

  readonly profile: Profile = {
    serve: (origin, handler) => void this.origins.set(origin, handler),
    rewriteHeaders: () => undefined,
    grant: (origin, permissions) => void this.grants.set(origin, permissions),
  };

  /** A page's request, as the shell answers it. */
  async fetch(
    url: string,
    init: { method?: string; headers?: Readonly<Record<string, string>> } = {},
  ) {
    const handler = this.origins.get(new URL(url).origin);
    if (!handler) throw new Error(`Nobody serves ${url}`);
    return handler({ url, method: init.method ?? "GET", headers: new Headers(init.headers) });
  }

  readonly system: System = {
    onSuspend: this.suspend.on,
    onResume: this.resume.on,
    onScreenLock: this.screenLock.on,
    onScreenUnlock: this.screenUnlock.on,
    workAreas: () => [{ x: 0, y: 0, width: 1920, height: 1080 }],
    online: () => this.isOnline,
    networkInterfaces: () => [],
    clipboardWriteText: (text) => {
      this.clipboard = text;
    },
    openExternal: async (url) => void this.handedOver.push(url),
    openPath: async (path) => void this.handedOver.push(path),
    revealPath: (path) => void this.handedOver.push(path),
    moveToTrash: async (path) => void this.handedOver.push(path),
  };

  readonly menus: Menus = {
    setApplicationMenu: (template) => {
      this.applicationMenu = template;
    },
    popup: (template) => void this.popups.push(template),
  };

  readonly dialogs: Dialogs = {
    message: async (_window, options) => {
      this.asked.push(options);
      return this.messageAnswer;
    },
    save: async (_window, options) => {
      this.asked.push(options);
      return this.savePath;
    },
    errorBox: (title, body) => void this.errors.push({ title, body }),
  };

  readonly notices: Notices = {
    supported: () => true,
    create: ({ title, body }) => {
      const clicked = new Signal();
      const closed = new Signal();
      const notice: MemoryNotice = {
        title,
        body,
        clicked,
        closed,
        isShown: false,
        show: () => {
          notice.isShown = true;
        },
        close: () => {
          if (!notice.isShown) return;
          notice.isShown = false;
          closed.fire();
        },
        onClick: clicked.on,
        onClose: closed.on,
      };
      this.shownNotices.push(notice);
      return notice;
    },
  };

  readonly tray: Tray = {
    create: () => ({
      setTooltip: () => undefined,
      setMenu: (template) => {
        this.trayMenu = template;
      },
      destroy: () => {
        this.trayMenu = undefined;
      },
    }),
  };

  readonly globalKeys: GlobalKeys = {
    register: async (accelerator, callback) => {
      if (this.takenKeys.has(accelerator)) return false;
      this.registeredKeys.set(accelerator, callback);
      return true;
    },
    unregister: (accelerator) => void this.registeredKeys.delete(accelerator),
    unregisterAll: () => this.registeredKeys.clear(),
  };

  readonly views: Views = {
    create: (options) => {
      const view = new MemoryView(options);
      this.openedViews.push(view);
      return view;
    },
  };
}
