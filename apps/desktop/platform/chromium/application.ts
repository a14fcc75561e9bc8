// The application around its windows: who it is, that there is only one of it, and
// how it ends.

import { homedir, tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { Signal } from "@orvane/protocol/signal";
import { downloadsFolder } from "../desktop/downloads-folder.ts";
import { registerLinkScheme } from "../desktop/link-scheme.ts";
import type { App, AppPaths, HostWindow, Page } from "../host.ts";
import { type InstanceLock, takeInstanceLock } from "../instance-lock.ts";
import type { ChromiumHostOptions } from "./chromium-host.ts";
import type { LastingBrowser } from "./lasting-browser.ts";
import { hasDisplay, regionalFormat, systemLanguages } from "./system.ts";

/** A browser that takes longer to end has lost its way. */
const LEAVE_MS = 3000;

/**
 * Joins what the rest asks of an application to the browser that shows its windows. The signals
 * are public so that other code can fire them, while listeners come in through the on… members at
 * the end.
 */
export class Application implements App {
  readonly os =
    process.platform === "darwin" ? "macos" : process.platform === "win32" ? "windows" : "linux";
  readonly arch = process.arch;
  readonly packaged: boolean;
  readonly icon: string;
  readonly version: string;
  readonly argv: readonly string[];
  readonly paths: AppPaths;
  /**
   * These values hold until setIdentity replaces them.
   */
  id = "app.orvane";
  name = "Orvane";
  pageDataDir = join(tmpdir(), "orvane");
  pageLanguage: string | undefined;
  /**
   * Field initialisers run from top to bottom, so this has to stay below pageDataDir.
   */
  #userDataDir = this.pageDataDir;
  #quitting = false;
  #lock: InstanceLock | undefined;

  readonly beforeQuit = new Signal();
  readonly activated = new Signal();
  readonly windowFocus = new Signal<[HostWindow]>();
  readonly windowBlur = new Signal<[HostWindow]>();
  readonly pageCreated = new Signal<[Page]>();

  readonly #options: ChromiumHostOptions;
  readonly #browser: LastingBrowser;

  constructor(options: ChromiumHostOptions, browser: LastingBrowser) {
    this.#options = options;
    this.#browser = browser;
    this.packaged = options.packaged;
    this.icon = options.icon;
    this.version = options.version;
    this.argv = options.argv;
    this.paths = {
      appData: appDataFolder(),
      home: homedir(),
      temp: tmpdir(),
      downloads: downloadsFolder(homedir(), appDataFolder()),
      resources: options.resources,
      executable: process.execPath,
    };
  }

  /**
   * Belongs before takeInstanceLock and registerLinkScheme, which read the folder, the id and the
   * name at the moment of their call.
   */
  setIdentity(identity: Parameters<App["setIdentity"]>[0]): void {
    const { id, name, userDataDir, pageDataDir } = identity;
    this.id = id;
    this.name = name;
    this.#userDataDir = userDataDir;
    this.pageDataDir = pageDataDir;
  }

  setPageLanguage(tag: string): void {
    this.pageLanguage = tag;
  }

  /**
   * False means that no lock was got, and this process should not go on as the application. The
   * lock is kept for quit to close.
   */
  async takeInstanceLock(onOther: (argv: readonly string[]) => void): Promise<boolean> {
    // Three folders up lies what the person started: a source tree, or what was installed.
    const folder = join(this.#options.resources, "..", "..", "..");
    const self = { folder, hasDisplay: hasDisplay() };
    this.#lock = await takeInstanceLock(this.#userDataDir, this.argv, onOther, self);
    return this.#lock !== undefined;
  }

  registerLinkScheme(scheme: string): void {
    // Somebody's own service may have a certificate that only they know.
    const { NODE_EXTRA_CA_CERTS: authorities } = process.env;
    // Runs on without being awaited, and a failure is only a warning. The path of the certificates
    // is made absolute, because a link may start the application from another working folder.
    // Without a starter, the command is the runtime and its script.
    registerLinkScheme({
      scheme,
      applicationId: this.id,
      applicationName: this.name,
      command: this.#options.starter ? [this.#options.starter] : process.argv.slice(0, 2),
      env: {
        ORVANE_CHROMIUM: this.#options.executable,
        ...(authorities && { NODE_EXTRA_CA_CERTS: resolve(authorities) }),
      },
      icon: this.icon,
      folder: this.#userDataDir,
    }).catch((error) => console.warn("[Main] links won't find the application:", error));
  }

  async whenReady(): Promise<void> {
    await this.#browser.started();
  }

  setBadge(badgeLabel: string): void {
    if (this.os !== "macos") return;
    this.#browser
      .started()
      .then(({ connection }) => connection.browser.call("Browser.setDockTile", { badgeLabel }))
      .catch((error) => console.warn("[Main] the Dock shows no count:", error));
  }

  systemLanguages = systemLanguages;
  regionalFormat = regionalFormat;

  /**
   * A second call does nothing. The lock goes first, before listeners run and the browser leaves.
   * The timer is set before the wait for the browser, so that one which hangs can't hold up the
   * end; whichever comes first exits with 0, even if leaving fails.
   */
  readonly quit = (): void => {
    if (this.#quitting) return;
    this.#quitting = true;
    this.#lock?.close();
    this.beforeQuit.fire();
    const end = () => this.exit(0);
    setTimeout(end, LEAVE_MS).unref();
    this.#browser.leave().then(end, end);
  };

  exit(code: number): never {
    return (this.#options.end ?? process.exit)(code);
  }

  /**
   * Reads the browser only when called: initialisers run before the constructor's body, when
   * #browser is not set yet.
   */
  onBrowserLost = (callback: (isOver: boolean) => void) => void this.#browser.lost.on(callback);
  /**
   * These hand out each signal's own function, which is then called on the application, so it has
   * to work without its signal as this.
   */
  onBeforeQuit = this.beforeQuit.on;
  onActivate = this.activated.on;
  onWindowFocus = this.windowFocus.on;
  onWindowBlur = this.windowBlur.on;
  onPageCreated = this.pageCreated.on;
}

/**
 * An XDG_CONFIG_HOME that is set but empty counts as unset, and the folder is then .config in the
 * home folder.
 */
function appDataFolder(): string {
  const { APPDATA, XDG_CONFIG_HOME } = process.env;
  switch (process.platform) {
    case "darwin":
      return join(homedir(), "Library", "Application Support");
    case "win32":
      return APPDATA ?? join(homedir(), "AppData", "Roaming");
    default:
      return XDG_CONFIG_HOME || join(homedir(), ".config");
  }
}
