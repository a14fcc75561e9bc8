// The browser's search goes through everything in the window that could be reached. Whoever looks for
// words in a view means that view: what lies around it is out of reach while the bar has the keys.

import { focusedElement, type Layer } from "./layer.ts";

const LOOK_MS = 50;
const OPENS_WITHIN_MS = 1000;

/**
 * Ends when the person is back in the window, or when it is called off. `around` the view is what
 * has the focus then.
 */
export function searchAlone(layer: Layer, around: HTMLElement | null): () => void {
  const since = performance.now();
  const listening = new AbortController();
  const { signal } = listening;
  let isInBar = false;
  const end = () => {
    if (signal.aborted) return;
    listening.abort();
    clearInterval(timer);
    layer.setAlone(false);
    // What can't be reached loses the focus.
    if (document.activeElement === document.body) around?.focus({ preventScroll: true });
  };
  const look = () => {
    const isHere = document.hasFocus();
    if (isInBar && isHere) end();
    isInBar ||= !isHere;
  };
  const timer = setInterval(look, LOOK_MS);
  // This document hears at once that the person is back, before they press anything in it. A frame
  // that had the focus would hear it instead.
  const focused = focusedElement();
  if (focused instanceof HTMLIFrameElement) focused.blur();
  for (const type of ["focus", "blur"]) addEventListener(type, look, { signal });
  layer.setAlone(true);
  // The mouse comes before it presses anything. It also tells when only the page has moved.
  const onMove = ({ movementX, movementY }: PointerEvent) => {
    if (movementX !== 0 || movementY !== 0) layer.setAlone(false);
  };
  addEventListener("pointermove", onMove, { signal, capture: true });
  document.documentElement.addEventListener("pointerleave", () => layer.setAlone(true), { signal });
  const onKey = (event: KeyboardEvent) => {
    const isTooEarly = !isInBar && performance.now() - since < OPENS_WITHIN_MS;
    if (!isTooEarly) end();
    else if ([...event.key].length === 1) {
      // The bar is about to open. These words are for it, not for a message.
      event.preventDefault();
      event.stopImmediatePropagation();
    }
  };
  addEventListener("keydown", onKey, { signal, capture: true });
  return end;
}
