// How large a slide is painted, and what of it.

import { type CanvasFrame, frameCanvas, type UnitArea } from "@orvane/core/canvas/canvas-size";
import type { PaintCanvas } from "@orvane/core/canvas/paint-turns";
import type { Size } from "@orvane/core/image/image-limits";
import { defaultDevicePixelRatio } from "@orvane/core/viewer/layout-metrics";

export interface SheetOptions {
  /** CSS pixels; without it as wide as the canvas is shown. */
  readonly width?: number | undefined;
  /** Given together with a width, both are kept as they are. */
  readonly height?: number | undefined;
  readonly dpr?: number | undefined;
  /** What the canvas shows; by default the whole slide. */
  readonly area?: UnitArea | undefined;
}

/** The size of a slide or master as it is painted, in CSS pixels. */
export interface PaintedSize extends Size {
  /** Pixels to an EMU. */
  readonly scale: number;
  readonly frame: CanvasFrame;
}

const DEFAULT_WIDTH = 960;

export function layOutSheet(
  canvas: PaintCanvas,
  slideWidth: number,
  slideHeight: number,
  { width, height, dpr = defaultDevicePixelRatio(), area }: SheetOptions,
): PaintedSize {
  const shownWidth = "offsetWidth" in canvas ? canvas.offsetWidth : 0;
  const wanted = width ?? (shownWidth || DEFAULT_WIDTH);
  const scale = wanted / slideWidth;
  const size =
    height === undefined
      ? { width: Math.round(wanted), height: Math.round(slideHeight * scale) }
      : { width: wanted, height };
  return { ...size, scale, frame: frameCanvas(area ?? { x: 0, y: 0, ...size }, dpr) };
}
