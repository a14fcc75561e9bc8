// Paints a page onto a canvas. Its pictures are made ready first; then the canvas is sized
// and painted in one go, so that it never shows a page that is half done or was overtaken.

import { multiply, scaling } from "@orvane/core/canvas/affine";
import { frameCanvas, paintCanvas, type UnitArea } from "@orvane/core/canvas/canvas-size";
import { beginPaint, type PaintCanvas } from "@orvane/core/canvas/paint-turns";
import { withImageLease } from "@orvane/core/image/decoded-image-cache";
import type { LaidOutPage } from "../layout/laid-out-page.ts";
import { type PictureSources, preparePageResources } from "./page-pictures.ts";
import { type PagePaintOptions, paintPage } from "./paint-page.ts";

export interface RenderPageOptions extends Pick<PagePaintOptions, "defaultTextColor"> {
  /** CSS pixels. */
  readonly width: number;
  readonly height: number;
  readonly dpr: number;
  /** What the canvas shows; by default the whole page. */
  readonly area?: UnitArea | undefined;
  readonly pictures: PictureSources;
}

/** False when the paint was overtaken. */
export async function renderDocumentPage(
  canvas: PaintCanvas,
  page: LaidOutPage,
  { width, height, dpr, pictures, defaultTextColor, ...options }: RenderPageOptions,
): Promise<boolean> {
  const { area = { x: 0, y: 0, width, height } } = options;
  const isCurrent = beginPaint(canvas);
  const frame = frameCanvas(area, dpr);
  const cssPerPt = width / page.widthPt;
  const pointToPixel = multiply(frame.toPixels, scaling(cssPerPt, cssPerPt));
  return withImageLease(pictures.fetchImage, pictures.imageResources, async () => {
    const resources = await preparePageResources(page, frame.density * cssPerPt, pictures);
    if (!isCurrent()) return false;
    const { onFailure } = pictures;
    const painting = { pointToPixel, resources, defaultTextColor, onFailure };
    paintCanvas(canvas, frame, (context) => paintPage(page, context, painting));
    return true;
  });
}
