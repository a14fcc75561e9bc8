// The core module: where it is found, and what it offers. It is called in a thread
// of its own and speaks JSON texts.

import { existsSync } from "node:fs";
import { join, resolve } from "node:path";
import type { LogLevel, MediaFetchResult } from "./core-host.ts";

/**
 * Each function is optional, so a caller has to see whether the loaded module has it before
 * calling.
 */
export interface NativeCoreModule {
  initLogging?(logsDir: string, dev: boolean): void;
  initCrashReporting?(dsn: string, release: string, environment: string): void;
  createCore?(config: string): Promise<NativeCore>;
  writeLog?(level: LogLevel, area: string, text: string): void;
  setCrashUser?(userId: string | null): void;
}

/**
 * Media as the module gives it: the bytes may come at once in `body`, or a streamId names them for
 * readMedia and closeMedia. Both are optional, so the type alone doesn't promise either.
 */
export interface NativeMedia extends Omit<MediaFetchResult, "body"> {
  readonly body?: Uint8Array;
  readonly streamId?: string;
}

/**
 * Contexts, arguments and results of query and command cross as texts, so the caller has to write
 * and parse them. Audio and media cross as bytes.
 */
export interface NativeCore {
  /**
   * What this returns is the handle that removeEventListener takes, where the module has that
   * function.
   */
  onEvent(callback: (eventText: string) => void): unknown;
  removeEventListener?(handle: unknown): void;
  runStartupMigration?(): Promise<unknown>;
  query(context: string, name: string, args: string): Promise<string>;
  command(context: string, name: string, args: string): Promise<string>;
  pushAudio(streamId: string, bytes: ArrayBuffer): void;
  readCardHtml(
    account: null,
    convStreamId: string,
    messageId: string,
    blockIdx: number,
  ): Promise<string | null>;
  handleAuthCallback(rawUrl: string): Promise<void>;
  windowClosed(windowId: string): void;
  windowFocused(windowId: string | null): void;
  networkChanged(online: boolean): void;
  powerChanged(awake: boolean): void;
  appActive(active: boolean): void;
  foregrounded(): void;
  notificationOpened(convStreamId: string | null): void;
  setSystemLanguages(tags: readonly string[]): void;
  fetchMedia(
    account: null,
    mediaPath: string,
    range: string | null,
    origin: string,
  ): Promise<NativeMedia>;
  readMedia(streamId: string): Promise<Uint8Array | null>;
  closeMedia(streamId: string): void;
  exportDiagnostics(path: string): Promise<void>;
  debugPanic(): void;
  flushAnalytics(): void;
  /**
   * Ends with a promise, unlike the shutdown of CoreHost, which returns nothing: whoever joins the
   * two has to do the waiting.
   */
  shutdown(): Promise<void>;
}

/**
 * The macOS name carries no processor type, so one file name serves each Mac. Elsewhere both parts
 * count: Linux on x64 gives "desktop-napi.linux-x64.node".
 */
export function nativeCoreFileName(): string {
  return process.platform === "darwin"
    ? "desktop-napi.darwin.node"
    : `desktop-napi.${process.platform}-${process.arch}.node`;
}

export interface ModulePlaces {
  readonly packaged: boolean;
  readonly resourcesDir: string;
  /** Where the shell's own code lies. */
  readonly shellDir: string;
}

/**
 * Answers the path of the first file that exists, or null. It only looks for the file and doesn't
 * load it, so a module that can't be loaded is found all the same.
 */
export function findNativeCoreModule({
  packaged,
  resourcesDir,
  shellDir,
}: ModulePlaces): string | null {
  // A packaged app looks in its resources folder alone. Otherwise the folder relative to the
  // shell's code comes first, and the other two depend on the directory the process was started
  // in.
  const folders = packaged
    ? [resourcesDir]
    : [join(shellDir, "../../resources"), resolve("apps/desktop/resources"), resolve("resources")];
  // The order of the folders decides when several hold the module.
  return folders.map((folder) => join(folder, nativeCoreFileName())).find(existsSync) ?? null;
}
