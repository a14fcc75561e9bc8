// The pictures and charts that lie over the cells of a sheet. Each is prepared when it
// first comes into sight; until then its place is empty.

import type { Context2d } from "@orvane/core/canvas/context-2d";
import { createSurface, releaseSurface } from "@orvane/core/canvas/surfaces";
import { type ChartPainter, prepareChart } from "@orvane/core/chart/prepare-chart";
import type { FindFaceNames } from "@orvane/core/fonts/face-names";
import type { TiffCodec } from "@orvane/core/image/decode-image";
import { decodedImageCacheOf, withImageLease } from "@orvane/core/image/decoded-image-cache";
import { drawCroppedImage } from "@orvane/core/image/draw-cropped-image";
import type { ImageLoader } from "@orvane/core/image/fetch-picture";
import type { Size } from "@orvane/core/image/image-limits";
import { decodePictures, placesOfPicture } from "@orvane/core/image/shown-pictures";
import {
  paintUnavailableImage,
  type UnavailablePicture,
} from "@orvane/core/image/unavailable-picture";
import type { SheetAnchor, SheetChart, SheetImage } from "@orvane/core/models/workbook";
import type { OpenSheet } from "../sheet/open-sheet.ts";
import { PIXELS_PER_POINT } from "./cell-text.ts";
import { KeptPictures } from "./kept-pictures.ts";

interface Area {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

export interface SheetObjectsHooks {
  readonly fetchImage: ImageLoader;
  readonly tiff?: TiffCodec | undefined;
  readonly regionalFormat?: string | undefined;
  /** For text of charts and metafiles. */
  readonly faceNames?: FindFaceNames | undefined;
  /** Something is ready that was missing in the last painting. */
  onReady(): void;
  onError(error: unknown): void;
}

interface FillingChart {
  readonly chart: SheetChart;
  readonly width: number;
  readonly height: number;
  readonly paint: ChartPainter;
}

const EMU_PER_PIXEL = 9525;

export class SheetObjects {
  readonly #hooks: SheetObjectsHooks;
  readonly #pictures = new KeptPictures();
  readonly #charts = new Map<SheetChart, ChartPainter>();
  readonly #unavailable = new Map<SheetImage, UnavailablePicture>();
  /** Failed ones stay here: they are told once. */
  readonly #asked = new Map<object, number>();
  /** The chart of a sheet that is nothing else. */
  #filling: FillingChart | undefined;
  #sizeAsked: string | undefined;
  #isReleased = false;

  constructor(hooks: SheetObjectsHooks) {
    this.#hooks = hooks;
  }

  paint(context: Context2d, sheet: OpenSheet, shown: Area, pixelsPerUnit: number): void {
    const { images, charts } = sheet.worksheet;
    for (const image of images) {
      const area = areaOf(sheet, image.anchor);
      if (meet(area, shown)) this.#paintImage(context, image, area, pixelsPerUnit);
    }
    for (const chart of charts) {
      const area = areaOf(sheet, chart.anchor);
      if (meet(area, shown)) this.#paintChart(context, chart, area, pixelsPerUnit);
    }
  }

