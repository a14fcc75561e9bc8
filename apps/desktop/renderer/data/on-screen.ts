// Which conversations stand on this window's screen. What comes there counts as seen, and no notice
// tells of it: so the core hears of each change at once, and not a frame later.

import type { ConvStreamId } from "@orvane/protocol/conv-stream-id";
import { type RefObject, useLayoutEffect } from "react";
import { useCoreTransport } from "./core-provider.tsx";
import { type CoreTransport, listen, onePerTransport } from "./transport.ts";

class OnScreen {
  readonly #shown = new Map<Element, ConvStreamId>();
  #isChanging = false;

  readonly #transport: CoreTransport;

  constructor(transport: CoreTransport) {
    this.#transport = transport;
    // A core that was started again is asked for all that pages hold: it is to know this before.
    listen(transport, ["resync"], this.tell);
  }

  note(surface: Element, convStreamId: ConvStreamId, isShown: boolean): void {
    if (isShown === this.#shown.has(surface)) return;
    if (isShown) this.#shown.set(surface, convStreamId);
    else this.#shown.delete(surface);
    // One takes the place of another in the same step.
    if (!this.#isChanging) queueMicrotask(this.tell);
    this.#isChanging = true;
  }

  tell = (): void => {
    this.#isChanging = false;
    const convStreamIds = [...this.#shown.values()];
    void this.#transport.command("conv.tellInSight", { convStreamIds });
  };
}

export const onScreenOf = onePerTransport((transport) => new OnScreen(transport));

/** Called by whatever draws the messages, with the frame in which they stand. */
export function useOnScreen(frame: RefObject<Element | null>, convStreamId: ConvStreamId): void {
  const onScreen = onScreenOf(useCoreTransport());
  useLayoutEffect(() => {
    const surface = frame.current;
    if (!surface) return undefined;
    const note = (isShown: boolean) => onScreen.note(surface, convStreamId, isShown);
    note(surface.checkVisibility());
    // It also hears that something else takes the place of the surface.
    const observer = new IntersectionObserver((changes) =>
      note(changes.at(-1)?.isIntersecting === true),
    );
    observer.observe(surface);
    return () => {
      observer.disconnect();
      note(false);
    };
  }, [frame, convStreamId, onScreen]);
}
