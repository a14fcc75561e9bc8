// The thread's side: opens the core, tells its events, and answers calls in the order
// in which they come. What is sent before the core is there waits in the port.

import type { LocalCore } from "@orvane/local-core/core";
import type { CoreNews, ThrownError } from "@orvane/protocol/core-messages";
import {
  type CoreCall,
  type CoreFunctions,
  type CorePort,
  ownBuffers,
  START_ID,
} from "./core-calls.ts";

export type ServedCore = CoreFunctions &
  Pick<LocalCore, "onEvent" | "removeEventListener" | "runStartupMigration">;

/** `closed` holds one number, which becomes 1 once the core has shut down. */
export async function serveCore(
  port: CorePort,
  closed: SharedArrayBuffer,
  open: () => Promise<ServedCore>,
): Promise<void> {
  const tell = (news: CoreNews, bytes?: readonly ArrayBuffer[]) => port.postMessage(news, bytes);
  try {
    const core = await open();
    const eventHandle = core.onEvent((text) => tell({ kind: "event", text }));
    core
      .runStartupMigration()
      .catch((error) => console.error("[Core] the start-up migration failed:", error));
    port.on("message", async ({ id, name, args }: CoreCall) => {
      try {
        if (name === "shutdown") core.removeEventListener(eventHandle);
        const value = await (core[name] as (...given: unknown[]) => unknown)(...args);
        if (name === "shutdown") sayClosed(closed);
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
