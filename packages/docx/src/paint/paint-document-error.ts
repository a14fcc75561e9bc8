// Stands in place of the pages that a document's layout did not get to.

import { canvasSize } from "@orvane/core/canvas/canvas-size";
import type { Context2d } from "@orvane/core/canvas/context-2d";
import { beginPaint } from "@orvane/core/canvas/paint-turns";
import type { ErrorPlaceholderOption } from "@orvane/core/errors/placeholder-option";
import { prepareUnitError } from "@orvane/core/errors/prepare-unit-error";

export interface ErrorPageOptions {
  /** CSS pixels. */
  readonly width: number;
  readonly height: number;
  readonly dpr: number;
  readonly errorPlaceholder?: ErrorPlaceholderOption | undefined;
}

export async function paintDocumentError(
  canvas: HTMLCanvasElement,
  { message }: Error,
  { width, height, dpr, errorPlaceholder }: ErrorPageOptions,
): Promise<void> {
  const isCurrent = beginPaint(canvas);
  const title = "This document could not be displayed";
  const paint = await prepareUnitError({ kind: "document", message }, title, errorPlaceholder);
  if (!isCurrent()) return;
  const pixels = canvasSize({ width, height }, dpr);
  canvas.width = pixels.width;
  canvas.height = pixels.height;
  const context = canvas.getContext("2d") as Context2d | null;
  context?.scale(pixels.width / width, pixels.height / height);
  if (context) paint(context, width, height);
}
