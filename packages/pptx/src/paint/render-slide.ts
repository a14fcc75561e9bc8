// Paints one slide onto a canvas. Everything that takes time, such as pictures, equations
// and the chart renderer, is made ready first; then the canvas is sized and painted in
// one go, so that it never shows a slide that is half done or was overtaken.

import { beginPaint, type PaintCanvas } from "@orvane/core/canvas/paint-turns";
import {
  errorPlaceholderToWire,
  normalizeErrorPlaceholder,
  resolveErrorPlaceholderText,
} from "@orvane/core/errors/placeholder-option";
import { withImageLease } from "@orvane/core/image/decoded-image-cache";
import { createLazyLoader } from "@orvane/core/lazy-module";
import type { Slide } from "@orvane/core/models/slide";
import { graphemeClusterOffsets } from "@orvane/core/text/sea-break";
import { clampPartFailureMessage } from "@orvane/core/text/text-measures";
import type { SlideTextRunReport } from "./element-text-run.ts";
import type { RenderSlideOptions } from "./render-options.ts";
import { layOutSheet, openCanvas, type Sheet } from "./sheet.ts";
import { prepareSlide, type SlidePainter } from "./slide-content.ts";

/** The size of the slide is in EMU. A painting that was overtaken ends without a trace. */
export async function renderSlide<Canvas extends PaintCanvas>(
  canvas: Canvas,
  slide: Slide,
  slideWidth: number,
  slideHeight: number,
  options: RenderSlideOptions = {},
  onTextRun?: (run: SlideTextRunReport) => void,
): Promise<Canvas> {
  const isCurrent = beginPaint(canvas);
  const sheet = layOutSheet(canvas, slideWidth, slideHeight, options);
  const owner = options.fetchImage ?? options.fetchMedia ?? slide;
  await withImageLease(owner, options.imageResources, async () => {
    const paint =
      slide.parseError === undefined
        ? await prepareSlide(slide, sheet, options, owner, isCurrent, onTextRun)
        : await prepareErrorPlaceholder(slide, slide.parseError, sheet, options);
    if (!paint || !isCurrent()) return;
    paint(openCanvas(canvas, sheet));
    options.onPaintComplete?.();
  });
  return canvas;
}

const errorPainter = createLazyLoader(async () => {
  const { parseErrorPlaceholder } = await import("@orvane/core/errors/slide-error-painter");
  return parseErrorPlaceholder({ clampPartFailureMessage, graphemeClusterOffsets });
});

async function prepareErrorPlaceholder(
  { index, slideNumber }: Slide,
  parseError: string,
  { width, height }: Sheet,
  { errorPlaceholder, errorPlaceholderText }: RenderSlideOptions,
): Promise<SlidePainter> {
  const context = Object.freeze({
    kind: "slide",
    slideIndex: index,
    slideNumber,
    message: clampPartFailureMessage(parseError),
  });
  const wire =
    errorPlaceholderText ??
    errorPlaceholderToWire(
      resolveErrorPlaceholderText(normalizeErrorPlaceholder(errorPlaceholder), context),
    );
  const paintError = await errorPainter.load();
  return (target) => paintError(target, width, height, slideNumber, parseError, wire);
}
