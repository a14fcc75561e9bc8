// The pictures and charts that lie over the cells of a sheet. Each is prepared when it
// first comes into sight; until then its place is empty.

import type { Context2d } from "@orvane/core/canvas/context-2d";
import { createSurface, type Surface } from "@orvane/core/canvas/surfaces";
import { ensureClassicChartRenderer, renderChart } from "@orvane/core/chart/classic-chart-loader";
import type { TiffCodec } from "@orvane/core/image/decode-image";
import { acquirePictureImage } from "@orvane/core/image/effect-image";
import type { ImageLoader } from "@orvane/core/image/fetch-picture";
import type { SheetAnchor, SheetChart, SheetImage } from "@orvane/core/models/workbook";
import type { OpenSheet } from "../sheet/open-sheet.ts";

interface Area {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

export interface SheetObjectsHooks {
  readonly fetchImage: ImageLoader;
  readonly tiff?: TiffCodec | undefined;
  /** Something is ready that was missing in the last painting. */
  onReady(): void;
  onError(error: unknown): void;
}

const emuPerPixel = 9525;
const pixelsPerPoint = 4 / 3;

export class SheetObjects {
  readonly #hooks: SheetObjectsHooks;
  readonly #images = new Map<SheetImage, ImageBitmap | undefined>();
  readonly #charts = new Map<SheetChart, { scale: number; surface: Surface | undefined }>();
  #hasChartRenderer = false;

  constructor(hooks: SheetObjectsHooks) {
    this.#hooks = hooks;
  }

  paint(context: Context2d, sheet: OpenSheet, shown: Area, pixelsPerUnit: number): void {
    const { images, charts } = sheet.worksheet;
    for (const image of images) {
      const area = areaOf(sheet, image.anchor);
      if (!meet(area, shown)) continue;
      const bitmap = this.#imageOf(image, area);
      if (bitmap) context.drawImage(bitmap, area.x, area.y, area.width, area.height);
    }
    for (const chart of charts) {
      const area = areaOf(sheet, chart.anchor);
      if (!meet(area, shown)) continue;
      const surface = this.#chartOf(chart, area, pixelsPerUnit);
      if (surface) context.drawImage(surface.canvas, area.x, area.y, area.width, area.height);
    }
  }

  #imageOf(image: SheetImage, { width, height }: Area): ImageBitmap | undefined {
    if (this.#images.has(image)) return this.#images.get(image);
    this.#images.set(image, undefined);
    const { fetchImage, tiff, onReady, onError } = this.#hooks;
    const size = { targetWidthPx: width * 2, targetHeightPx: height * 2 };
    acquirePictureImage(image.imagePath, image.mimeType, undefined, fetchImage, {
      ...size,
      ...(tiff && { tiff }),
    }).then((bitmap) => {
      this.#images.set(image, bitmap);
      onReady();
    }, onError);
    return undefined;
  }

  /** Drawn once for each zoom: scrolling only copies it. */
  #chartOf(chart: SheetChart, area: Area, scale: number): Surface | undefined {
    if (!this.#hasChartRenderer) {
      this.#loadChartRenderer();
      return undefined;
    }
    const known = this.#charts.get(chart);
    if (known?.scale === scale) return known.surface;
    const [width, height] = [Math.ceil(area.width * scale), Math.ceil(area.height * scale)];
    const surface = width > 0 && height > 0 ? createSurface(width, height) : undefined;
    if (surface) {
      surface.context.scale(scale, scale);
      const rect = { x: 0, y: 0, w: area.width, h: area.height };
      try {
        renderChart(surface.context, chart.chart, rect, pixelsPerPoint);
      } catch (error) {
        this.#hooks.onError(error);
      }
    }
    this.#charts.set(chart, { scale, surface });
    return surface;
  }

  #loadChartRenderer(): void {
    const { onReady, onError } = this.#hooks;
    Promise.resolve(ensureClassicChartRenderer()).then(() => {
      this.#hasChartRenderer = true;
      onReady();
    }, onError);
  }
}

function areaOf({ columns, rows }: OpenSheet, { from, to, width, height }: SheetAnchor): Area {
  const x = columns.start(from.col + 1) + from.colOff / emuPerPixel;
  const y = rows.start(from.row + 1) + from.rowOff / emuPerPixel;
  const right = to
    ? columns.start(to.col + 1) + to.colOff / emuPerPixel
    : x + (width ?? 0) / emuPerPixel;
  const bottom = to
    ? rows.start(to.row + 1) + to.rowOff / emuPerPixel
    : y + (height ?? 0) / emuPerPixel;
  return { x, y, width: Math.max(0, right - x), height: Math.max(0, bottom - y) };
}

function meet(one: Area, other: Area): boolean {
  return (
    one.x < other.x + other.width &&
    other.x < one.x + one.width &&
    one.y < other.y + other.height &&
    other.y < one.y + one.height
  );
}