  /** On a sheet of its own the chart is as large as the window. */
  paintChartSheet(context: Context2d, { worksheet }: OpenSheet, area: Area, scale: number): void {
    const [chart] = worksheet.charts;
    if (!chart) return;
    const { x, y, width, height } = area;
    const known = this.#filling;
    if (known?.chart === chart) {
      // Until it is ready for a new size it is stretched.
      context.save();
      context.translate(x, y);
      context.scale(width / known.width, height / known.height);
      this.#try(() => known.paint(context, { x: 0, y: 0, w: known.width, h: known.height }));
      context.restore();
      if (known.width === width && known.height === height) return;
    }
    const size = `${width} ${height}`;
    if (this.#sizeAsked === size) return;
    this.#sizeAsked = size;
    this.#preparePainter(chart, area, scale)
      .then((paint) => {
        this.#filling = { chart, width, height, paint };
        this.#sizeAsked = undefined;
      })
      .then(this.#hooks.onReady, this.#hooks.onError);
  }

  /** After all panes of a frame. */
  endFrame(): void {
    this.#pictures.endFrame();
  }

  release(): void {
    this.#isReleased = true;
    this.#pictures.clear();
  }

  #paintImage(context: Context2d, image: SheetImage, anchored: Area, pixelsPerUnit: number): void {
    // In steps, so that zooming doesn't decode a picture for each of its sizes.
    const scale = 2 ** Math.ceil(Math.log2(Math.max(1, pixelsPerUnit)));
    const { srcRect, rotation = 0, flipH = false, flipV = false, alpha = 1 } = image;
    const { x, y, width, height } = turnedArea(anchored, rotation);
    const transform = { rotation, flipH, flipV, alpha };
    const unavailable = this.#unavailable.get(image);
    if (unavailable) {
      paintUnavailableImage(context, unavailable, { x, y, w: width, h: height }, { transform });
      return;
    }
    const kept = this.#pictures.get(image);
    if (kept) drawCroppedImage(context, kept.image, srcRect, x, y, width, height, { transform });
    if (kept && kept.scale >= scale) return;
    const size = { width: width / PIXELS_PER_POINT, height: height / PIXELS_PER_POINT };
    this.#prepare(image, scale, () => this.#decode(image, size, scale));
  }

  async #decode(image: SheetImage, size: Size, scale: number): Promise<void> {
    const { fetchImage, onError } = this.#hooks;
    const places = placesOfPicture(image, size, PIXELS_PER_POINT * scale);
    await withImageLease(fetchImage, undefined, async () => {
      const picture = (await decodePictures(places, this.#hooks, onError)).get(image);
      if (!picture || this.#isReleased) return;
      if ("unavailable" in picture) {
        this.#unavailable.set(image, picture.unavailable);
        return;
      }
      const { image: bitmap } = picture;
      const letGo = decodedImageCacheOf(fetchImage).hold(bitmap);
      const release = () => {
        letGo();
        this.#asked.delete(image);
      };
      const bytes = bitmap.width * bitmap.height * 4;
      this.#pictures.set(image, { image: bitmap, scale, bytes, release });
    });
  }

  /** Drawn once for each zoom: scrolling only copies it. */
  #paintChart(context: Context2d, chart: SheetChart, area: Area, scale: number): void {
    const paint = this.#charts.get(chart);
    const { x, y, width, height } = area;
    if (!paint) {
      this.#prepare(chart, 1, async () => {
        this.#charts.set(chart, await this.#preparePainter(chart, area, scale));
      });
      return;
    }
    const kept = this.#pictures.get(chart);
    if (kept?.scale === scale) {
      context.drawImage(kept.image, x, y, width, height);
      return;
    }
    const [across, down] = [Math.ceil(width * scale), Math.ceil(height * scale)];
    // A larger copy would cost more than all that is to be seen.
    const visible = context.canvas.width * context.canvas.height;
    const isSmall = across > 0 && down > 0 && across * down <= visible;
    const surface = isSmall ? createSurface(across, down) : undefined;
    if (!surface) {
      this.#try(() => paint(context, { x, y, w: width, h: height }));
      return;
    }
    surface.context.scale(scale, scale);
    this.#try(() => paint(surface.context, { x: 0, y: 0, w: width, h: height }));
    const release = () => releaseSurface(surface);
    const bytes = across * down * 4;
    this.#pictures.set(chart, { image: surface.canvas, scale, bytes, release });
    context.drawImage(surface.canvas, x, y, width, height);
  }

  #preparePainter(chart: SheetChart, { width, height }: Area, scale: number) {
    const size = {
      widthPt: width / PIXELS_PER_POINT,
      heightPt: height / PIXELS_PER_POINT,
      unitsPerPt: PIXELS_PER_POINT,
      pixelsPerPt: PIXELS_PER_POINT * scale,
    };
    const { onError: onFailure, ...sources } = this.#hooks;
    return prepareChart(chart.chart, size, { ...sources, onFailure });
  }

  #prepare(object: object, scale: number, work: () => Promise<void>): void {
    if ((this.#asked.get(object) ?? 0) >= scale) return;
    this.#asked.set(object, scale);
    const { onReady, onError } = this.#hooks;
    work().then(onReady, onError);
  }

  #try(paint: () => void): void {
    try {
      paint();
    } catch (error) {
      this.#hooks.onError(error);
    }
  }
}

function areaOf({ columns, rows }: OpenSheet, { from, to, width, height }: SheetAnchor): Area {
  const x = columns.start(from.col + 1) + from.colOff / EMU_PER_PIXEL;
  const y = rows.start(from.row + 1) + from.rowOff / EMU_PER_PIXEL;
  const right = to
    ? columns.start(to.col + 1) + to.colOff / EMU_PER_PIXEL
    : x + (width ?? 0) / EMU_PER_PIXEL;
  const bottom = to
    ? rows.start(to.row + 1) + to.rowOff / EMU_PER_PIXEL
    : y + (height ?? 0) / EMU_PER_PIXEL;
  const across = Math.max(0, right - x);
  return {
    x: columns.onScreen(x, x + across),
    y,
    width: across,
    height: Math.max(0, bottom - y),
  };
}

/** Of an object that lies rather than stands, the anchor is as if it had been turned upright. */
function turnedArea({ x, y, width, height }: Area, rotation: number): Area {
  if (Math.abs((rotation % 180) - 90) > 45) return { x, y, width, height };
  return {
    x: x + (width - height) / 2,
    y: y + (height - width) / 2,
    width: height,
    height: width,
  };
}

function meet(one: Area, other: Area): boolean {
  return (
    one.x < other.x + other.width &&
    other.x < one.x + one.width &&
    one.y < other.y + other.height &&
    other.y < one.y + one.height
  );
}
