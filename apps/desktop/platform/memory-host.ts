// The whole window host in memory, for tests of the shell. Tests act as the people,
// pages and systems around it: they send a page's calls with the frame of their
// choice, fire events, and read what the shell has sent, shown and asked for.

import { copyFile } from "node:fs/promises";
import { Signal } from "@orvane/protocol/signal";
import type {
  App,
  Dialogs,
  GlobalKeys,
  HostRequest,
  HostResponse,
  HostWindow,
  MenuItem,
  Menus,
  MessageOptions,
  Notice,
  Notices,
  Page,
  PageMessages,
  PagePermission,
  Profile,
  SaveOptions,
  System,
  Tray,
  Views,
  WindowHost,
  WindowOptions,
  Windows,
} from "./host.ts";
import { MemoryView } from "./memory-view.ts";
import { type Handler, MemoryPage, MemoryWindow } from "./memory-window.ts";

/**
 * A test fires `clicked` to act as the person pressing the notice. `closed` fires through
 * `close()`, and firing it directly leaves `isShown` as it was.
 */
export interface MemoryNotice extends Notice {
  readonly title: string;
  readonly body: string;
  readonly clicked: Signal;
  readonly closed: Signal;
  isShown: boolean;
}

/**
 * What the shell passes in is kept in public fields for a test to read, and answers come from
 * fields such as `messageAnswer`, `savePath` and `takenKeys`, which are read at the moment of the
 * call. A test therefore sets them before the shell asks.
 */
export class MemoryHost implements WindowHost {
  readonly opened: MemoryWindow[] = [];
  readonly beforeQuit = new Signal();
  readonly browserLost = new Signal<[isOver: boolean]>();
  readonly screenLock = new Signal<[isLocked: boolean]>();
  readonly laterStart = new Signal<[argv: readonly string[]]>();
  /** Null until the shell ends the application. */
  exitCode: number | null = null;
  readonly linkSchemes: string[] = [];
  languages = ["en-US"];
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
  readonly badges: string[] = [];
  trayMenu: readonly MenuItem[] | undefined;
  /** Chords that other applications hold. */
  readonly takenKeys = new Set<string>();
  readonly registeredKeys = new Map<string, () => void>();

  readonly openedViews: MemoryView[] = [];
  /**
   * One map for all pages, handed to each by reference, so a handler registered after a window was
   * opened still reaches that window's page.
   */
  readonly #handlers = new Map<string, Handler>();
  readonly #origins = new Map<string, (request: HostRequest) => Promise<HostResponse>>();
  readonly grants = new Map<string, readonly PagePermission[]>();
  readonly #pageCreated = new Signal<[Page]>();
  readonly activated = new Signal();
  readonly #windowFocus = new Signal<[HostWindow]>();
  readonly #windowBlur = new Signal<[HostWindow]>();
  #lastPageId = 0;
  readonly app: App;

  constructor(facts: Partial<Pick<App, "os" | "packaged" | "argv" | "paths">> = {}) {
    // Built in the constructor, after the field initialisers, so the signals whose `on` is taken
    // here already exist. The facts overlay the defaults at the top level only: a given `paths`
    // replaces the whole object and isn't merged with it. They are spread before the methods and
    // so can't replace one.
    this.app = {
      os: "linux",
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
      setBadge: (text) => void this.badges.push(text),
      setPageLanguage: () => undefined,
      // The lock is always granted. Firing `laterStart` afterwards plays a second start of the
      // application, with its arguments.
      takeInstanceLock: async (onOther) => {
        this.laterStart.on(onOther);
        return true;
      },
      registerLinkScheme: (scheme) => void this.linkSchemes.push(scheme),
      whenReady: async () => undefined,
      // Read at each call, so a test may change `languages` after the host was built. The first
      // entry doubles as the regional format.
      systemLanguages: () => this.languages,
      regionalFormat: () => this.languages[0],
      // The code is set before the signal fires, so a listener that calls `quit` again returns at
      // once instead of firing without end.
      quit: () => {
        if (this.exitCode !== null) return;
        this.exitCode = 0;
        this.beforeQuit.fire();
      },
      // Throws so that the caller's code doesn't run on as if the process were still there. It
      // replaces an earlier code: `quit()` and then `exit(3)` leaves 3.
      exit: (code) => {
        this.exitCode = code;
        throw new Error(`The application ended with code ${code}`);
      },
      onBeforeQuit: this.beforeQuit.on,
      onBrowserLost: this.browserLost.on,
      onActivate: this.activated.on,
      onWindowFocus: this.#windowFocus.on,
      onWindowBlur: this.#windowBlur.on,
      onPageCreated: this.#pageCreated.on,
    };
  }

