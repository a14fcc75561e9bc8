// Stands in place of the pages that a document's layout did not get to.

import { frameCanvas, paintCanvas, type UnitArea } from "@orvane/core/canvas/canvas-size";
import { beginPaint } from "@orvane/core/canvas/paint-turns";
import type { ErrorPlaceholderOption } from "@orvane/core/errors/placeholder-option";
import { prepareUnitError } from "@orvane/core/errors/prepare-unit-error";

export interface ErrorPageOptions {
  /** CSS pixels. */
  readonly width: number;
  readonly height: number;
  readonly dpr: number;
  /** What the canvas shows. */
  readonly area: UnitArea;
  readonly errorPlaceholder?: ErrorPlaceholderOption | undefined;
}

export async function paintDocumentError(
  canvas: HTMLCanvasElement,
  { message }: Error,
  { width, height, dpr, area, errorPlaceholder }: ErrorPageOptions,
): Promise<void> {
  const isCurrent = beginPaint(canvas);
  const title = "This document could not be displayed";
  const paint = await prepareUnitError({ kind: "document", message }, title, errorPlaceholder);
  if (!isCurrent()) return;
  paintCanvas(canvas, frameCanvas(area, dpr), (context) => paint(context, width, height));
}
