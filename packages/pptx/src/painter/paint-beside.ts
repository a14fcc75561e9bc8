// Paints a slide in the worker and shows it on a canvas of the page.

import { showPicture } from "@orvane/core/canvas/canvas-size";
import { beginPaint } from "@orvane/core/canvas/paint-turns";
import { decodeWorkerError } from "@orvane/core/errors/worker-error-decoder";
import type { Slide } from "@orvane/core/models/slide";
import type { SlideTextRunReport } from "@orvane/drawing/paint/element-text-run";
import { layOutSheet } from "@orvane/drawing/paint/painted-size";
import type { RenderSlideOptions } from "@orvane/drawing/paint/render-options";
import { readRuns } from "./painting-calls.ts";
import type { SlidePainter } from "./slide-painter.ts";

/** What may be said about a single paint. */
export type SlidePaintOptions = Pick<
  RenderSlideOptions,
  | "width"
  | "height"
  | "dpr"
  | "area"
  | "dim"
  | "imageResources"
  | "errorPlaceholder"
  | "onTableExtent"
  | "onPictureFailure"
  | "onPaintComplete"
>;

/**
 * Resolves without touching the picture on the canvas when the paint was overtaken. Rejects when
 * the slide cannot be painted, or at the first picture failure if nobody listens for those.
 */
export async function paintBeside(
  painter: SlidePainter,
  canvas: HTMLCanvasElement,
  slide: Slide,
  options: SlidePaintOptions,
  onTextRun?: (run: SlideTextRunReport) => void,
): Promise<void> {
  // The turn is taken before anything is awaited, so that of several calls on one canvas the
  // latest wins, whatever the order of the answers.
  const isCurrent = beginPaint(canvas);
  const { slideWidth, slideHeight } = painter.deck;
  const { width, height, frame } = layOutSheet(canvas, slideWidth, slideHeight, options);
  const { dpr, dim, imageResources, onTableExtent, onPictureFailure, onPaintComplete } = options;
  const { area } = frame;
  const request = { width, height, dpr, area, dim, imageResources };
  const painted = await painter.paint(
    slide,
    { ...request, wantsRuns: onTextRun !== undefined, wantsPicture: true },
    isCurrent,
  );
  const { picture } = painted ?? {};
  if (!painted || !picture) return;
  // A later paint may have begun while the answer was on its way. An unused bitmap is closed at
  // once, as it would otherwise hold its pixels until it is collected.
  if (!isCurrent()) {
    picture.close();
    return;
  }
  showPicture(canvas, frame, picture);
  if (onTextRun) for (const run of readRuns(painted)) onTextRun(run);
  for (const [element, extent] of painted.tables) onTableExtent?.(element, extent);
  for (const payload of painted.pictureFailures) {
    const failure = decodeWorkerError(payload);
    // By now the picture is shown and the runs and tables are reported; throwing leaves out the
    // remaining failures and `onPaintComplete`.
    if (!onPictureFailure) throw failure;
    onPictureFailure(failure);
  }
  onPaintComplete?.();
}
