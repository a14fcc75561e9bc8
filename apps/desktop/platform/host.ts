// The window host as the shell sees it: windows, their pages and messages,
// storage profiles, and what the operating system offers. One implementation
// drives the installed Chromium; tests use one in memory. Every operation on a
// window or page that is gone does nothing.

export interface Rect {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

/** Takes a callback back. */
export type Off = () => void;

export interface WindowHost {
  readonly app: App;
  readonly windows: Windows;
  readonly messages: PageMessages;
  readonly profiles: Profiles;
  readonly menus: Menus;
  readonly dialogs: Dialogs;
  readonly tray: Tray;
  readonly notices: Notices;
  readonly globalKeys: GlobalKeys;
  readonly system: System;
}

export interface App {
  readonly os: "macos" | "windows" | "linux";
  readonly osMajor: number;
  readonly arch: string;
  readonly packaged: boolean;
  readonly version: string;
  /** The arguments after the executable and the script. */
  readonly argv: readonly string[];
  readonly paths: AppPaths;

  /** Before `whenReady`. The page engine keeps its own storage in `pageDataDir`. */
  setIdentity(identity: { name: string; userDataDir: string; pageDataDir: string }): void;
  setPageLanguage(tag: string): void;
  /** One holder per user-data directory; it gets the arguments of each later start. */
  takeInstanceLock(onOther: (argv: readonly string[]) => void): Promise<boolean>;
  registerLinkScheme(scheme: string): Promise<void>;
  onOpenUrl(callback: (url: string) => void): void;
  whenReady(): Promise<void>;

