// A window takes a moment to open. What is typed until it has the focus is meant for it, and not for
// whatever is written to in the window that opens it.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";

export interface OpeningWindow {
  readonly workspaceId: string;
  readonly convStreamId: ConvStreamId;
  /** Resolves once it is in sight, or won't be. */
  readonly shown: Promise<unknown>;
}

type Listener = (window: OpeningWindow) => void;
const listeners = new Set<Listener>();

export function onWindowOpening(listener: Listener): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

export function tellWindowOpening(window: OpeningWindow): void {
  for (const listener of listeners) listener(window);
}
