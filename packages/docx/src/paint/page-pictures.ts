// The pictures, charts and formulas of one page, ready to be drawn. One that cannot be had
// shows its placeholder, and the rest of the page is painted all the same.

import type { Context2d } from "@orvane/core/canvas/context-2d";
import type { ChartModel } from "@orvane/core/chart/chart-model";
import {
  type ChartRenderers,
  type ChartSize,
  prepareChart,
} from "@orvane/core/chart/prepare-chart";
import { colorToCss } from "@orvane/core/drawingml/colours";
import type { PicturePainter } from "@orvane/core/drawingml/draw-shape";
import type { Fill, ImageFill } from "@orvane/core/drawingml/drawing-records";
import type { ShapeTransform } from "@orvane/core/drawingml/shape-geometry";
import type { FindFaceNames } from "@orvane/core/fonts/face-names";
import type { TiffCodec } from "@orvane/core/image/decode-image";
import { drawMathSvg, type EquationSvg } from "@orvane/core/image/equation-svg";
import type { ImageLoader } from "@orvane/core/image/fetch-picture";
import {
  isImageFormatUnavailable,
  paintUnavailableImage,
} from "@orvane/core/image/unavailable-picture";
import type { DrawingCommand } from "../anchors/drawing-command.ts";
import type { LaidOutPage } from "../layout/laid-out-page.ts";
import type { PaintResource, PaintResources } from "../layout/paint-resources.ts";
import type { Rect } from "../text/rects.ts";
import { preparePicture, preparePictureFill } from "./prepare-picture.ts";
import type { ResourcePainter } from "./resource-painter.ts";
import { walkPage } from "./walk-page.ts";

export interface PictureSources extends ChartRenderers {
  readonly resources: PaintResources;
  /** The same function as long as the document lives: decoded pictures hang on it. */
  readonly fetchImage: ImageLoader;
  /** By resource key; a formula without a drawing is set as text. */
  readonly formulas: ReadonlyMap<string, EquationSvg>;
  readonly tiff?: TiffCodec;
  readonly regionalFormat?: string;
  /** For text of charts and metafiles. */
  readonly faceNames?: FindFaceNames;
  readonly onFailure?: (error: unknown) => void;
}

type Painting = (rect: Rect, context: Context2d, turn?: ShapeTransform) => void;

/** `pixelsPerPt` decides how large pictures are decoded. */
export async function preparePageResources(
  page: LaidOutPage,
  pixelsPerPt: number,
  sources: PictureSources,
): Promise<ResourcePainter> {
  const paintings = new Map<string, Painting>();
  const fills = new Map<ImageFill, PicturePainter>();
  const addFill = async (fill: ImageFill, rect: Rect) => {
    try {
      const painter = await preparePictureFill(fill, rect, pixelsPerPt, sources);
      if (painter) fills.set(fill, painter);
    } catch (error) {
      sources.onFailure?.(error);
      if (isImageFormatUnavailable(error)) {
        fills.set(fill, (context, box) => paintUnavailableImage(context, error.format, box));
      }
    }
  };
  await Promise.all(
    Array.from(shownResources(page), async ([shown, rect]) => {
      if (typeof shown !== "string") return addFill(shown, rect);
      const resource = sources.resources.get(shown);
      if (!resource) return;
      paintings.set(shown, await prepare(shown, resource, rect, pixelsPerPt, sources));
    }),
  );
  return {
    paint: (key, ...at) => paintings.get(key)?.(...at),
    pictureOf: (fill) => fills.get(fill),
  };
}

/** Resource keys, and pictures that fill something, with the largest place of each on the page. */
function shownResources(page: LaidOutPage): ReadonlyMap<string | ImageFill, Rect> {
  const shown = new Map<string | ImageFill, Rect>();
  const show = (key: string | ImageFill, rect: Rect) => {
    const known = shown.get(key);
    if (!known || known.widthPt < rect.widthPt) shown.set(key, rect);
  };
  walkPage(page, {
    placements: (placements) => {
      for (const item of placements)
        if (item.kind === "resource") show(item.resourceKey, item.bounds);
    },
    drawing: ({ commands }) => {
      for (const command of commands) {
        if (command.kind === "resource") show(command.resourceKey, command.rect);
        for (const { fill, rect } of fillsOf(command)) {
          if (fill?.fillType === "image") show(fill, rect);
        }
      }
    },
  });
  return shown;
}

function fillsOf(command: DrawingCommand): readonly { fill?: Fill | undefined; rect: Rect }[] {
  if (command.kind === "resource") return [];
  if (command.kind === "watermark-text") return [command];
  const { rect, fill, stroke } = command.plan;
  const place = { xPt: rect.x, yPt: rect.y, widthPt: rect.w, heightPt: rect.h };
  return [
    { fill, rect: place },
    { fill: stroke?.fill, rect: place },
  ];
}

async function prepare(
  key: string,
  resource: PaintResource,
  rect: Rect,
  pixelsPerPt: number,
  sources: PictureSources,
): Promise<Painting> {
  try {
    switch (resource.kind) {
      case "chart":
        return await prepareChartAt(resource.chart, { ...rect, pixelsPerPt }, sources);
      case "math": {
        const formula = sources.formulas.get(key);
        return formula ? formulaPainting(formula, resource.formula.color) : () => {};
      }
      default:
        return await preparePicture(resource.picture, rect, pixelsPerPt, sources);
    }
  } catch (error) {
    sources.onFailure?.(error);
    const format = isImageFormatUnavailable(error) ? error.format : undefined;
    return ({ xPt: x, yPt: y, widthPt: w, heightPt: h }, context) => {
      if (format) paintUnavailableImage(context, format, { x, y, w, h });
    };
  }
}

async function prepareChartAt(
  chart: ChartModel,
  size: ChartSize,
  sources: PictureSources,
): Promise<Painting> {
  const paint = await prepareChart(chart, size, sources);
  return ({ xPt: x, yPt: y, widthPt: w, heightPt: h }, context) => paint(context, { x, y, w, h });
}

/** Without a colour of its own it has that of the text around it. */
function formulaPainting({ svg }: EquationSvg, color: string | undefined): Painting {
  return ({ xPt, yPt, widthPt, heightPt }, context) => {
    context.save();
    context.translate(xPt, yPt);
    if (color) context.fillStyle = colorToCss(color);
    drawMathSvg(context, svg, widthPt, heightPt);
    context.restore();
  };
}
