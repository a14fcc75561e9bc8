// How a unit of a document, or an area of it, lies on a canvas: its painters count in the
// CSS pixels of the whole unit, and the canvas has the device's pixels of the area.

import type { Size } from "../image/image-limits.ts";
import { type Affine, multiply, scaling, translation } from "./affine.ts";
import type { Context2d } from "./context-2d.ts";
import type { PaintCanvas } from "./paint-turns.ts";

/** 100 MB. Three or four such canvases are on the page at once. */
const MOST_PIXELS = 25_000_000;
/** Browsers refuse canvases that are much larger. */
const LONGEST_SIDE = 16_384;

/** A part of a unit as it is shown. It counts from the unit's corner, in CSS pixels. */
export interface UnitArea extends Size {
  readonly x: number;
  readonly y: number;
}

export interface CanvasFrame {
  readonly area: UnitArea;
  /** The size of the canvas itself. */
  readonly pixels: Size;
  /** Pixels of the canvas to a CSS pixel; fewer than asked for where they would fill the memory. */
  readonly density: number;
  /** Leads from the unit to the canvas. */
  readonly toPixels: Affine;
}

export function frameCanvas(area: UnitArea, dpr: number): CanvasFrame {
  const { x, y, width, height } = area;
  const shrink = Math.min(
    1,
    LONGEST_SIDE / (Math.max(width, height) * dpr),
    Math.sqrt(MOST_PIXELS / (width * height * dpr * dpr)),
  );
  const pixelsOf = (length: number) => Math.max(1, Math.round(length * dpr * shrink));
  const pixels = { width: pixelsOf(width), height: pixelsOf(height) };
  const density = pixels.width / width;
  const toPixels = multiply(scaling(density, density), translation(-x, -y));
  return { area, pixels, density, toPixels };
}

/** Empties the canvas and gives it the size of the frame; its context draws in CSS pixels. */
export function openCanvas(
  canvas: PaintCanvas,
  { area, pixels, toPixels }: CanvasFrame,
): Context2d {
  canvas.width = pixels.width;
  canvas.height = pixels.height;
  if ("style" in canvas) {
    canvas.style.width = `${area.width}px`;
    canvas.style.display ||= "block";
  }
  const context = canvas.getContext("2d") as Context2d | null;
  if (!context) throw new Error("Could not get 2D context");
  const { a, b, c, d, e, f } = toPixels;
  context.setTransform(a, b, c, d, e, f);
  return context;
}

/** Puts a picture on the canvas that was painted for this frame. */
export function showPicture(canvas: PaintCanvas, frame: CanvasFrame, picture: ImageBitmap): void {
  const context = openCanvas(canvas, frame);
  context.resetTransform();
  context.drawImage(picture, 0, 0);
}
