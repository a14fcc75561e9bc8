// What goes between the shell and the core's thread. Texts and bytes only: records
// would be copied field by field on the thread that drives the windows.

import type { LocalCore } from "@orvane/local-core/core";
import type { CoreConfig } from "@orvane/local-core/core-base";
import type { FunctionCall } from "@orvane/protocol/core-messages";
import type { CrashReportConfig, LogLevel } from "./core-host.ts";

export interface CoreStart {
  readonly logsDir: string;
  readonly crashReporting: CrashReportConfig | null;
  readonly config: CoreConfig;
  /** One number, 1 once the core has closed its store. */
  readonly closed: SharedArrayBuffer;
}

export type CoreFunctions = Pick<
  LocalCore,
  | "query"
  | "command"
  | "receiveFile"
  | "pushAudio"
  | "readCardHtml"
  | "handleAuthCallback"
  | "windowClosed"
  | "windowFocused"
  | "networkChanged"
  | "powerChanged"
  | "appActive"
  | "foregrounded"
  | "notificationOpened"
  | "setSystemLanguages"
  | "fetchMedia"
  | "readMedia"
  | "closeMedia"
  | "keepCopy"
  | "exportDiagnostics"
  | "debugPanic"
  | "flushAnalytics"
  | "shutdown"
> & {
  writeLog(level: LogLevel, area: string, text: string): void;
  setCrashUser(userId: string | null): void;
};

export type CoreCall<Name extends keyof CoreFunctions = keyof CoreFunctions> = FunctionCall<
  CoreFunctions,
  Name
>;

/** The answer to the start itself has this id. */
export const START_ID = 0;

/** A worker, its parent, or one end of a channel. */
export interface CorePort {
  postMessage(message: unknown, transfer?: readonly ArrayBuffer[]): void;
  on(event: "message", listener: (message: never) => void): unknown;
}

/** Bytes move instead of being copied, unless others share their buffer. */
export function ownBuffers(value: unknown): ArrayBuffer[] {
  if (!(value instanceof Uint8Array) || !(value.buffer instanceof ArrayBuffer)) return [];
  return value.byteLength === value.buffer.byteLength ? [value.buffer] : [];
}
