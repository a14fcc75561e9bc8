// Content that is there but cannot be shown, for want of a decoder or a typesetter:
// the failure that says so, and the box that stands in its place. Any other failure
// leaves a picture out.

import type { Context2d } from "../canvas/context-2d.ts";
import type { Rect } from "../drawingml/drawing-records.ts";
import { applyHostTransform, type ImagePaintOptions } from "./draw-cropped-image.ts";

export type UnavailableFormat = "tiff" | "pict" | "wmf" | "emf";

export class ImageFormatUnavailableError extends Error {
  override readonly name = "ImageFormatUnavailableError";

  constructor(readonly format: UnavailableFormat) {
    super(`There is no decoder for ${format.toUpperCase()} pictures`);
  }
}

/** Of a certain format, or of any. */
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
const largestText = 14;
const smallestText = 5;

export function paintUnavailableImage(
  context: Context2d,
  kind: UnavailableFormat | "equation",
  { x, y, w, h }: Rect,
  { transform }: ImagePaintOptions = {},
): void {
  if (!(w > 0 && h > 0)) return;
  context.save();
  if (transform) applyHostTransform(context, transform, x + w / 2, y + h / 2);
  context.beginPath();
  context.rect(x, y, w, h);
  context.clip();
  context.fillStyle = ground;
  context.fillRect(x, y, w, h);
  context.strokeStyle = frame;
  context.lineWidth = 2;
  context.setLineDash([]);
  context.strokeRect(x, y, w, h);

  const text = kind === "equation" ? "Equation unavailable" : kind.toUpperCase();
  const size = Math.min(largestText, h * 0.6, (w * 1.6) / text.length);
  if (size >= smallestText) {
    context.fillStyle = ink;
    context.font = `${size}px sans-serif`;
    context.textAlign = "center";
    context.textBaseline = "middle";
    context.fillText(text, x + w / 2, y + h / 2, w);
  }
  context.restore();
}
