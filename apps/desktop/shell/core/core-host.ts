// The one object through which the shell talks to the core.

import type { CoreConfig } from "@orvane/local-core/core-base";
import type { DomainEvent } from "@orvane/protocol/core-events";
import type { CallerContext, CoreResult } from "@orvane/protocol/core-protocol";
import type { Stage } from "../start/identity.ts";

export interface CoreHostOptions {
  readonly businessDataDir: string;
  readonly logsDir: string;
  readonly downloadsDir: string;
  readonly stage: Stage;
  readonly version: string;
  /** Most preferred first. */
  readonly systemLanguages: readonly string[];
  readonly crashReporting: CrashReportConfig | null;
  readonly analytics: "production" | "development" | null;
  readonly failedTry?: CoreConfig["failedTry"];
  readonly onDomainEvent: (event: DomainEvent) => void;
  /** The core died. Unless it is over, another takes its place. */
  readonly onFailure: (error: Error, isOver: boolean) => void;
}

export interface CrashReportConfig {
  readonly dsn: string;
  readonly release: string;
  readonly environment: string;
}

export interface CoreHost {
  /** Settles with the core's store. Whatever the core is asked before waits for it. */
  readonly opened: Promise<void>;
  query(context: CallerContext, name: string, args?: unknown): Promise<CoreResult>;
  command(context: CallerContext, name: string, args?: unknown): Promise<CoreResult>;
  /** The bytes of a file that a page has named before. Null: they never came whole. */
  receiveFile(name: string, bytes: Uint8Array | null): void;
  pushAudio(streamId: string, bytes: ArrayBuffer): void;
  lookupCardHtml(card: CardAddress): Promise<string | null>;
  completeOAuthCallback(link: { rawUrl: string; code: string; state: string }): Promise<void>;
  windowClosed(windowId: string): void;
  /** Null while no window has the focus or the screen is locked. */
  windowFocused(windowId: string | null): void;
  networkChanged(online: boolean): void;
  powerChanged(awake: boolean): void;
  foregrounded(): void;
  appActive(active: boolean): void;
  notificationOpened(convStreamId: string | null, accountKey?: string): void;
  setSystemLanguages(tags: readonly string[]): void;
  fetchMedia(request: MediaRequest): Promise<MediaFetchResult | null>;
  writeLog(level: LogLevel, area: "main" | "renderer", text: string): void;
  setCrashUser(userId: string | null): void;
  exportDiagnostics(path: string): Promise<void>;
  debugPanic(): Promise<void>;
  flushAnalytics(): void;
  /** Returns when all that was written is safe: the last thing that a process does. */
  shutdown(): void;
}

export type LogLevel = "error" | "warn" | "info" | "debug";

export interface CardAddress {
  readonly convStreamId: string;
  readonly messageId: string;
  readonly blockIdx: number;
}

export interface MediaRequest {
  /** Begins "/_media/", with its query. */
  readonly mediaPath: string;
  /** The Range header. */
  readonly range: string | null;
  readonly origin: string;
}

export interface MediaFetchResult {
  readonly status: number;
  readonly contentType: string;
  readonly contentRange?: string;
  readonly acceptRanges?: string;
  readonly contentLength?: number;
  readonly body: Uint8Array | ReadableStream<Uint8Array>;
  /** For whoever makes a copy of the width that was asked for. It serves all who ask for the same. */
  readonly keepCopy?: (bytes: Uint8Array) => Promise<void>;
}
