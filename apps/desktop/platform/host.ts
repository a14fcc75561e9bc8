// The window host as the shell sees it: windows, their pages and messages,
// storage profiles, and what the operating system offers. One implementation
// drives the installed Chromium; tests use one in memory. Every operation on a
// window or page that is gone does nothing.

import type { PlatformName } from "@orvane/protocol/bridge";
import type { GuestKind } from "@orvane/protocol/guest-rights";
import type { KeyChord } from "./accelerators.ts";

export type * from "./host-file.ts";

export interface Rect {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

/** Called to take a callback back. */
export type Off = () => void;

export interface WindowHost {
  readonly app: App;
  readonly windows: Windows;
  readonly messages: PageMessages;
  readonly profile: Profile;
  readonly system: System;
  readonly menus: Menus;
  readonly dialogs: Dialogs;
  readonly notices: Notices;
  readonly tray: Tray;
  readonly globalKeys: GlobalKeys;
  readonly views: Views;
}

export interface App {
  readonly os: PlatformName;
  readonly arch: string;
  readonly packaged: boolean;
  readonly version: string;
  /** The arguments after the executable and the script. */
  readonly argv: readonly string[];
  readonly paths: AppPaths;

  /**
   * Has to be called before `whenReady`. The browser keeps its own storage in
   * `pageDataDir`.
   */
  setIdentity(identity: {
    /** Like a host name backwards, under which the system knows the application. */
    id: string;
    name: string;
    userDataDir: string;
    pageDataDir: string;
  }): void;
  setPageLanguage(tag: string): void;
  /**
   * Only one process can hold the lock of a user-data directory. It is given the arguments
   * of each later start.
   */
  takeInstanceLock(onOther: (argv: readonly string[]) => void): Promise<boolean>;
  /** Links of this scheme start the application, with the link as an argument. */
  registerLinkScheme(scheme: string): void;
  whenReady(): Promise<void>;

