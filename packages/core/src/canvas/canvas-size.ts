// How a unit of a document, or an area of it, lies on a canvas: its painters count in the
// CSS pixels of the whole unit, and the canvas has the device's pixels of the area.

import type { Size } from "../image/image-limits.ts";
import { nextTask } from "../next-task.ts";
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

/**
 * Paints the canvas anew; the painter draws in the unit's CSS pixels. One that shows pictures
 * gets what was painted as its next.
 */
export function paintCanvas(
  canvas: PaintCanvas,
  frame: CanvasFrame,
  paint: (context: Context2d) => void,
): void {
  fitCanvas(canvas, frame);
  const context = canvas.getContext("2d") as Context2d | null;
  if (context) paintOn(context, frame, paint);
  else showPicture(canvas, frame, paintPicture(frame, paint));
}

/**
 * All pictures are painted on it. Each new one would shape the same words again, and leave
 * twice as much behind.
 */
let surface: OffscreenCanvas | undefined;

export function paintPicture(frame: CanvasFrame, paint: (context: Context2d) => void): ImageBitmap {
  if (!surface || surface.getContext("2d")?.isContextLost()) surface = new OffscreenCanvas(1, 1);
  // This also takes back whatever a painter has set.
  surface.width = frame.pixels.width;
  surface.height = frame.pixels.height;
  try {
    paintOn(surface.getContext("2d"), frame, paint);
    return surface.transferToImageBitmap();
  } finally {
    surface.width = 1;
    surface.height = 1;
  }
}

function paintOn(
  context: Context2d | null,
  { toPixels: { a, b, c, d, e, f } }: CanvasFrame,
  paint: (context: Context2d) => void,
): void {
  if (!context) throw new Error("Could not get 2D context");
  context.setTransform(a, b, c, d, e, f);
  paint(context);
}

/**
 * What a worker has painted for its page. The canvas is of no use afterwards: the browser
 * finishes it at the end of the task, and may ask the page for that, which must not be busy with
 * the picture by then.
 */
export async function takePicture(canvas: OffscreenCanvas): Promise<ImageBitmap> {
  const picture = canvas.transferToImageBitmap();
  canvas.width = 0;
  canvas.height = 0;
  await nextTask();
  return picture;
}

/** The canvas takes over the picture, which was painted for this frame. */
export function showPicture(canvas: PaintCanvas, frame: CanvasFrame, picture: ImageBitmap): void {
  fitCanvas(canvas, frame);
  // To draw it would take the memory of a second one.
  const shown = canvas.getContext("bitmaprenderer") as ImageBitmapRenderingContext | null;
  if (shown) shown.transferFromImageBitmap(picture);
  else {
    (canvas.getContext("2d") as Context2d).drawImage(picture, 0, 0);
    picture.close();
  }
}

/** The canvas shows nothing, and gives back the memory of its picture. */
export function emptyCanvas(canvas: HTMLCanvasElement): void {
  const shown = canvas.getContext("bitmaprenderer");
  if (!shown) {
    canvas.getContext("2d")?.reset();
    return;
  }
  // The browser fills a canvas without a picture with empty pixels, which takes long for many.
  // One that has none at all would keep its picture.
  canvas.width = 1;
  canvas.height = 1;
  shown.transferFromImageBitmap(null);
}

function fitCanvas(canvas: PaintCanvas, { area, pixels }: CanvasFrame): void {
  canvas.width = pixels.width;
  canvas.height = pixels.height;
  if ("style" in canvas) {
    canvas.style.width = `${area.width}px`;
    canvas.style.display ||= "block";
  }
}
