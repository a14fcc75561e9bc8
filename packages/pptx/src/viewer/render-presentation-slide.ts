// Paints a slide of a loaded deck. What its tables took for their text is remembered for
// the canvas, so that clicks find them where they were painted.

import type { Slide } from "@orvane/core/models/slide";
import type { PptxPresentation } from "../deck/pptx-presentation.ts";
import type { SlideTextRunReport } from "../paint/element-text-run.ts";
import type { TableExtent } from "../paint/paint-table.ts";
import type { RenderSlideOptions } from "../paint/render-options.ts";
import { renderSlide } from "../paint/render-slide.ts";

export interface SlideRenderOptions
  extends Pick<
    RenderSlideOptions,
    "width" | "dpr" | "dim" | "errorPlaceholder" | "imageResources" | "onPictureFailure"
  > {
  readonly onTextRun?: ((run: SlideTextRunReport) => void) | undefined;
}

/** By the index of the table among the slide's elements. */
export type TableExtents = ReadonlyMap<number, TableExtent>;

const extentsOf = new WeakMap<HTMLCanvasElement, TableExtents>();

/** The tables that have grown beyond their frame. */
export function surfaceTableExtents(canvas: HTMLCanvasElement): TableExtents | undefined {
  return extentsOf.get(canvas);
}

export async function renderPresentationSlide(
  { slideWidth, slideHeight, paintOptions }: PptxPresentation,
  canvas: HTMLCanvasElement,
  slide: Slide,
  { onTextRun, ...options }: SlideRenderOptions,
): Promise<void> {
  const extents = new Map<number, TableExtent>();
  const painting: RenderSlideOptions = {
    ...paintOptions,
    ...options,
    onTableExtent: (elementIndex, extent) => extents.set(elementIndex, extent),
    onPaintComplete: () => extentsOf.set(canvas, extents),
  };
  await renderSlide(canvas, slide, slideWidth, slideHeight, painting, onTextRun);
}
