// Stands in place of the pages that a document's layout did not get to.

import { frameCanvas, paintCanvas } from "@orvane/core/canvas/canvas-size";
import { beginPaint } from "@orvane/core/canvas/paint-turns";
import type { ErrorPlaceholderOption } from "@orvane/core/errors/placeholder-option";
import { prepareUnitError } from "@orvane/core/errors/prepare-unit-error";
import type { PaintRequest } from "../document/document-calls.ts";

export interface ErrorPageOptions extends Pick<PaintRequest, "width" | "height" | "dpr" | "area"> {
  readonly errorPlaceholder?: ErrorPlaceholderOption | undefined;
}

export async function paintDocumentError(
  canvas: HTMLCanvasElement,
  { message }: Error,
  { width, height, dpr, area, errorPlaceholder }: ErrorPageOptions,
): Promise<void> {
  // The turn is taken before the wait below. Taken after it, the check could not tell that another
  // paint of the same canvas had begun meanwhile.
  const isCurrent = beginPaint(canvas);
  const title = "This document could not be displayed";
  const paint = await prepareUnitError({ kind: "document", message }, title, errorPlaceholder);
  // With the turn gone the canvas is left alone, since sizing and painting it now would wipe what
  // the newer paint put there.
  if (!isCurrent()) return;
  paintCanvas(canvas, frameCanvas(area, dpr), (context) => paint(context, width, height));
}
