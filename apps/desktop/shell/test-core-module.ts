// A core made of a few functions, reached over a real channel as the one in the
// thread is: what can't be sent fails here too.

import { MessageChannel, type MessagePort } from "node:worker_threads";
import type { CorePort } from "./core/core-calls.ts";
import type { CoreHost, CoreHostOptions } from "./core/core-host.ts";
import type { NativeCore } from "./core/core-module.ts";
import { createNativeCore } from "./core/native-core.ts";
import { serveCore } from "./core/serve-core.ts";

export function coreOptions(change: Partial<CoreHostOptions> = {}): CoreHostOptions {
  return {
    businessDataDir: "/data",
    logsDir: "/logs",
    stage: "dev",
    version: "1.0.0",
    packaged: false,
    systemLanguages: ["en"],
    crashReporting: null,
    analytics: null,
    onDomainEvent: () => undefined,
    onFailure: () => undefined,
    ...change,
  };
}

/** `kill` ends the thread as a fault in it would. */
export async function openTestCore(
  functions: Partial<NativeCore>,
  change: Partial<CoreHostOptions> = {},
): Promise<CoreHost & { kill(error: Error): void }> {
  let kill = (_error: Error) => {};
  const createCore = async () => ({ onEvent: () => 1, ...functions }) as NativeCore;
  const core = await createNativeCore(coreOptions(change), "test", (start, onDeath) => {
    const { port1, port2 } = new MessageChannel();
    const asPort = (port: MessagePort) => port as unknown as CorePort;
    void serveCore(asPort(port2), start, () => ({ createCore }));
    port1.unref();
    kill = (error) => {
      port1.close();
      onDeath(error);
    };
    return asPort(port1);
  });
  return { ...core, kill: (error) => kill(error) };
}