  /** A few characters on the application's icon in a Mac's Dock. Empty takes them away. */
  setBadge(text: string): void;
  systemLanguages(): string[];
  /**
   * The language, with its country, in which the system writes dates and numbers. It needn't be
   * that of its texts. Undefined for a system that has none.
   */
  regionalFormat(): string | undefined;
  quit(): void;
  exit(code: number): never;
  onBeforeQuit(callback: () => void): void;
  /**
   * The browser has ended by itself. The next one shows the same windows, unless it
   * is over: then nothing can show any more.
   */
  onBrowserLost(callback: (isOver: boolean) => void): void;
  /** The person asks for the application by its icon, while it has no window to show. */
  onActivate(callback: () => void): void;
  onWindowFocus(callback: (window: HostWindow) => void): void;
  onWindowBlur(callback: (window: HostWindow) => void): void;
  /** Called for every page, views of artifacts included, before its first navigation. */
  onPageCreated(callback: (page: Page) => void): void;
}

export interface AppPaths {
  readonly appData: string;
  readonly home: string;
  readonly temp: string;
  readonly downloads: string;
  readonly resources: string;
  readonly executable: string;
}

/** What is known of a window before the browser starts. */
export interface ForeseenWindow extends Rect {
  readonly url: string;
  readonly isMaximized?: boolean | undefined;
}

export interface Windows {
  /**
   * Has to be called before `whenReady`. The windows then come up where they belong, each in its
   * size: a desktop may choose the place by the size that a window has first.
   */
  foresee(windows: readonly ForeseenWindow[]): void;
  /** Whether a window can be made ahead of its use, without anybody seeing it. */
  canStartHidden(): boolean;
  create(options: WindowOptions): HostWindow;
  /** All windows that are not destroyed, the oldest first. */
  all(): HostWindow[];
  focused(): HostWindow | null;
  fromPage(page: Page): HostWindow | null;
}

export interface WindowOptions {
  /** Where the window stood. It comes to a screen that is there if that one is gone. */
  readonly x?: number;
  readonly y?: number;
  readonly width: number;
  readonly height: number;
  readonly minWidth?: number;
  readonly minHeight?: number;
  readonly background?: string;
  readonly show: boolean;
  /**
   * The window is made ahead of its use. It takes no focus from anybody, and is ready when
   * it is shown.
   */
  readonly startsHidden?: boolean;
  readonly resizable?: boolean;
  readonly alwaysOnTop?: boolean;
  readonly skipTaskbar?: boolean;
  readonly frame?: boolean;
  readonly page: PageOptions;
}

interface PageOptions {
  /**
   * Path of the script that runs in each document's main frame before the page's own. Null
   * for a page that only says something, and has nothing to ask.
   */
  readonly bridgeScript: string | null;
}

export interface HostWindow {
  readonly page: Page;
  show(): void;
  hide(): void;
  focus(): void;
  center(): void;
  minimize(): void;
  restore(): void;
  maximize(): void;
  /** Asks the `onClose` callbacks first, any of which can cancel it. */
  close(): void;
  destroy(): void;
  isDestroyed(): boolean;
  isVisible(): boolean;
  isMinimized(): boolean;
  isMaximized(): boolean;
  isFullScreen(): boolean;
  setFullScreen(on: boolean): void;
  onLeaveFullScreen(callback: () => void): Off;
  /** The place of the window in screen coordinates. */
  bounds(): Rect;
  /** The bounds that the window has when it is neither maximized nor in full screen. */
  normalBounds(): Rect;
  onReadyToShow(callback: () => void): void;
  onClose(callback: (event: { cancel(): void }) => void): void;
  onClosed(callback: () => void): void;
  onFocus(callback: () => void): void;
  onBlur(callback: () => void): void;
  onMove(callback: () => void): void;
  onResize(callback: () => void): void;
}

export interface Page {
  /** The id stays the same across reloads, and is never used again in one run. */
  readonly id: number;
  url(): string;
  isDestroyed(): boolean;
  isCrashed(): boolean;
  isLoadingMain(): boolean;
  isFocused(): boolean;
  /** Settles when the page has loaded or failed to load. */
  load(url: string): Promise<void>;
  /** Messages arrive in order. They are lost while no bridge listens. */
  send(channel: string, ...data: unknown[]): void;
  focus(): void;
  close(): void;
  evaluate(script: string): Promise<unknown>;
  onDestroyed(callback: () => void): void;
  onStartLoading(callback: () => void): void;
  /** Called when the main frame starts another document, but not for a jump inside the same one. */
  onNewDocument(callback: () => void): void;
  onProcessGone(callback: (reason: string) => void): void;
  /**
   * The page never gets the repeats of this chord while its keys are held, and no
   * accelerator acts on them.
   */
  holdBack(chord: KeyChord, on: { repeated(): void; keyUp(): void }): void;
  /** Called when the page itself begins a navigation in its main frame, but not for `load`. */
  onNavigate(callback: (event: { readonly url: string; cancel(): void }) => void): void;
  /** New windows are always refused; the callback decides about the system's browser. */
  onNewWindow(callback: (url: string) => void): void;
  /** A frame of the page, with scripts of strangers, leads elsewhere after a click there. */
  onCardLink(callback: (url: string) => void): void;
  onConsole(callback: (message: ConsoleMessage) => void): void;
  /** The browser's own menu stays away once there is a listener. */
  onContextMenu(callback: (request: ContextMenuRequest) => void): void;
  /** The browser's own editing, as its keys do it. */
  edit(action: EditAction): void;
  /** Puts this in place of the word that was right-clicked last. */
  replaceWord(replacement: string): void;
  /** Puts the picture that was right-clicked last on the clipboard. */
  copyImage(): void;
  /** The file goes along when the element that names it is dragged, until another is offered. */
  offerFile(name: string, path: string): Promise<void>;
}

export interface ConsoleMessage {
  readonly level: "error" | "warn" | "info" | "debug";
  readonly text: string;
  readonly source: string;
  readonly line: number;
  readonly mainFrame: boolean;
}

/** Requests and messages of one page arrive in the order sent, across both kinds. */
export interface PageMessages {
  /** A failure rejects the page's promise with the same message text. */
  onRequest(channel: string, handler: (call: PageCall, ...args: unknown[]) => unknown): void;
  onMessage(channel: string, handler: (call: PageCall, ...args: unknown[]) => void): void;
}

export interface PageCall {
  readonly page: Page;
  /**
   * The host knows this by itself, and doesn't take it from the message. It is null when
   * the frame is gone.
   */
  readonly frame: { readonly url: string; readonly isMain: boolean } | null;
}

/**
 * What a bridge script works with inside a page. Arguments are plain data, byte
 * buffers and files; the shell gets a `HostFile` for each file.
 */
export interface BridgeHost {
  readonly os: App["os"];
  request(channel: string, ...args: unknown[]): Promise<unknown>;
  post(channel: string, ...args: unknown[]): void;
  listen(channel: string, callback: (...data: unknown[]) => void): void;
}

export interface Profile {
  /** Answers every request to this origin; nothing of it reaches a network. */
  serve(origin: string, handler: (request: HostRequest) => Promise<HostResponse>): void;
  /** Answers the https requests of pages to every other origin. Until then, all are refused. */
  serveElsewhere(handler: (request: HostRequest) => Promise<HostResponse>): void;
  /** Changes the headers of requests whose address begins with `prefix`. */
  rewriteHeaders(prefix: string, rewrite: (headers: Headers) => Headers): void;
  /** The word counts as right from now on, in every page. */
  addToDictionary(word: string): void;
  /** What pages of this origin may use without a question; everything else is refused. */
  grant(origin: string, permissions: readonly PagePermission[]): void;
}

export type PagePermission = "microphone" | "clipboardWrite";

export interface HostRequest {
  readonly url: string;
  readonly method: string;
  readonly headers: Headers;
  readonly body?: Uint8Array | undefined;
}

export interface HostResponse {
  readonly status: number;
  readonly headers: readonly (readonly [string, string])[];
  /** A stream is pulled chunk by chunk and cancelled when the page drops the request. */
  readonly body: Uint8Array | ReadableStream<Uint8Array> | null;
}

export interface System {
  /** True as the machine falls asleep, false once it is awake again. */
  onSleep(callback: (isAsleep: boolean) => void): void;
  onScreenLock(callback: (isLocked: boolean) => void): void;
  /** By which others can reach this machine, each with its interface. Offline there are none. */
  networkAddresses(): string[];
  clipboardWriteText(text: string): void;
  /** Callers check the address: only https, mailto and addresses of their own. */
  openExternal(url: string): Promise<void>;
  /** Opens a file or folder as a double click does. Rejects with the system's reason. */
  openPath(path: string): Promise<void>;
  /** Shows the file in its folder. */
  revealPath(path: string): void;
  moveToTrash(path: string): Promise<void>;
}

/** They are drawn in the windows, and match their accelerators before a page sees the keys. */
export interface Menus {
  /** Replaces the old one whole. */
  setApplicationMenu(template: readonly MenuItem[]): void;
  /** The menu opens at the pointer unless there is a place. */
  popup(
    template: readonly MenuItem[],
    options: {
      readonly window: HostWindow;
      readonly x?: number;
      readonly y?: number;
      onClose?(): void;
    },
  ): void;
}

/** What the host does by itself when such an item is chosen. */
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
  /** The chord, as in "CommandOrControl+Shift+F". */
  readonly accelerator?: string;
  /** The accelerator is shown, and somebody else acts on it. */
  readonly showOnly?: boolean;
  click?(context: { readonly window: HostWindow | null; readonly byAccelerator: boolean }): void;
}

