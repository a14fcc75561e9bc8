// What goes between the shell and the core's thread. Texts and bytes only: records
// would be copied field by field on the thread that drives the windows.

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

export interface CoreCall<Name extends keyof CoreFunctions = keyof CoreFunctions> {
  /** Null when nobody waits for an answer. */
  readonly id: number | null;
  readonly name: Name;
  readonly args: Readonly<Parameters<CoreFunctions[Name]>>;
}

/** The answer to the start itself has this id. */
export const START_ID = 0;

export type CoreNews =
  | { readonly kind: "event"; readonly text: string }
  | { readonly kind: "answer"; readonly id: number; readonly value: unknown }
  | { readonly kind: "failure"; readonly id: number; readonly error: ThrownError };

/** Copies of errors between threads lose what was added to them. */
export interface ThrownError {
  readonly message: string;
  readonly stack?: string;
  readonly code?: string;
  readonly path?: string;
}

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
