// Finds the core module, starts it and speaks its JSON.

import { existsSync } from "node:fs";
import { createRequire } from "node:module";
import { join, resolve } from "node:path";
import type { CallerContext, CoreResult, DomainEvent } from "@orvane/protocol/core-protocol";
import type { CoreHost, CoreHostOptions, MediaFetchResult, MediaRequest } from "./core-host.ts";

/**
 * What the loaded addon may export. Every function is optional, but startNativeCore refuses a
 * module without createCore; the others are skipped when absent.
 */
export interface NativeCoreModule {
  initLogging?(logsDir: string, dev: boolean): void;
  initCrashReporting?(dsn: string, release: string, environment: string): void;
  createCore?(config: string): Promise<NativeCore>;
  writeLog?(level: string, area: string, text: string): void;
  setCrashUser?(userId: string | null): void;
}

/**
 * The content comes either whole in body or in pieces under streamId, which readMedia and
 * closeMedia take.
 */
interface NativeMedia extends Omit<MediaFetchResult, "body"> {
  readonly body?: Uint8Array;
  readonly streamId?: string;
}

export interface NativeCore {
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
  shutdown(): Promise<void>;
}

/**
 * On macOS the name leaves out the processor, so one file name serves each architecture there;
 * elsewhere it is part of the name, as in desktop-napi.linux-x64.node.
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
 * Gives the first existing candidate, or null, which createNativeCore turns into an error.
 */
export function findNativeCoreModule({
  packaged,
  resourcesDir,
  shellDir,
}: ModulePlaces): string | null {
  // A packaged application looks in its resources folder alone. In development the order decides
  // which copy wins: beside the shell's code first, then two places relative to the working
  // directory.
  const folders = packaged
    ? [resourcesDir]
    : [join(shellDir, "../../resources"), resolve("apps/desktop/resources"), resolve("resources")];
  return folders.map((folder) => join(folder, nativeCoreFileName())).find(existsSync) ?? null;
}

/**
 * An ES module has no require of its own, and a .node addon is loaded through one.
 */
const requireModule = createRequire(import.meta.url);

export async function createNativeCore(
  options: CoreHostOptions,
  path: string | null,
): Promise<CoreHost> {
  if (path === null) throw new Error("desktop-napi binary not found");
  return startNativeCore(options, requireModule(path) as NativeCoreModule, path);
}

/**
 * Takes the module ready loaded, so it can be started without a binary on disk; path serves the
 * error text alone. Logging and crash reporting are set up before createCore, so both are in place
 * while the core is being created.
 */
export async function startNativeCore(
  options: CoreHostOptions,
  module: NativeCoreModule,
  path: string,
): Promise<CoreHost> {
  try {
    module.initLogging?.(options.logsDir, !options.packaged);
  } catch (error) {
    console.warn("[Main] the log file could not be opened; logging to the console only:", error);
  }
  if (options.crashReporting) {
    const { dsn, release, environment } = options.crashReporting;
    module.initCrashReporting?.(dsn, release, environment);
  }
  // Thrown inside an async function, so the caller sees a rejected promise.
  if (!module.createCore) throw new Error(`desktop-napi at ${path} exports no createCore`);
  const core = await module.createCore(configText(options));
  const eventHandle = core.onEvent((text) => {
    const event = readEvent(text);
    if (!event) return;
    // A listener that throws is logged here, so its error does not travel back into the addon's
    // callback.
    try {
      options.onDomainEvent(event);
    } catch (error) {
      console.error("[Main] an event of the core was not handled:", event.kind, error);
    }
  });
  // Not awaited: the host is returned while the migration may still be running, and a failure is
  // logged without stopping the core. When the addon has no migration, the optional call skips the
  // catch as well.
  core
    .runStartupMigration?.()
    .catch((error) => console.error("[Main] the start-up migration failed:", error));
  return wrapCore(core, module, eventHandle);
}

/**
 * The data folder goes in under the key v2DataDir. The log folder and crash settings are left out,
 * as startNativeCore hands those to the module itself.
 */
