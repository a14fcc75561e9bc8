// A page in a frame may send messages to the window without an end, or such large ones that the
// window would do nothing but read them.

import { outermostFrame } from "./focus-keeper.ts";

/** No honest page tells so much in a second, or before the window has a moment for something else. */
const MOST_MESSAGES = 1000;
const MOST_READING_MS = 1000;
const SPAN_MS = 1000;

interface Span {
  readonly since: number;
  count: number;
  readingMs: number;
  hasRested: boolean;
}

/**
 * What our own scripts in a frame say comes with a port, which tells it from what the page there
 * says. Nobody listens to a page that `isStrange`, or that is gone.
 */
export function watchFloods(
  stop: (sender: Window) => void,
  isStrange: (sender: Window) => boolean,
): void {
  const heard = new WeakMap<Window, Span>();
  const begin = (sender: Window, since: number): Span => {
    const span = { since, count: 0, readingMs: 0, hasRested: false };
    heard.set(sender, span);
    requestIdleCallback(() => {
      span.hasRested = true;
    });
    return span;
  };
  const hear = (event: MessageEvent) => {
    const { source, timeStamp, ports, isTrusted } = event;
    if (source === window || !isTrusted) return;
    const sender = source && outermostFrame(source as Window);
    const isForNobody = ports.length === 0 && (!sender || isStrange(sender));
    if (isForNobody) event.stopImmediatePropagation();
    if (!sender) return;
    const last = heard.get(sender);
    const isOver = !last || (last.hasRested && timeStamp - last.since > SPAN_MS);
    const span = isOver ? begin(sender, timeStamp) : last;
    span.count += 1;
    if (!isForNobody) span.readingMs += timeToRead(event);
    if (span.count !== MOST_MESSAGES && span.readingMs <= MOST_READING_MS) return;
    event.stopImmediatePropagation();
    stop(sender);
  };
  addEventListener("message", hear, { capture: true });
}

/** The browser takes a message apart when somebody first looks at it. */
function timeToRead(event: MessageEvent): number {
  const start = performance.now();
  void event.data;
  return performance.now() - start;
}