  systemLanguages(): string[];
  quit(): void;
  exit(code: number): never;
  onBeforeQuit(callback: () => void): void;
  onQuitForUpdate(callback: () => void): void;
  onAllWindowsClosed(callback: () => void): void;
  onActivate(callback: () => void): void;
  onActiveChange(callback: (active: boolean) => void): void;
  onWindowFocus(callback: (window: HostWindow) => void): void;
  onWindowBlur(callback: (window: HostWindow) => void): void;
  /** Every page, artifact views too, before its first navigation. */
  onPageCreated(callback: (page: Page) => void): void;
  setBadge(text: string): void;
  setUserDefault(key: string, value: readonly string[] | null): void;
  moveToTrash(path: string): Promise<void>;
  crashProcess(): never;
}

export interface AppPaths {
  readonly appData: string;
  readonly home: string;
  readonly temp: string;
  readonly downloads: string;
  readonly resources: string;
  readonly executable: string;
}

export interface Windows {
  create(options: WindowOptions): HostWindow;
  /** Those that are not destroyed, oldest first. */
  all(): HostWindow[];
  focused(): HostWindow | null;
  fromPage(page: Page): HostWindow | null;
}

export interface WindowOptions {
  readonly x?: number;
  readonly y?: number;
  readonly width: number;
  readonly height: number;
  readonly minWidth?: number;
  readonly minHeight?: number;
  readonly title?: string;
  readonly background?: string;
  readonly show: boolean;
  readonly resizable?: boolean;
  readonly minimizable?: boolean;
  readonly maximizable?: boolean;
  readonly fullScreenable?: boolean;
  readonly alwaysOnTop?: boolean;
  readonly skipTaskbar?: boolean;
  readonly frame?: boolean;
  readonly titleBar?: TitleBar;
  readonly panel?: { readonly vibrancy: "popover"; readonly effect: "active" };
  readonly page: PageOptions;
}

export interface TitleBar {
  readonly style: "hiddenInset" | "hidden";
  readonly buttonsAt?: { readonly x: number; readonly y: number };
  readonly overlay?: boolean;
}

export interface PageOptions {
  /** Runs in an isolated context of each document's main frame, before its own scripts. */
  readonly bridgeScript: string;
  readonly spellcheck: boolean;
}

export interface HostWindow {
  readonly page: Page;
  show(): void;
  hide(): void;
  focus(): void;
  center(): void;
  restore(): void;
  maximize(): void;
  /** Asks the `onClose` callbacks first. */
  close(): void;
  destroy(): void;
  isDestroyed(): boolean;
  isVisible(): boolean;
  isMinimized(): boolean;
  isMaximized(): boolean;
  isFullScreen(): boolean;
  setFullScreen(on: boolean): void;
  onLeaveFullScreen(callback: () => void): Off;
  /** Screen coordinates. */
  bounds(): Rect;
  /** The bounds that the window has when it is not maximized. */
  normalBounds(): Rect;
  setButtonsVisible(visible: boolean): void;
  onReadyToShow(callback: () => void): void;
  onClose(callback: (event: { cancel(): void }) => void): void;
  onClosed(callback: () => void): void;
  onFocus(callback: () => void): void;
  onBlur(callback: () => void): void;
  onMove(callback: () => void): void;
  onResize(callback: () => void): void;
}

export interface Page {
  /** Stable across reloads, never used again in one run. */
  readonly id: number;
  readonly profile: Profile;
  url(): string;
  isDestroyed(): boolean;
  isCrashed(): boolean;
  isLoadingMain(): boolean;
  isFocused(): boolean;
  zoomFactor(): number;
  /** Settles when the page has loaded or failed to load. */
  load(url: string): Promise<void>;
  /** Ordered per page; lost while no bridge listens. */
  send(channel: string, ...data: unknown[]): void;
  focus(): void;
  close(): void;
  forceCrash(): void;
  evaluate(script: string): Promise<unknown>;
  onDestroyed(callback: () => void): void;
  onStartLoading(callback: () => void): void;
  /** The main frame starts another document, not a jump inside the same one. */
  onNewDocument(callback: () => void): void;
  onProcessGone(callback: (reason: string) => void): void;
  /** Before the page and before any accelerator; a swallowed key reaches neither. */
  onKey(callback: (event: KeyInput) => void): void;
  /** Navigation that the page itself begins in its main frame, never `load`. */
  onNavigate(callback: (event: { readonly url: string; cancel(): void }) => void): void;
  /** New windows are always refused; the callback decides about the system's browser. */
  onNewWindow(callback: (url: string) => void): void;
  onConsole(callback: (message: ConsoleMessage) => void): void;
  onContextMenu(callback: (menu: ContextMenuData) => void): void;
  replaceMisspelling(word: string): void;
  copyImageAt(x: number, y: number): void;
  edit(action: "undo" | "redo" | "cut" | "copy" | "paste" | "selectAll"): void;
}

export interface KeyInput {
  readonly type: "down" | "up";
  readonly key: string;
  readonly code: string;
  readonly ctrl: boolean;
  readonly meta: boolean;
  readonly alt: boolean;
  readonly shift: boolean;
  readonly repeat: boolean;
  swallow(): void;
}

export interface ConsoleMessage {
  readonly level: "error" | "warn" | "info" | "debug";
  readonly text: string;
  readonly source: string;
  readonly line: number;
  readonly mainFrame: boolean;
}

export interface ContextMenuData {
  readonly x: number;
  readonly y: number;
  readonly misspelled: string;
  readonly suggestions: readonly string[];
  readonly selection: string;
  readonly linkUrl: string;
  readonly mediaType: string;
  readonly hasImage: boolean;
  readonly editable: boolean;
  readonly can: {
    readonly cut: boolean;
    readonly copy: boolean;
    readonly paste: boolean;
    readonly selectAll: boolean;
  };
}

/** Requests and messages of one page arrive in the order sent, across both kinds. */
export interface PageMessages {
  /** A failure rejects the page's promise with the same message text. */
  onRequest(channel: string, handler: (call: PageCall, ...args: unknown[]) => unknown): void;
  onMessage(channel: string, handler: (call: PageCall, ...args: unknown[]) => void): void;
}

export interface PageCall {
  readonly page: Page;
  /** From the host's own knowledge, never from the message. Null when the frame is gone. */
  readonly frame: { readonly url: string; readonly isMain: boolean } | null;
}

/** What a bridge script finds as the global `orvaneHost` of its isolated context. */
export interface BridgeHost {
  readonly os: App["os"];
  request(channel: string, ...args: unknown[]): Promise<unknown>;
  post(channel: string, ...args: unknown[]): void;
  listen(channel: string, callback: (...data: unknown[]) => void): void;
  /** Gives the page a copy: functions, promises, callbacks, plain data, byte buffers, files. */
  expose(name: string, api: object): void;
  /** "" for a file that the page made itself. */
  pathOfFile(file: unknown): Promise<string>;
}

export interface Profiles {
  readonly default: Profile;
  /** Nothing of it is ever written to disk. */
  memory(name: string): Profile;
}

export interface Profile {
  onPermissionRequest(
    callback: (request: PermissionRequest, answer: (granted: boolean) => void) => void,
  ): void;
  onPermissionCheck(callback: (request: PermissionRequest) => boolean): void;
  rewriteHeaders(matches: (url: URL) => boolean, rewrite: (headers: Headers) => Headers): void;
  /** Answers every request to this origin; nothing of it reaches a network. */
  serve(origin: string, handler: (request: HostRequest) => Promise<HostResponse>): void;
  unserve(origin: string): void;
  clearData(): Promise<void>;
  addToDictionary(word: string): void;
}

export interface PermissionRequest {
  readonly name: string;
  readonly mainFrame: boolean;
  readonly requestingUrl: string;
  readonly mediaTypes: readonly string[];
}

export interface HostRequest {
  readonly url: string;
  readonly method: string;
  readonly headers: Headers;
}

export interface HostResponse {
  readonly status: number;
  readonly headers: readonly (readonly [string, string])[];
  /** A stream is pulled chunk by chunk and cancelled when the page drops the request. */
  readonly body: Uint8Array | ReadableStream<Uint8Array> | null;
}

export interface Menus {
  /** Replaces the old one whole. */
  setApplicationMenu(template: readonly MenuItem[]): void;
  popup(
    template: readonly MenuItem[],
    options: { window: HostWindow; x?: number; y?: number; onClose?(): void },
  ): void;
}

export type MenuRole =
  | "services"
  | "hide"
  | "hideOthers"
  | "unhide"
  | "quit"
  | "undo"
  | "redo"
  | "cut"
  | "copy"
  | "paste"
  | "pasteAndMatchStyle"
  | "selectAll"
  | "reload"
  | "forceReload"
  | "resetZoom"
  | "zoomIn"
  | "zoomOut"
  | "fullScreen"
  | "minimize"
  | "zoom"
  | "front"
  | "window"
  | "help";

export interface MenuItem {
  readonly label?: string;
  readonly enabled?: boolean;
  readonly checked?: boolean;
  readonly type?: "separator" | "checkbox";
  readonly submenu?: readonly MenuItem[];
  readonly role?: MenuRole;
  readonly accelerator?: string;
  /** The accelerator is shown, and somebody else acts on it. */
  readonly showOnly?: boolean;
  click?(context: { window: HostWindow | null; byAccelerator: boolean }): void;
}

export interface Dialogs {
  message(
    window: HostWindow | null,
    options: MessageOptions,
  ): Promise<{ button: number; checked: boolean }>;
  save(window: HostWindow | null, options: SaveOptions): Promise<string | null>;
  /** Works before any window and before the core. */
  errorBox(title: string, body: string): void;
}

export interface MessageOptions {
  readonly type?: "info" | "warning" | "error" | "question";
  readonly title?: string;
  readonly message: string;
  readonly detail?: string;
  readonly buttons: readonly string[];
  readonly defaultId: number;
  readonly cancelId: number;
  readonly checkbox?: { readonly label: string; readonly checked: boolean };
}

export interface SaveOptions {
  readonly title?: string;
  readonly defaultPath: string;
  readonly filters?: readonly { readonly name: string; readonly extensions: readonly string[] }[];
}

export interface Tray {
  /** Undefined where the system offers no tray. */
  create(image: string, template: boolean): TrayIcon | undefined;
}

export interface TrayIcon {
  setTooltip(text: string): void;
  setMenu(template: readonly MenuItem[]): void;
  destroy(): void;
}

export interface Notices {
  supported(): boolean;
  /** Title and body are plain text. */
  create(notice: { title: string; body: string }): Notice;
}

export interface Notice {
  show(): void;
  close(): void;
  onClick(callback: () => void): void;
  onClose(callback: () => void): void;
}

export interface GlobalKeys {
  /** False when the chord is taken or the system offers none. */
  register(accelerator: string, callback: () => void): boolean;
  unregister(accelerator: string): void;
  unregisterAll(): void;
}

export interface System {
  onSuspend(callback: () => void): void;
  onResume(callback: () => void): void;
  onScreenLock(callback: () => void): void;
  onScreenUnlock(callback: () => void): void;
  /** The part of each display that windows may use. */
  workAreas(): Rect[];
  online(): boolean;
  networkInterfaces(): {
    readonly name: string;
    readonly address: string;
    readonly internal: boolean;
  }[];
  clipboardWriteText(text: string): void;
  openExternal(url: string): Promise<void>;
  /** "" when it was opened, else what went wrong. */
  openPath(path: string): Promise<string>;
  revealPath(path: string): void;
  askMicrophone(): Promise<boolean>;
}
