// The pages' way to the core: over the bridge when the page runs in the shell,
// with a clear failure when it doesn't. Calls never reject: whatever goes wrong on
// the road arrives as a failure result like any other.

import type { DesktopBridge, DomainEventListener } from "@orvane/protocol/bridge";
import { type CoreResult, coreFailure } from "@orvane/protocol/core-protocol";
import "./bridge-global.ts";

export type CoreTransport = Pick<
  DesktopBridge,
  "query" | "subscribeAndQuery" | "command" | "subscribe" | "pushAudio"
>;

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

function lostCall(error: unknown): CoreResult {
  const message = error instanceof Error ? error.message : String(error);
  return coreFailure("internal", "call_failed", message, true);
}

export class CoreBridgeClient implements CoreTransport {
  async query(name: string, params?: unknown): Promise<CoreResult> {
    return getBridge()?.query(name, params).catch(lostCall) ?? bridgeMissingResult;
  }

  async command(name: string, params?: unknown): Promise<CoreResult> {
    return getBridge()?.command(name, params).catch(lostCall) ?? bridgeMissingResult;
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
