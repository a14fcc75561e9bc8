// Content that is there but cannot be shown, for want of a decoder or a typesetter, or
// because it is damaged: the failure that says so, and the box that stands in its place.

import { type Context2d, clipToRect } from "../canvas/context-2d.ts";
import type { Rect } from "../drawingml/drawing-records.ts";
import { applyHostTransform, type ImagePaintOptions } from "./draw-cropped-image.ts";

export type UnavailableFormat = "tiff" | "pict" | "wmf" | "emf";

/** "picture" for one that is damaged, or too large to be shown. */
export type UnavailablePicture = UnavailableFormat | "picture";

export class ImageFormatUnavailableError extends Error {
  override readonly name = "ImageFormatUnavailableError";

  readonly format: UnavailableFormat;

  constructor(format: UnavailableFormat) {
    super(`There is no decoder for ${format.toUpperCase()} pictures`);
    this.format = format;
  }
}

/** The rest of the picture is shown. */
export class IncompletePictureError extends Error {
  override readonly name = "IncompletePictureError";

  constructor(path: string, missing: readonly string[]) {
    super(`Parts of ${path} cannot be drawn: ${missing.join(", ")}`);
  }
}

/** Whether the error says that pictures of a certain format, or of any, can't be shown. */
export function isImageFormatUnavailable(
  error: unknown,
  format?: UnavailableFormat,
): error is ImageFormatUnavailableError {
  return (
    error instanceof ImageFormatUnavailableError &&
    (format === undefined || error.format === format)
  );
}

const ground = "#f3f4f6";
const frame = "#c8ccd2";
const ink = "#6b7280";
/** Drawings are mostly see-through, and authors write over them and below. */
const drawnFormats: readonly unknown[] = ["pict", "wmf", "emf"];
const LARGEST_TEXT = 14;
const SMALLEST_TEXT = 5;

export function paintUnavailableImage(
  context: Context2d,
  kind: UnavailablePicture | { readonly text: string },
  { x, y, w, h }: Rect,
  { transform }: ImagePaintOptions = {},
): void {
  if (!(w > 0 && h > 0)) return;
  context.save();
  if (transform) applyHostTransform(context, transform, x + w / 2, y + h / 2);
  clipToRect(context, x, y, w, h);
  if (!drawnFormats.includes(kind)) {
    context.fillStyle = ground;
    context.fillRect(x, y, w, h);
  }
  context.strokeStyle = frame;
  context.lineWidth = 2;
  context.setLineDash([]);
  context.strokeRect(x, y, w, h);

  if (kind === "picture") drawTornPicture(context, x + w / 2, y + h / 2, Math.min(w, h, 60) / 2);
  const text = typeof kind === "object" ? kind.text : kind === "picture" ? "" : kind.toUpperCase();
  const size = Math.min(LARGEST_TEXT, h * 0.6, (w * 1.6) / text.length);
  if (text && size >= SMALLEST_TEXT) {
    context.fillStyle = ink;
    context.font = `${size}px sans-serif`;
    context.textAlign = "center";
    context.textBaseline = "middle";
    context.fillText(text, x + w / 2, y + h / 2, w);
  }
  context.restore();
}

/** A small landscape, crossed out: it needs no translation. */
function drawTornPicture(context: Context2d, x: number, y: number, size: number): void {
  const [across, down] = [size * 0.6, size * 0.45];
  context.beginPath();
  context.rect(x - across, y - down, 2 * across, 2 * down);
  context.moveTo(x - across, y + down);
  context.lineTo(x - across * 0.2, y - down * 0.3);
  context.lineTo(x + across * 0.3, y + down * 0.3);
  context.lineTo(x + across * 0.55, y);
  context.lineTo(x + across, y + down);
  context.moveTo(x + across * 1.25, y - down * 1.4);
  context.lineTo(x - across * 1.25, y + down * 1.4);
  context.strokeStyle = ink;
  context.lineWidth = Math.max(0.5, size / 20);
  context.stroke();
}
