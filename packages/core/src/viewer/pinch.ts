// Two fingers on a screen, which zoom what lies under them. The page has to keep the browser from
// zooming the whole window by them: see `touch-action`.

export interface Pinch {
  /** How much farther apart the fingers are than a moment ago. */
  readonly ratio: number;
  /** The middle between them, and how far it has moved, in CSS pixels of the window. */
  readonly x: number;
  readonly y: number;
  readonly movedX: number;
  readonly movedY: number;
}

export function followPinch(
  element: HTMLElement,
  onPinch: (pinch: Pinch) => void,
  signal = new AbortController().signal,
): void {
  let last: ReturnType<typeof fingersOf>;
  const start = (event: TouchEvent) => {
    last = fingersOf(event);
  };
  const move = (event: TouchEvent) => {
    const fingers = fingersOf(event);
    if (!fingers || !last) return;
    // The browser would scroll, and then tells no more of the fingers.
    event.preventDefault();
    const { x, y, apart } = fingers;
    onPinch({ ratio: apart / last.apart, x, y, movedX: x - last.x, movedY: y - last.y });
    last = fingers;
  };
  element.addEventListener("touchstart", start, { signal, passive: true });
  element.addEventListener("touchmove", move, { signal, passive: false });
  for (const end of ["touchend", "touchcancel"] as const)
    element.addEventListener(end, start, { signal, passive: true });
}

function fingersOf({ touches }: TouchEvent) {
  const [one, other] = touches;
  if (!one || !other || touches.length > 2) return undefined;
  const apart = Math.hypot(one.clientX - other.clientX, one.clientY - other.clientY);
  const x = (one.clientX + other.clientX) / 2;
  const y = (one.clientY + other.clientY) / 2;
  return { x, y, apart: Math.max(1, apart) };
}
