// Paints one slide onto a canvas. Everything that takes time, such as pictures, equations
// and the chart renderer, is made ready first; then the canvas is sized and painted in
// one go, so that it never shows a slide that is half done or was overtaken.

import { paintCanvas } from "@orvane/core/canvas/canvas-size";
import { beginPaint, type PaintCanvas } from "@orvane/core/canvas/paint-turns";
import { asError } from "@orvane/core/errors/coded-errors";
import { prepareUnitError } from "@orvane/core/errors/prepare-unit-error";
import { withImageLease } from "@orvane/core/image/decoded-image-cache";
import type { Slide } from "@orvane/core/models/slide";
import type { SlideTextRunReport } from "./element-text-run.ts";
import { layOutSheet, type PaintedSize } from "./painted-size.ts";
import type { RenderSlideOptions } from "./render-options.ts";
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
    const explain = (message: string) => prepareErrorPlaceholder(slide, message, sheet, options);
    const prepare = async () => {
      if (slide.parseError !== undefined) return explain(slide.parseError);
      try {
        return (await prepareSlide(slide, sheet, options, owner, isCurrent, onTextRun))?.paint;
      } catch (error) {
        // An empty slide would pass for what its author made, but somebody has to hear of it.
        if (!options.onPictureFailure || !isCurrent()) throw error;
        options.onPictureFailure(error);
        return explain(asError(error).message);
      }
    };
    const paint = await prepare();
    if (!paint || !isCurrent()) return;
    paintCanvas(canvas, sheet.frame, paint);
    options.onPaintComplete?.();
  });
  return canvas;
}

async function prepareErrorPlaceholder(
  { index: slideIndex, slideNumber }: Slide,
  message: string,
  { width, height }: PaintedSize,
  { errorPlaceholder, errorPlaceholderText }: RenderSlideOptions,
): Promise<SlidePainter> {
  const paintError = await prepareUnitError(
    { kind: "slide", slideIndex, slideNumber, message },
    `Slide ${slideNumber} could not be displayed`,
    errorPlaceholder,
    errorPlaceholderText,
  );
  return (target) => paintError(target, width, height);
}
