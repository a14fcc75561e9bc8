// What the shell loads: the functions of the core module.

import { type CoreConfig, LocalCore } from "./core.ts";

export { initLogging, writeLog } from "./log.ts";

export async function createCore(configText: string): Promise<LocalCore> {
  return new LocalCore(JSON.parse(configText) as CoreConfig);
}

/** Crash reports would go to a service, and there is none. */
export function initCrashReporting(): void {}
export function setCrashUser(): void {}
