// A window takes a moment to open. What is typed until it has the focus is meant for it, and not for
// whatever is written to in the window that opens it.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import { Signal } from "@orvane/protocol/signal";

export interface OpeningWindow {
  readonly workspaceId: string;
  readonly convStreamId: ConvStreamId;
  /** Resolves once it is in sight, or won't be. */
  readonly shown: Promise<unknown>;
}

export const openingWindows = new Signal<[OpeningWindow]>();
