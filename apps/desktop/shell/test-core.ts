// Cores for tests: one that does nothing, and one made of a few functions, which is
// reached over a real channel as the one in the thread is: what can't be sent fails too.

import { MessageChannel, type MessagePort } from "node:worker_threads";
import { coreFailure } from "@orvane/protocol/core-protocol";
import type { CorePort } from "./core/core-calls.ts";
import type { CoreHost, CoreHostOptions } from "./core/core-host.ts";
import { openCoreHost } from "./core/open-core-host.ts";
import { type ServedCore, serveCore } from "./core/serve-core.ts";

function coreOptions(change: Partial<CoreHostOptions> = {}): CoreHostOptions {
  return {
    businessDataDir: "/data",
    logsDir: "/logs",
    downloadsDir: "/downloads",
    stage: "dev",
    version: "1.0.0",
    systemLanguages: ["en"],
    crashReporting: null,
    analytics: null,
    onDomainEvent: () => undefined,
    onFailure: () => undefined,
    ...change,
  };
}

const nothing = () => undefined;
const refuse = async () => coreFailure("auth", "signed_out", "Nobody is signed in");

/** Has nothing to say, and does nothing. */
export const silentCore: CoreHost = {
  opened: Promise.resolve(),
  query: refuse,
  command: refuse,
  receiveFile: nothing,
  pushAudio: nothing,
  lookupCardHtml: async () => null,
  completeOAuthCallback: async () => undefined,
  windowClosed: nothing,
  windowFocused: nothing,
  networkChanged: nothing,
  powerChanged: nothing,
  foregrounded: nothing,
  appActive: nothing,
  notificationOpened: nothing,
  setSystemLanguages: nothing,
  fetchMedia: async () => null,
  writeLog: nothing,
  setCrashUser: nothing,
  exportDiagnostics: async () => undefined,
  debugPanic: async () => undefined,
  flushAnalytics: nothing,
  shutdown: nothing,
};

/** `kill` ends the thread as a fault in it would. */
export async function openTestCore(
  functions: Partial<ServedCore>,
  change: Partial<CoreHostOptions> = {},
): Promise<CoreHost & { kill(error: Error): void }> {
  let kill = (_error: Error) => {};
  const served = { onEvent: () => 1, runStartupMigration: async () => undefined, ...functions };
  const core = openCoreHost(coreOptions(change), ({ closed }, onDeath) => {
    const { port1, port2 } = new MessageChannel();
    const asPort = (port: MessagePort) => port as unknown as CorePort;
    void serveCore(asPort(port2), closed, async () => served as ServedCore);
    port1.unref();
    kill = (error) => {
      port1.close();
      onDeath(error);
    };
    return asPort(port1);
  });
  await core.opened;
  return { ...core, kill: (error) => kill(error) };
}
