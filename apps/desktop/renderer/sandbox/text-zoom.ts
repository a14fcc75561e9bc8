// The zoom of a text that a page draws itself, in the steps in which documents zoom.

import { clampZoom, wheelZoomStep, zoomInStep, zoomOutStep } from "@orvane/core/viewer/zoom-steps";
import type { ZoomStep } from "@orvane/protocol/zoom-keys";

const LEAST = 0.5;
const MOST = 4;

export function zoomText(zoom: number, by: ZoomStep | WheelEvent): number {
  if (by === "reset") return 1;
  if (by === "in") return clampZoom(zoomInStep(zoom), LEAST, MOST);
  if (by === "out") return zoomOutStep(zoom, LEAST);
  return clampZoom(wheelZoomStep(zoom, by.deltaY, by.deltaMode), LEAST, MOST);
}
