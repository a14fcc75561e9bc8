// What goes between the shell and the core's thread. Texts and bytes only: records
// would be copied field by field on the thread that drives the windows.

import type { FunctionCall } from "@orvane/protocol/core-messages";
import type { CrashReportConfig } from "./core-host.ts";
import type { NativeCore, NativeCoreModule } from "./core-module.ts";

export interface CoreStart {
  readonly modulePath: string;
  readonly logsDir: string;
  readonly dev: boolean;
  readonly crashReporting: CrashReportConfig | null;
  /** The record for `createCore`, as JSON. */
  readonly config: string;
  /** One number, 1 once the core has closed its store. */
  readonly closed: SharedArrayBuffer;
}

type OwnSteps = "onEvent" | "removeEventListener" | "runStartupMigration";

export type CoreFunctions = Omit<NativeCore, OwnSteps> &
  Required<Pick<NativeCoreModule, "writeLog" | "setCrashUser">>;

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
