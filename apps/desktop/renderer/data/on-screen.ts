// Which conversations stand on this window's screen. What comes there counts as seen, and no notice
// tells of it: so the core hears of each change at once, and not a frame later.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import { type RefObject, useLayoutEffect } from "react";
import { useCoreTransport } from "./core-provider.tsx";
import { type CoreTransport, listen, onePerTransport } from "./transport.ts";

class OnScreen {
  /** Something else may stand in their place. */
  readonly #frames = new Map<Element, ConvStreamId>();
  #told = "";

  readonly #transport: CoreTransport;

  constructor(transport: CoreTransport) {
    this.#transport = transport;
    // A core that was started again is asked for all that pages hold: it is to know this before.
    listen(transport, ["resync"], this.tell);
  }

  add(frame: Element, convStreamId: ConvStreamId): () => void {
    this.#frames.set(frame, convStreamId);
    const observer = new IntersectionObserver(this.#look);
    observer.observe(frame);
    // One takes the place of another in the same step.
    queueMicrotask(this.#look);
    return () => {
      observer.disconnect();
      this.#frames.delete(frame);
      queueMicrotask(this.#look);
    };
  }

  get #inSight(): readonly ConvStreamId[] {
    return [...this.#frames].flatMap(([frame, id]) => (frame.checkVisibility() ? id : []));
  }

  #look = (): void => {
    if (String(this.#inSight) !== this.#told) this.tell();
  };

  tell = (): void => {
    const convStreamIds = this.#inSight;
    this.#told = String(convStreamIds);
    void this.#transport.command("conv.tellInSight", { convStreamIds });
  };
}

export const onScreenOf = onePerTransport((transport) => new OnScreen(transport));

/** Called by whatever draws the messages, with the frame in which they stand. */
export function useOnScreen(frame: RefObject<Element | null>, convStreamId: ConvStreamId): void {
  const onScreen = onScreenOf(useCoreTransport());
  useLayoutEffect(
    () => (frame.current ? onScreen.add(frame.current, convStreamId) : undefined),
    [frame, convStreamId, onScreen],
  );
}
