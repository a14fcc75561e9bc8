// A window takes a moment to open. What is typed until it has the focus is meant for it, and not for
// whatever is written to in the window that opens it.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";

export interface OpeningWindow {
  readonly workspaceId: string;
  readonly convStreamId: ConvStreamId;
  /** Resolves once it is in sight, or won't be. */
  readonly shown: Promise<unknown>;
}

const lockOf = (convStreamId: ConvStreamId) => `words for the window of ${convStreamId}`;

/**
 * The draft belongs to this page until what it then calls with has settled. The browser sees to it that
 * a page that ends holds nothing.
 */
export function holdDraft(convStreamId: ConvStreamId): (saved: Promise<void>) => void {
  const { promise, resolve } = Promise.withResolvers<void>();
  void navigator.locks.request(lockOf(convStreamId), { mode: "shared" }, () => promise);
  return resolve;
}

/** Resolves when the core has all that was written elsewhere for the window that has opened. */
export async function draftHandedOver(convStreamId: ConvStreamId): Promise<void> {
  await navigator.locks.request(lockOf(convStreamId), () => undefined);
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
