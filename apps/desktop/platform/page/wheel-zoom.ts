// Whoever turns the wheel over a file with Ctrl held means that file. Left to the browser, the whole
// window would grow.

import type { ZoomStep } from "@orvane/protocol/zoom-keys";

/** Less than a notch of any wheel. A touchpad tells of two fingers in such pixels, too. */
const STEP_PX = 20;

/** Viewers of ours zoom by themselves, and hold the wheel back as they do. */
export function watchWheel(isOfView: () => boolean, zoom: (step: ZoomStep) => void): void {
  let turnedPx = 0;
  const onWheel = (event: WheelEvent) => {
    if (!event.isTrusted || !event.ctrlKey || event.defaultPrevented || !isOfView()) return;
    event.preventDefault();
    turnedPx = Math.sign(turnedPx) === -Math.sign(event.deltaY) ? 0 : turnedPx;
    turnedPx += event.deltaY;
    if (Math.abs(turnedPx) < STEP_PX) return;
    zoom(turnedPx < 0 ? "in" : "out");
    turnedPx = 0;
  };
  addEventListener("wheel", onWheel, { passive: false });
}
