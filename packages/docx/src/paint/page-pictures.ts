// The pictures, charts and formulas of one page, ready to be drawn. One that cannot be had
// shows its placeholder, and the rest of the page is painted all the same.

import type { Context2d } from "@orvane/core/canvas/context-2d";
import { ensureClassicChartRenderer, renderChart } from "@orvane/core/chart/classic-chart-loader";
import type { TiffCodec } from "@orvane/core/image/decode-image";
import { drawCroppedImage } from "@orvane/core/image/draw-cropped-image";
import { acquirePictureImage } from "@orvane/core/image/effect-image";
import { rasterizeMathSvg } from "@orvane/core/image/equation-raster";
import type { EquationSvg } from "@orvane/core/image/equation-svg";
import type { ImageLoader } from "@orvane/core/image/fetch-picture";
import {
  isImageFormatUnavailable,
  paintUnavailableImage,
} from "@orvane/core/image/unavailable-picture";
import type { LaidOutPage } from "../layout/laid-out-page.ts";
import type { PaintResource, PaintResources } from "../layout/paint-resources.ts";
import type { Rect } from "../text/float-records.ts";
import type { ResourcePainter } from "./resource-painter.ts";
import { walkPage } from "./walk-page.ts";

export interface PictureSources {
  readonly resources: PaintResources;
  /** The same function as long as the document lives: decoded pictures hang on it. */
  readonly fetchImage: ImageLoader;
  /** By resource key; a formula without a drawing is set as text. */
  readonly formulas: ReadonlyMap<string, EquationSvg>;
  readonly tiff?: TiffCodec;
  readonly regionalFormat?: string;
  readonly onFailure?: (error: unknown) => void;
}

type Painting = (rect: Rect, context: Context2d) => void;

/** `pixelsPerPt` decides how large pictures are decoded. */
export async function preparePageResources(
  page: LaidOutPage,
  pixelsPerPt: number,
  sources: PictureSources,
): Promise<ResourcePainter> {
  const wanted = new Map<string, Rect>();
  const want = (key: string, rect: Rect) => {
    const known = wanted.get(key);
    if (!known || known.widthPt < rect.widthPt) wanted.set(key, rect);
  };
  walkPage(page, {
    placements: (placements) => {
      for (const item of placements)
        if (item.kind === "resource") want(item.resourceKey, item.bounds);
    },
    drawing: ({ commands }) => {
      for (const command of commands) {
        if (command.kind === "resource") want(command.resourceKey, command.rect);
        if (command.kind !== "drawingml-image-fill") continue;
        const { x: xPt, y: yPt, w: widthPt, h: heightPt } = command.plan.rect;
        want(command.resourceKey, { xPt, yPt, widthPt, heightPt });
      }
    },
  });
  const paintings = new Map<string, Painting>();
  await Promise.all(
    Array.from(wanted, async ([key, rect]) => {
      const resource = sources.resources.get(key);
      const formula = sources.formulas.get(key);
      if (formula) paintings.set(key, await prepareFormula(formula));
      else if (resource) paintings.set(key, await prepare(resource, rect, pixelsPerPt, sources));
    }),
  );
  return { paint: (key, rect, context) => paintings.get(key)?.(rect, context) };
}

async function prepare(
  resource: PaintResource,
  rect: Rect,
  pixelsPerPt: number,
  sources: PictureSources,
): Promise<Painting> {
  try {
    switch (resource.kind) {
      case "chart": {
        await ensureClassicChartRenderer();
        return (at, context) => paintChart(resource.chart, at, context, sources.regionalFormat);
      }
      case "math":
        return () => {};
      default:
        return await preparePicture(resource, rect, pixelsPerPt, sources);
    }
  } catch (error) {
    sources.onFailure?.(error);
    const format = isImageFormatUnavailable(error) ? error.format : undefined;
    return ({ xPt: x, yPt: y, widthPt: w, heightPt: h }, context) => {
      if (format) paintUnavailableImage(context, format, { x, y, w, h });
    };
  }
}

async function preparePicture(
  resource: Exclude<PaintResource, { kind: "chart" | "math" }>,
  { widthPt, heightPt }: Rect,
  pixelsPerPt: number,
  { fetchImage, tiff }: PictureSources,
): Promise<Painting> {
  const picture = resource.kind === "bullet" ? undefined : resource.picture;
  const { imagePath, mimeType } = resource.kind === "bullet" ? resource : resource.picture;
  const effects = picture?.blipEffects;
  const change = effects?.length ? { effects, duotone: picture?.duotone } : picture?.duotone;
  const image = await acquirePictureImage(imagePath, mimeType, change, fetchImage, {
    targetWidthPx: widthPt * pixelsPerPt,
    targetHeightPx: heightPt * pixelsPerPt,
    widthPt,
    heightPt,
    ...(tiff && { tiff }),
  });
  if (!image) return () => {};
  const { srcRect, alpha = 1 } = picture ?? {};
  const turned = resource.kind === "image" ? resource.picture : undefined;
  const { rotation = 0, flipH = false, flipV = false } = turned ?? {};
  return (at, context) =>
    drawCroppedImage(context, image, srcRect, at.xPt, at.yPt, at.widthPt, at.heightPt, {
      transform: { rotation, flipH, flipV, alpha },
    });
}

async function prepareFormula(formula: EquationSvg): Promise<Painting> {
  const { source } = await rasterizeMathSvg(formula, "#000000");
  return (at, context) =>
    drawCroppedImage(context, source, undefined, at.xPt, at.yPt, at.widthPt, at.heightPt);
}

function paintChart(
  chart: Extract<PaintResource, { kind: "chart" }>["chart"],
  { xPt: x, yPt: y, widthPt: w, heightPt: h }: Rect,
  context: Context2d,
  regionalFormat: string | undefined,
): void {
  const none = undefined;
  renderChart(context, chart, { x, y, w, h }, 1, 0, none, none, none, none, regionalFormat);
}
