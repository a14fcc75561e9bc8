// A page in a frame may send messages to the window without an end, or such large ones that the
// window would do nothing but read them.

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

/** Nobody listens to a page that `isStrange`, or that is gone. */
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
    const { source, timeStamp, isTrusted } = event;
    if (source === window || !isTrusted) return;
    const sender = source && outermostFrame(source as Window);
    const isForNobody = !sender || isStrange(sender);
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

/** Frames in it belong to it. One that was taken away has no parent any more. */
function outermostFrame(inner: Window): Window {
  let outermost = inner;
  while (outermost.parent && outermost.parent !== window && outermost.parent !== outermost)
    outermost = outermost.parent;
  return outermost;
}

/** The browser takes a message apart when somebody first looks at it. */
function timeToRead(event: MessageEvent): number {
  const start = performance.now();
  void event.data;
  return performance.now() - start;
}
