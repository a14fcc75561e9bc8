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
  presentation: PptxPresentation,
  canvas: HTMLCanvasElement,
  slideIndex: number,
  { onTextRun, ...options }: SlideRenderOptions,
): Promise<void> {
  const { slideWidth, slideHeight, paintOptions } = presentation;
  const slide = availableSlide(presentation, slideIndex);
  const extents = new Map<number, TableExtent>();
  const painting: RenderSlideOptions = {
    ...paintOptions,
    ...options,
    onTableExtent: (elementIndex, extent) => extents.set(elementIndex, extent),
    onPaintComplete: () => extentsOf.set(canvas, extents),
  };
  await renderSlide(canvas, slide, slideWidth, slideHeight, painting, onTextRun);
}

function availableSlide(presentation: PptxPresentation, index: number): Slide {
  const slide = presentation.slideAt(index);
  if (!slide) throw new Error(`Slide ${index + 1} has not been read yet`);
  return slide;
}

/** The text of a slide, where it stands when the slide is so many CSS pixels wide. */
export async function collectSlideRuns(
  presentation: PptxPresentation,
  slideIndex: number,
  width: number,
): Promise<SlideTextRunReport[]> {
  const { slideWidth, slideHeight, paintOptions } = presentation;
  const slide = availableSlide(presentation, slideIndex);
  const runs: SlideTextRunReport[] = [];
  // Nobody sees the pictures.
  const options = { ...paintOptions, fetchImage: undefined, fetchMedia: undefined, width, dpr: 1 };
  const canvas = new OffscreenCanvas(1, 1);
  await renderSlide(canvas, slide, slideWidth, slideHeight, options, (run) => runs.push(run));
  return runs;
}
