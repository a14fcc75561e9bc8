// Paints a page onto a canvas. Its pictures are made ready first; then the canvas is sized
// and painted in one go, so that it never shows a page that is half done or was overtaken.

import type { Context2d } from "@orvane/core/canvas/context-2d";
import { beginPaint, type PaintCanvas } from "@orvane/core/canvas/paint-turns";
import { withImageLease } from "@orvane/core/image/decoded-image-cache";
import type { LaidOutPage } from "../layout/laid-out-page.ts";
import { type PictureSources, preparePageResources } from "./page-pictures.ts";
import { paintPage } from "./paint-page.ts";

/** Browsers refuse canvases that are much larger. */
const mostPixels = 16384;

export interface RenderPageOptions {
  /** CSS pixels. */
  readonly width: number;
  readonly height: number;
  readonly dpr: number;
  readonly pictures: PictureSources;
}

export async function renderDocumentPage(
  canvas: PaintCanvas,
  page: LaidOutPage,
  { width, height, dpr, pictures }: RenderPageOptions,
): Promise<void> {
  const isCurrent = beginPaint(canvas);
  const { widthPt } = page;
  const shrink = Math.min(1, mostPixels / (Math.max(width, height) * dpr));
  const pixels = (length: number) => Math.max(1, Math.round(length * dpr * shrink));
  const pixelsPerPt = pixels(width) / widthPt;
  await withImageLease(pictures.fetchImage, undefined, async () => {
    const resources = await preparePageResources(page, pixelsPerPt, pictures);
    if (!isCurrent()) return;
    canvas.width = pixels(width);
    canvas.height = pixels(height);
    if ("style" in canvas) canvas.style.width = `${width}px`;
    const context = canvas.getContext("2d") as Context2d | null;
    if (context) paintPage(page, context, { pixelsPerPt, resources });
  });
}
