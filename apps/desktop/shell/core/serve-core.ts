// The thread's side: creates the core, tells its events, and answers calls in the
// order in which they come. What is sent before the core is there waits in the port.

import type { CoreNews, ThrownError } from "@orvane/protocol/core-messages";
import {
  type CoreCall,
  type CorePort,
  type CoreStart,
  ownBuffers,
  START_ID,
} from "./core-calls.ts";
import type { NativeCore, NativeCoreModule } from "./core-module.ts";

export async function serveCore(
  port: CorePort,
  start: CoreStart,
  load: (path: string) => NativeCoreModule,
): Promise<void> {
  const tell = (news: CoreNews, bytes?: readonly ArrayBuffer[]) => port.postMessage(news, bytes);
  try {
    const module = load(start.modulePath);
    const core = await createCore(module, start);
    const eventHandle = core.onEvent((text) => tell({ kind: "event", text }));
    core
      .runStartupMigration?.()
      .catch((error) => console.error("[Core] the start-up migration failed:", error));
    port.on("message", async ({ id, name, args }: CoreCall) => {
      try {
        if (name === "shutdown") core.removeEventListener?.(eventHandle);
        const value = await run(core, module, name, args);
        if (name === "shutdown") sayClosed(start.closed);
        if (id !== null) tell({ kind: "answer", id, value }, ownBuffers(value));
      } catch (error) {
        if (id !== null) tell({ kind: "failure", id, error: thrown(error) });
        else console.error(`[Core] ${name} failed:`, error);
      }
    });
    tell({ kind: "answer", id: START_ID, value: null });
  } catch (error) {
    tell({ kind: "failure", id: START_ID, error: thrown(error) });
  }
}

async function createCore(
  module: NativeCoreModule,
  { logsDir, dev, crashReporting, config, modulePath }: CoreStart,
): Promise<NativeCore> {
  try {
    module.initLogging?.(logsDir, dev);
  } catch (error) {
    console.warn("[Main] the log file could not be opened; logging to the console only:", error);
  }
  if (crashReporting) {
    const { dsn, release, environment } = crashReporting;
    module.initCrashReporting?.(dsn, release, environment);
  }
  if (!module.createCore) throw new Error(`desktop-napi at ${modulePath} exports no createCore`);
  return module.createCore(config);
}

function run(
  core: NativeCore,
  module: NativeCoreModule,
  name: CoreCall["name"],
  args: readonly unknown[],
): unknown {
  const owner = name === "writeLog" || name === "setCrashUser" ? module : core;
  const called = (owner as Readonly<Record<string, unknown>>)[name];
  return typeof called === "function" ? called.apply(owner, args) : undefined;
}

function sayClosed(closed: SharedArrayBuffer): void {
  const flag = new Int32Array(closed);
  Atomics.store(flag, 0, 1);
  Atomics.notify(flag, 0);
}

function thrown(error: unknown): ThrownError {
  if (!(error instanceof Error)) return { message: String(error) };
  const { message, stack, code, path } = error as NodeJS.ErrnoException;
  return { message, ...(stack && { stack }), ...(code && { code }), ...(path && { path }) };
}
