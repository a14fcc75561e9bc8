// Paints a page onto a canvas. Its pictures are made ready first; then the canvas is sized
// and painted in one go, so that it never shows a page that is half done or was overtaken.

import { multiply, scaling, translation } from "@orvane/core/canvas/affine";
import { canvasSize } from "@orvane/core/canvas/canvas-size";
import type { Context2d } from "@orvane/core/canvas/context-2d";
import { beginPaint, type PaintCanvas } from "@orvane/core/canvas/paint-turns";
import { withImageLease } from "@orvane/core/image/decoded-image-cache";
import type { UnitArea } from "@orvane/core/viewer/canvas-slot-renderer";
import type { LaidOutPage } from "../layout/laid-out-page.ts";
import { type PictureSources, preparePageResources } from "./page-pictures.ts";
import { paintPage } from "./paint-page.ts";

export interface RenderPageOptions {
  /** CSS pixels. */
  readonly width: number;
  readonly height: number;
  readonly dpr: number;
  /** What the canvas shows; by default the whole page. */
  readonly area?: UnitArea | undefined;
  readonly pictures: PictureSources;
}

export async function renderDocumentPage(
  canvas: PaintCanvas,
  page: LaidOutPage,
  { width, height, dpr, pictures, area = { x: 0, y: 0, width, height } }: RenderPageOptions,
): Promise<void> {
  const isCurrent = beginPaint(canvas);
  const pixels = canvasSize(area, dpr);
  const density = pixels.width / area.width;
  const pixelsPerPt = (density * width) / page.widthPt;
  const toCorner = translation(-area.x * density, -area.y * density);
  const pointToPixel = multiply(toCorner, scaling(pixelsPerPt, pixelsPerPt));
  await withImageLease(pictures.fetchImage, undefined, async () => {
    const resources = await preparePageResources(page, pixelsPerPt, pictures);
    if (!isCurrent()) return;
    canvas.width = pixels.width;
    canvas.height = pixels.height;
    if ("style" in canvas) canvas.style.width = `${area.width}px`;
    const context = canvas.getContext("2d") as Context2d | null;
    if (context) paintPage(page, context, { pointToPixel, resources });
  });
}