/** What a person has right-clicked in a page. */
export interface ContextMenuRequest {
  readonly x: number;
  readonly y: number;
  /** The word at that place, or "" where it is right or can't be changed. */
  readonly misspelled: string;
  readonly suggestions: readonly string[];
  readonly selection: string;
  readonly linkUrl: string;
  readonly hasImage: boolean;
  readonly editable: boolean;
  readonly can: Readonly<Record<"cut" | "copy" | "paste" | "selectAll", boolean>>;
}

export type EditAction = Extract<
  MenuRole,
  "undo" | "redo" | "cut" | "copy" | "paste" | "pasteAndMatchStyle" | "selectAll"
>;

export interface Dialogs {
  message(
    window: HostWindow | null,
    options: MessageOptions,
  ): Promise<{ readonly button: number; readonly checked: boolean }>;
  /**
   * Asks where the file shall go and puts it there, in place of what stood there once it
   * is whole. Answers the path, or null when the person cancels; fails when the file
   * could not be written.
   */
  save(window: HostWindow | null, options: SaveOptions): Promise<string | null>;
  /** Returns once it has been read. Works before any window and before the core. */
  errorBox(title: string, body: string): void;
}

export interface MessageOptions {
  readonly title?: string;
  readonly message: string;
  readonly detail?: string;
  /** Enter means the first. The last is the answer when the dialog is closed without a choice. */
  readonly buttons: readonly string[];
  readonly checkbox?: { readonly label: string; readonly checked: boolean };
}