function configText(options: CoreHostOptions): string {
  return JSON.stringify({
    v2DataDir: options.businessDataDir,
    stage: options.stage,
    version: options.version,
    build: 100,
    inMemory: false,
    systemLanguages: options.systemLanguages,
    analytics: options.analytics,
  });
}

/**
 * Empty or malformed text gives undefined, and the caller drops the event without a log line.
 */
function readEvent(text: string): DomainEvent | undefined {
  if (text === "") return undefined;
  try {
    return JSON.parse(text) as DomainEvent;
  } catch {
    return undefined;
  }
}

/**
 * Fits the addon to CoreHost: objects become JSON text or positional arguments, and log lines and
 * the crash user go to the module instead of the core it created.
 */
function wrapCore(core: NativeCore, module: NativeCoreModule, eventHandle: unknown): CoreHost {
  // Builds both query and command. Left-out or null arguments are sent as "{}", because
  // JSON.stringify(undefined) would give undefined instead of text. An answer that is not JSON
  // rejects the call.
  const call =
    (kind: "query" | "command") =>
    async (context: CallerContext, name: string, args?: unknown): Promise<CoreResult> =>
      JSON.parse(await core[kind](JSON.stringify(context), name, JSON.stringify(args ?? {})));
  return {
    query: call("query"),
    command: call("command"),
    pushAudio: (streamId, bytes) => core.pushAudio(streamId, bytes),
    lookupCardHtml: ({ convStreamId, messageId, blockIdx }) =>
      core.readCardHtml(null, convStreamId, messageId, blockIdx),
    completeOAuthCallback: ({ rawUrl }) => core.handleAuthCallback(rawUrl),
    windowClosed: (windowId) => core.windowClosed(windowId),
    windowFocused: (windowId) => core.windowFocused(windowId),
    networkChanged: (online) => core.networkChanged(online),
    powerChanged: (awake) => core.powerChanged(awake),
    foregrounded: () => core.foregrounded(),
    appActive: (active) => core.appActive(active),
    notificationOpened: (convStreamId) => core.notificationOpened(convStreamId),
    setSystemLanguages: (tags) => core.setSystemLanguages(tags),
    fetchMedia: (request) => fetchMedia(core, request),
    writeLog: (level, area, text) => module.writeLog?.(level, area, text),
    setCrashUser: (userId) => module.setCrashUser?.(userId),
    exportDiagnostics: (path) => core.exportDiagnostics(path),
    debugPanic: () => core.debugPanic(),
    flushAnalytics: () => core.flushAnalytics(),
    shutdown() {
      // The listener is removed first, so that the core no longer calls it while shutting down.
      core.removeEventListener?.(eventHandle);
      return core.shutdown();
    },
  };
}

async function fetchMedia(
  core: NativeCore,
  { mediaPath, range, origin }: MediaRequest,
): Promise<MediaFetchResult | null> {
  try {
    // Takes streamId and body out of the answer; the rest is passed on unchanged as facts.
    const { streamId, body, ...facts } = await core.fetchMedia(null, mediaPath, range, origin);
    // A stream id wins over a body, and with neither the body is empty. Reads happen later,
    // outside this try: one that fails breaks the stream instead of giving null.
    return { ...facts, body: streamId ? mediaStream(core, streamId) : (body ?? new Uint8Array()) };
  } catch (error) {
    console.warn(
      "[Orvane Main] media /_media/* failed:",
      error instanceof Error ? error.message : error,
    );
    return null;
  }
}

/** One chunk a pull, so that a slow reader holds no more than one. */
function mediaStream(core: NativeCore, streamId: string): ReadableStream<Uint8Array> {
  // With the default mark of 1 the stream would fetch a chunk before anybody reads; at 0 a pull
  // waits for a read.
  return new ReadableStream(
    {
      async pull(controller) {
        const chunk = await core.readMedia(streamId);
        // Null ends the stream. An empty chunk is still an object, so it does not count as the
        // end.
        if (chunk) controller.enqueue(chunk);
        else controller.close();
      },
      // Runs when a reader gives up early. After the closing null there is nothing left to cancel,
      // so closeMedia is not called.
      cancel: () => core.closeMedia(streamId),
    },
    { highWaterMark: 0 },
  );
}
