// How large a slide is painted. Painters count in CSS pixels; the canvas has as many
// pixels of its own as the device needs, or as many as a canvas may have.

import { canvasSize } from "@orvane/core/canvas/canvas-size";
import type { Context2d } from "@orvane/core/canvas/context-2d";
import type { PaintCanvas } from "@orvane/core/canvas/paint-turns";
import type { Size } from "@orvane/core/image/image-limits";
import { defaultDevicePixelRatio } from "@orvane/core/viewer/layout-metrics";

export interface SheetOptions {
  /** CSS pixels; without it as wide as the canvas is shown. */
  readonly width?: number | undefined;
  /** Given together with a width, both are kept as they are. */
  readonly height?: number | undefined;
  readonly dpr?: number | undefined;
}

/** In CSS pixels. */
export interface Sheet extends Size {
  /** Pixels to an EMU. */
  readonly scale: number;
  readonly devicePixels: Size;
  readonly pixelRatio: number;
}

const defaultWidth = 960;

export function layOutSheet(
  canvas: PaintCanvas,
  slideWidth: number,
  slideHeight: number,
  { width, height, dpr = defaultDevicePixelRatio() }: SheetOptions,
): Sheet {
  const shownWidth = "offsetWidth" in canvas ? canvas.offsetWidth : 0;
  const wanted = width ?? (shownWidth || defaultWidth);
  const scale = wanted / slideWidth;
  const size =
    height === undefined
      ? { width: Math.round(wanted), height: Math.round(slideHeight * scale) }
      : { width: wanted, height };
  const devicePixels = canvasSize(size, dpr);
  return { ...size, scale, devicePixels, pixelRatio: devicePixels.width / size.width };
}

export function openCanvas(
  canvas: PaintCanvas,
  { width, devicePixels, pixelRatio }: Sheet,
): Context2d {
  canvas.width = devicePixels.width;
  canvas.height = devicePixels.height;
  if ("style" in canvas) {
    canvas.style.width = `${width}px`;
    canvas.style.display ||= "block";
  }
  const context = canvas.getContext("2d") as Context2d | null;
  if (!context) throw new Error("Could not get 2D context");
  context.scale(pixelRatio, pixelRatio);
  return context;
}