  readonly windows: Windows = {
    foresee: () => undefined,
    canStartHidden: () => true,
    create: (options) => this.#createWindow(options),
    // `opened` keeps closed windows for tests to look at, so they have to be filtered out here.
    // `fromPage` searches the closed ones too.
    all: () => this.opened.filter((window) => !window.isDestroyed()),
    focused: () => this.opened.find((window) => window.page.isFocused()) ?? null,
    fromPage: (page) => this.opened.find((window) => window.page === page) ?? null,
  };

  /**
   * The order matters: the window is in `opened` and its focus signals are connected before the
   * page is announced, so a listener of `onPageCreated` can already find the window with
   * `fromPage`. Ids start at 1 and are not used again.
   */
  #createWindow(options: WindowOptions): MemoryWindow {
    this.#lastPageId += 1;
    const page = new MemoryPage(this.#lastPageId, this.#handlers);
    const window = new MemoryWindow(page, options);
    window.onFocus(() => this.#windowFocus.fire(window));
    window.onBlur(() => this.#windowBlur.fire(window));
    this.opened.push(window);
    this.#pageCreated.fire(page);
    return window;
  }

  readonly messages: PageMessages = {
    // Requests and messages share one map, so a channel has one handler, and the later
    // registration wins whichever of the two methods made it.
    onRequest: (channel, handler) => void this.#handlers.set(channel, handler),
    onMessage: (channel, handler) => void this.#handlers.set(channel, handler),
  };

  readonly profile: Profile = {
    // The key has to be written as `URL.origin` writes it, without a path or a trailing slash, or
    // `fetch` won't find the handler.
    serve: (origin, handler) => void this.#origins.set(origin, handler),
    serveElsewhere: () => undefined,
    addToDictionary: () => undefined,
    rewriteHeaders: () => undefined,
    grant: (origin, permissions) => void this.grants.set(origin, permissions),
  };

  /** A page's request, as the shell answers it. */
  async fetch(
    url: string,
    init: { method?: string; headers?: Readonly<Record<string, string>> } = {},
  ) {
    const handler = this.#origins.get(new URL(url).origin);
    // As the method is async, this reaches the test as a rejected promise.
    if (!handler) throw new Error(`Nobody serves ${url}`);
    return handler({ url, method: init.method ?? "GET", headers: new Headers(init.headers) });
  }

  /**
   * `onScreenLock` is read while the fields are initialised, so `screenLock` has to be declared
   * above this one.
   */
  readonly system: System = {
    onSleep: () => undefined,
    onScreenLock: this.screenLock.on,
    networkAddresses: () => [],
    clipboardWriteText: (text) => {
      this.clipboard = text;
    },
    // This and the next three calls add to one list, which doesn't tell which of them an entry
    // came from. No file is opened or moved.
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
      // A null `savePath` plays a person who cancels: nothing is copied and `content` isn't
      // awaited. Otherwise `content` gives the path of a real file, which is copied over whatever
      // is at `savePath`, and a failed copy rejects the call.
      if (this.savePath !== null) await copyFile(await options.content, this.savePath);
      return this.savePath;
    },
    errorBox: (title, body) => void this.errors.push({ title, body }),
  };

  readonly notices: Notices = {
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
          // Closing a notice that isn't shown, or closing it twice, stays silent. The flag falls
          // before the signal fires, so a listener that closes it again ends here.
          if (!notice.isShown) return;
          notice.isShown = false;
          closed.fire();
        },
        onClick: clicked.on,
        onClose: closed.on,
      };
      // Notices are listed once created, shown or not; `isShown` tells the two apart.
      this.shownNotices.push(notice);
      return notice;
    },
  };

  readonly tray: Tray = {
    create: () => ({
      setTooltip: () => undefined,
      setMenu: (template) => {
        // All trays of the host share this field. Undefined means that no menu was set or the tray
        // is gone, while an empty menu stays an empty list.
        this.trayMenu = template;
      },
      destroy: () => {
        this.trayMenu = undefined;
      },
    }),
  };

  readonly globalKeys: GlobalKeys = {
    register: async (accelerator, callback) => {
      // A chord in `takenKeys` is refused and nothing is stored. Chords are compared as plain
      // strings, so two spellings of one chord count as two. A test presses one by calling its
      // callback from `registeredKeys`.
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
