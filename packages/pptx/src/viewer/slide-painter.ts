// Paints slides into the slots of a viewer.

import type { Slide } from "@orvane/core/models/slide";
import { CanvasSlotRenderer } from "@orvane/core/viewer/canvas-slot-renderer";
import type { ErrorRouter } from "@orvane/core/viewer/error-router";
import { defaultDevicePixelRatio } from "@orvane/core/viewer/layout-metrics";
import type { PageShadow } from "@orvane/core/viewer/page-slot";
import type { PptxPresentation } from "../deck/pptx-presentation.ts";
import type { SlideTextRunReport } from "../paint/element-text-run.ts";
import type { TableExtent } from "../paint/paint-table.ts";
import { renderSlide } from "../paint/render-slide.ts";
import { normalizeSlideDim } from "./hidden-slide-dim.ts";
import type { HiddenSlideMode } from "./shown-slides.ts";
import type { SlideSlot } from "./slide-slot.ts";
import type { SlideViewerOptions } from "./viewer-options.ts";

export type SlidePainter = CanvasSlotRenderer<SlideSlot, SlideTextRunReport>;

export interface SlidePainterHooks {
  readonly errors: ErrorRouter;
  readonly shadow: PageShadow;
  deck(): PptxPresentation | undefined;
  slots(): ReadonlyMap<number, SlideSlot>;
  epoch(): number;
  scale(): number;
  /** Of slides, in CSS pixels. */
  width(): number;
  hiddenMode(): HiddenSlideMode;
  /** Why the slides that are still missing will not come. */
  readFailure(): Error | undefined;
  /** Whether text is wanted even where it cannot be selected. */
  wantsRuns(): boolean;
  /** A slide is on the page, with its text if that was wanted. */
  onPainted(slide: number, slot: SlideSlot, runs: readonly SlideTextRunReport[] | undefined): void;
}

/** By the index of the table among the slide's elements. */
export type TableExtents = ReadonlyMap<number, TableExtent>;

const paintedTables = new WeakMap<HTMLCanvasElement, TableExtents>();

/** The tables that are painted beyond their frame, where clicks have to find them. */
export function surfaceTableExtents(canvas: HTMLCanvasElement): TableExtents | undefined {
  return paintedTables.get(canvas);
}

export function createSlidePainter(
  {
    errors,
    shadow,
    deck,
    hiddenMode,
    readFailure,
    wantsRuns,
    onPainted,
    ...hooks
  }: SlidePainterHooks,
  { dpr, errorPlaceholder, imageResources, hiddenSlideDim }: SlideViewerOptions,
): SlidePainter {
  const hiddenDim = normalizeSlideDim(hiddenSlideDim);
  return new CanvasSlotRenderer({
    ...hooks,
    dpr: () => dpr ?? defaultDevicePixelRatio(),
    slotIndex: ({ shownSlide }) => shownSlide,
    token: () => 0,
    nextToken: () => 0,
    shadow: () => shadow,
    wantRuns: ({ textLayer }) => textLayer !== undefined || wantsRuns(),
    render: async (render, onTextRun) => {
      const presentation = deck();
      if (!presentation) return;
      const { unit, canvas, width } = render;
      const { slideWidth, slideHeight, paintOptions } = presentation;
      const slide = presentation.slideAt(unit) ?? missingSlide(unit, readFailure());
      const tables = new Map<number, TableExtent>();
      const options = {
        ...paintOptions,
        width,
        dpr: render.dpr,
        errorPlaceholder,
        imageResources,
        dim: hiddenMode() === "dim" && slide.hidden ? hiddenDim : undefined,
        onTableExtent: (index: number, extent: TableExtent) => tables.set(index, extent),
        onPictureFailure: (error: unknown) => errors.report(error),
        onPaintComplete: () => paintedTables.set(canvas, tables),
      };
      await renderSlide(canvas, slide, slideWidth, slideHeight, options, onTextRun);
    },
    commitRuns: onPainted,
    reportError: (error) => errors.report(error),
  });
}

function missingSlide(index: number, failure: Error | undefined): Slide {
  const parseError = failure?.message ?? "";
  return { index, slideNumber: index + 1, parseError, elements: [], elementSources: [] };
}
