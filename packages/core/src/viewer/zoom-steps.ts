// Zoom arithmetic. Zoom 1 is a unit's natural size.

const ZOOM_STEP = 1.25;
/** Pixels to a factor of e: the measure in which browsers report a pinch on a touchpad. */
const PINCH_TRAVEL = 100;

export function clampZoom(zoom: number, min: number, max: number): number {
  return Math.min(Math.max(zoom, min), max);
}

export function zoomInStep(zoom: number): number {
  return zoom * ZOOM_STEP;
}

export function zoomOutStep(zoom: number, minimum = 0): number {
  return Math.max(zoom / ZOOM_STEP, minimum);
}

/** Follows a pinch exactly. Each notch of a wheel, however it is counted, is a step. */
export function wheelZoomStep(zoom: number, delta: number, deltaMode: number): number {
  const travel = deltaMode === 0 ? delta / PINCH_TRAVEL : delta;
  return zoom * clampZoom(Math.exp(-travel), 1 / ZOOM_STEP, ZOOM_STEP);
}

export type ZoomFit = "width" | "page";

export interface ContentSize {
  readonly contentWidth: number;
  readonly contentHeight: number;
}

export interface FitSizes extends ContentSize {
  readonly containerWidth: number;
  readonly containerHeight: number;
}

/** 0 while one of the sizes is unknown. */
export function fitZoom(sizes: FitSizes, fit: ZoomFit): number {
  const { contentWidth, contentHeight, containerWidth, containerHeight } = sizes;
  const across = contentWidth > 0 ? containerWidth / contentWidth : 0;
  if (fit === "width") return across;
  return Math.min(across, contentHeight > 0 ? containerHeight / contentHeight : 0);
}

/** The scroll position that keeps what lies under `anchorX` where it is. */
export function anchorScrollLeft(
  scrollLeft: number,
  anchorX: number,
  oldZoom: number,
  newZoom: number,
  { maxScroll }: { readonly maxScroll: number },
): number {
  const contentX = (scrollLeft + anchorX) * (newZoom / oldZoom);
  return Math.min(Math.max(contentX - anchorX, 0), maxScroll);
}
