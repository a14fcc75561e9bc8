// Paints a page. What stands on it, such as photographs, is made ready first.

import { multiply, scaling } from "@orvane/core/canvas/affine";
import { frameCanvas, paintPicture, type UnitArea } from "@orvane/core/canvas/canvas-size";
import { withImageLease } from "@orvane/core/image/decoded-image-cache";
import type { LaidOutPage } from "../layout/laid-out-page.ts";
import { type PictureSources, preparePageResources } from "./page-pictures.ts";
import { type PagePaintOptions, paintPage } from "./paint-page.ts";

export interface RenderPageOptions extends Pick<PagePaintOptions, "defaultTextColor"> {
  /** CSS pixels. */
  readonly width: number;
  readonly height: number;
  readonly dpr: number;
  /** What the picture shows; by default the whole page. */
  readonly area?: UnitArea | undefined;
  readonly pictures: PictureSources;
}

/** Nothing when nobody wants it any more. */
export async function renderDocumentPage(
  page: LaidOutPage,
  { width, height, dpr, pictures, defaultTextColor, ...options }: RenderPageOptions,
  isWanted: () => boolean = () => true,
): Promise<ImageBitmap | undefined> {
  const { area = { x: 0, y: 0, width, height } } = options;
  const frame = frameCanvas(area, dpr);
  const cssPerPt = width / page.widthPt;
  const pointToPixel = multiply(frame.toPixels, scaling(cssPerPt, cssPerPt));
  return withImageLease(pictures.fetchImage, pictures.imageResources, async () => {
    const resources = await preparePageResources(page, frame.density * cssPerPt, pictures);
    if (!isWanted()) return undefined;
    const { onFailure } = pictures;
    const painting = { pointToPixel, resources, defaultTextColor, onFailure };
    return paintPicture(frame, (context) => paintPage(page, context, painting));
  });
}
