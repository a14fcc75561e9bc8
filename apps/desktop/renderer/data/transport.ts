// The pages' way to the core: over the bridge when the page runs in the shell,
// with a clear failure when it doesn't. Calls never reject: whatever goes wrong on
// the road arrives as a failure result like any other.

import type { DesktopBridge, DomainEventListener } from "@orvane/protocol/bridge";
import type { PageCommands, PageQueries } from "@orvane/protocol/core-operations";
import { type CoreFailure, type CoreResult, coreFailure } from "@orvane/protocol/core-protocol";
import { oncePer } from "@orvane/protocol/remembered";
import "./bridge-global.ts";

export interface CoreTransport
  extends Pick<DesktopBridge, "subscribeAndQuery" | "subscribe" | "pushAudio"> {
  query<Name extends keyof PageQueries>(
    name: Name,
    params: PageQueries[Name]["params"],
  ): Promise<CoreResult<PageQueries[Name]["answer"]>>;
  command<Name extends keyof PageCommands>(
    name: Name,
    params: PageCommands[Name]["params"],
    forAccount?: string,
  ): Promise<CoreResult<PageCommands[Name]["answer"]>>;
}

export const BRIDGE_MISSING = "preload_bridge_missing";

const bridgeMissingResult = coreFailure(
  "internal",
  BRIDGE_MISSING,
  "window.orvane preload bridge is not available in this environment.",
);

const nothing = () => undefined;

function getBridge(): DesktopBridge | undefined {
  return typeof window === "undefined" ? undefined : window.orvane;
}

export function hasCoreBridge(): boolean {
  return getBridge() !== undefined;
}

function lostCall(error: unknown): CoreFailure {
  const message = error instanceof Error ? error.message : String(error);
  return coreFailure("internal", "call_failed", message, true);
}

export class CoreBridgeClient implements CoreTransport {
  async query<Name extends keyof PageQueries>(name: Name, params: PageQueries[Name]["params"]) {
    const result = getBridge()?.query(name, params).catch(lostCall) ?? bridgeMissingResult;
    return result as Promise<CoreResult<PageQueries[Name]["answer"]>>;
  }

  async command<Name extends keyof PageCommands>(
    name: Name,
    params: PageCommands[Name]["params"],
    ...whose: [forAccount?: string]
  ) {
    const result =
      getBridge()
        ?.command(name, params, ...whose)
        .catch(lostCall) ?? bridgeMissingResult;
    return result as Promise<CoreResult<PageCommands[Name]["answer"]>>;
  }

  async subscribeAndQuery(
    topics: readonly string[],
    name: string,
    params: unknown,
    listener: DomainEventListener,
  ): Promise<{ result: CoreResult; unsubscribe: () => void }> {
    const bridge = getBridge();
    if (!bridge) return { result: bridgeMissingResult, unsubscribe: nothing };
    return bridge
      .subscribeAndQuery(topics, name, params, listener)
      .catch((error) => ({ result: lostCall(error), unsubscribe: nothing }));
  }

  async subscribe(topics: readonly string[], listener: DomainEventListener): Promise<() => void> {
    return getBridge()?.subscribe(topics, listener) ?? nothing;
  }

  pushAudio(streamId: string, frames: ArrayBuffer): void {
    getBridge()?.pushAudio(streamId, frames);
  }
}

/**
 * What an account's page asks for is done for that account or not at all, also when another one
 * takes the page before the command is on its way.
 */
export function transportFor(account: string, transport: CoreTransport): CoreTransport {
  return {
    query: (name, params) => transport.query(name, params),
    command: (name, params) => transport.command(name, params, account),
    subscribeAndQuery: (...asked) => transport.subscribeAndQuery(...asked),
    subscribe: (...asked) => transport.subscribe(...asked),
    pushAudio: (...sound) => transport.pushAudio(...sound),
  };
}

/** Gives what ends it, also before the core has answered. */
export function listen(
  transport: CoreTransport,
  topics: readonly string[],
  onEvent: DomainEventListener,
): () => void {
  let isOver = false;
  const heard = transport.subscribe(topics, (event) => {
    if (!isOver) onEvent(event);
  });
  heard.catch((error: unknown) => console.warn("[Core] the page hears nothing of", topics, error));
  return () => {
    isOver = true;
    heard.then((end) => end()).catch(() => undefined);
  };
}

/** What a page has one of for its way to the core: made when it is first asked for. */
export const onePerTransport = <Value>(make: (transport: CoreTransport) => Value) => oncePer(make);
