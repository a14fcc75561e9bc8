// A page in a frame may send messages to the window without an end, and the window would do nothing
// but hear them.

import { outermostFrame } from "./focus-keeper.ts";

/** No honest page tells so much in a second, or before the window has a moment for something else. */
const MOST_MESSAGES = 1000;
const SPAN_MS = 1000;

interface Span {
  readonly since: number;
  count: number;
  hasRested: boolean;
}

export function watchFloods(stop: (sender: Window) => void): void {
  const heard = new WeakMap<Window, Span>();
  const begin = (sender: Window, since: number): Span => {
    const span = { since, count: 0, hasRested: false };
    heard.set(sender, span);
    requestIdleCallback(() => {
      span.hasRested = true;
    });
    return span;
  };
  const hear = ({ source, timeStamp }: MessageEvent) => {
    if (!source || source === window) return;
    const sender = outermostFrame(source as Window);
    const last = heard.get(sender);
    const isOver = !last || (last.hasRested && timeStamp - last.since > SPAN_MS);
    const span = isOver ? begin(sender, timeStamp) : last;
    span.count += 1;
    if (span.count === MOST_MESSAGES) stop(sender);
  };
  addEventListener("message", hear, { capture: true });
}