export interface SaveOptions {
  /** The path of the finished file, which stays where it is. It may come while the person chooses. */
  readonly content: string | Promise<string>;
  readonly title?: string;
  readonly defaultPath: string;
  readonly filters?: readonly { readonly name: string; readonly extensions: readonly string[] }[];
}

export interface Tray {
  /** `template`: the system may draw the picture in its own colours. Undefined without a tray. */
  create(image: string, template: boolean): TrayIcon | undefined;
}

export interface TrayIcon {
  setTooltip(text: string): void;
  setMenu(template: readonly MenuItem[]): void;
  destroy(): void;
}

export interface Notices {
  create(notice: NoticeText): Notice;
}

/** All of it is plain text. */
export interface NoticeText {
  readonly title: string;
  readonly body: string;
  /** What a click does. Some desktops show a button for it, and heed no other click. */
  readonly action: string;
  /** Until the person closes it, on desktops that have such notices. */
  readonly stays?: boolean;
}

export interface Notice {
  show(): void;
  close(): void;
  onClick(callback: () => void): void;
  /** Closed by the system, the person or us. */
  onClose(callback: () => void): void;
}

export interface GlobalKeys {
  /**
   * False when another application holds the chord, or the system offers no such keys.
   * Some systems ask the person, and show the purpose. There people may say no, or choose other
   * keys: `onKeys` hears which, as an accelerator, also when they change them later.
   */
  register(
    accelerator: string,
    callback: () => void,
    purpose: string,
    onKeys: (accelerator: string) => void,
  ): Promise<boolean | "declined">;
  unregister(accelerator: string): void;
  unregisterAll(): void;
}

/**
 * Foreign pages at a place inside a window's page. Each has an origin and a storage of its own that
 * end with it, no permissions, no downloads, and no network but what its owner answers.
 * `guest-rights.ts` in the protocol lists what else they may do.
 */
export interface Views {
  create(options: ViewOptions): View;
}

export interface ViewOptions {
  /** The page that it lies over. The view ends with that page's document. */
  readonly owner: Page;
  /** A host name used by no other view, ever. It needs no address: `answer` stands for it. */
  readonly host: string;
  /** Names it where the owner's page gives it its place. */
  readonly slot?: string;
  /** A CSS colour behind the content. */
  readonly background: string;
  /** Tells what the content may do. */
  readonly content: Exclude<GuestKind, "card">;
  /**
   * "shared": the content sees the key too, and keeps it while one of its fields has the focus.
   * "offered": content of our own gets this key and those of the menu first, and leaves to
   * the owner what it doesn't answer.
   */
  readonly escape: "taken" | "shared" | "offered";
  /**
   * Every https request of the view, its frames and workers, to whatever host. All
   * other requests are refused before this.
   */
  answer(request: HostRequest): Promise<HostResponse>;
}

export interface View {
  /** Starts its process with an empty page. The next page comes where this one has loaded. */
  prepare(): Promise<void>;
  /**
   * Settles when the page at this path of the view's host has loaded or failed to. Another
   * background takes the place of the first.
   */
  load(path: string, background?: string): Promise<void>;
  /**
   * The bounds are the owner's own pixels, whatever its zoom, and the name is what the view
   * is called there. Null hides the view.
   */
  place(bounds: Rect | null, name?: string): void;
  hasFocus(): boolean;
  /** A data URL, or null when there is nothing to see. */
  capture(format: "png" | "jpeg"): Promise<string | null>;
  close(): void;
  /** Closes it whatever its scripts are busy with, and tells `onGone` why. */
  end(reason: string): void;
  isClosed(): boolean;
  /**
   * It crashed, or was ended: by its owner, for more memory than a view may have, for not
   * answering, or because it "interrupts" whoever works beside it.
   */
  onGone(callback: (reason: string) => void): void;
  onInput(callback: (kind: "mouseDown" | "keyDown") => void): void;
  /** Called for the key without modifiers, and as `escape` says. */
  onEscape(callback: () => void): void;
  /** Where the reader of the content has scrolled to, from its top. */
  onScroll(callback: (top: number) => void): void;
  /** Takes the reader there, once the content is that long. */
  scrollTo(top: number): void;
  /** The content wants to lead elsewhere, in place or in a new window. It never does. */
  onLink(callback: (url: string) => void): void;
  /** The download itself never happens. */
  onDownload(
    callback: (download: { readonly url: string; readonly suggestedName: string }) => void,
  ): void;
}
