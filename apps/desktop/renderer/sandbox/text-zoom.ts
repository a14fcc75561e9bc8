// The zoom of a text that a page draws itself, in the steps in which documents zoom.

import { followPinch } from "@orvane/core/viewer/pinch";
import { clampZoom, wheelZoomStep, zoomInStep, zoomOutStep } from "@orvane/core/viewer/zoom-steps";
import type { ZoomStep } from "@orvane/protocol/zoom-keys";

const LEAST = 0.5;
const MOST = 4;

export { followPinch };

/** A number is a factor. */
export function zoomText(zoom: number, by: ZoomStep | WheelEvent | number): number {
  if (typeof by === "number") return clampZoom(zoom * by, LEAST, MOST);
  if (by === "reset") return 1;
  if (by === "in") return clampZoom(zoomInStep(zoom), LEAST, MOST);
  if (by === "out") return zoomOutStep(zoom, LEAST);
  return clampZoom(wheelZoomStep(zoom, by.deltaY, by.deltaMode), LEAST, MOST);
}
