// Here is decided at which size the pictures of a page are decoded. A photo of 48 megapixels
// that is shown as a stamp is kept as a stamp. Rasters are kept at their own size or at a
// half, a quarter, an eighth of it, never below what is shown: zooming in small steps finds
// the same bitmap again.

import type { Crop, Edges } from "../drawingml/drawing-records.ts";
import {
  MAX_IMAGE_SIDE,
  MAX_RETAINED_PIXELS,
  retainedPixelLimit,
  type Size,
} from "./image-limits.ts";
import { isCropped, visibleFraction } from "./source-crop.ts";

/** What a viewer may ask for with its `imageResources` option. */
export interface ImageResourceOptions {
  /** "display": as large as shown. "source": as large as in the file. */
  readonly resolution?: "display" | "source";
  /** "adaptive": with less detail rather than beyond the budget. */
  readonly strategy?: "adaptive" | "fixed";
  /** All decoded pictures that are kept share this budget. */
  readonly decodedByteBudget?: number;
}

export type ImageResourcePolicy = Required<ImageResourceOptions>;

export interface DecodeTarget {
  readonly targetWidthPx: number;
  readonly targetHeightPx: number;
}

export interface TargetRequest extends DecodeTarget {
  readonly key: string;
  /** Unknown for vector pictures, which are drawn at any size. */
  readonly sourceWidthPx?: number;
  readonly sourceHeightPx?: number;
  /** Bitmaps of this size that are held at a time; absent is 1. */
  readonly retainedSurfaceCount?: number;
}

export const DEFAULT_DECODED_BYTE_BUDGET = 256 * 1024 * 1024;
const BYTES_PER_PIXEL = 4;

export function normalizeImageResources({
  resolution = "display",
  strategy = "adaptive",
  decodedByteBudget = DEFAULT_DECODED_BYTE_BUDGET,
}: ImageResourceOptions = {}): ImageResourcePolicy {
  if (!(decodedByteBudget > 0)) {
    throw new RangeError("imageResources.decodedByteBudget must be positive");
  }
  return { resolution, strategy, decodedByteBudget };
}

/** A picture without an entry is decoded as it is. */
export function planImageTargets(
  requests: readonly TargetRequest[],
  { resolution, strategy, decodedByteBudget }: ImageResourcePolicy,
): ReadonlyMap<string, DecodeTarget> {
  const merged = mergeRequests(requests, resolution);
  const targets = new Map<string, DecodeTarget>();
  for (let detail = 1; ; detail /= 2) {
    let bytes = 0;
    for (const request of merged) {
      const target = {
        targetWidthPx: Math.ceil(request.targetWidthPx * detail),
        targetHeightPx: Math.ceil(request.targetHeightPx * detail),
      };
      const kept = retainedSize(sourceOf(request) ?? sizeOf(target), target);
      bytes += kept.width * kept.height * BYTES_PER_PIXEL * (request.retainedSurfaceCount ?? 1);
      targets.set(request.key, target);
    }
    if (strategy !== "adaptive" || bytes <= decodedByteBudget || detail < 1 / 64) return targets;
  }
}

/** A picture that is shown twice is decoded for the larger place. */
function mergeRequests(
  requests: readonly TargetRequest[],
  resolution: ImageResourcePolicy["resolution"],
): readonly TargetRequest[] {
  const merged = new Map<string, TargetRequest>();
  for (const request of requests) {
    const other = merged.get(request.key) ?? request;
    const source = resolution === "source" ? sourceOf(request) : undefined;
    merged.set(request.key, {
      ...other,
      targetWidthPx: source?.width ?? Math.max(other.targetWidthPx, request.targetWidthPx),
      targetHeightPx: source?.height ?? Math.max(other.targetHeightPx, request.targetHeightPx),
    });
  }
  return [...merged.values()];
}

function sourceOf({ sourceWidthPx, sourceHeightPx }: TargetRequest): Size | undefined {
  if (sourceWidthPx === undefined || sourceHeightPx === undefined) return undefined;
  return { width: sourceWidthPx, height: sourceHeightPx };
}

function sizeOf({ targetWidthPx, targetHeightPx }: DecodeTarget): Size {
  return { width: targetWidthPx, height: targetHeightPx };
}

/** The size to keep a raster at. Only with a target is a picture made to fit the limits. */
export function retainedSize(
  source: Size,
  { targetWidthPx, targetHeightPx }: Partial<DecodeTarget>,
  pixelLimit = MAX_RETAINED_PIXELS,
): Size {
  if (!targetWidthPx || !targetHeightPx) return source;
  let size = source;
  while (size.width > 1 || size.height > 1) {
    const half = { width: Math.ceil(size.width / 2), height: Math.ceil(size.height / 2) };
    const isEnough = half.width >= targetWidthPx && half.height >= targetHeightPx;
    const fits =
      size.width * size.height <= pixelLimit && Math.max(size.width, size.height) <= MAX_IMAGE_SIDE;
    if (!isEnough && fits) break;
    size = half;
  }
  return size;
}

export function resizing(source: Size, kept: Size): ImageBitmapOptions {
  if (kept.width === source.width && kept.height === source.height) return {};
  return { resizeWidth: kept.width, resizeHeight: kept.height, resizeQuality: "medium" };
}

/** The largest size of these proportions within the limits; vector pictures are drawn at it. */
export function fitWithinLimits({ width, height }: Size, pixelLimit?: number): Size {
  const scale = Math.min(
    1,
    MAX_IMAGE_SIDE / Math.max(width, height),
    Math.sqrt(retainedPixelLimit(pixelLimit) / (width * height)),
  );
  return {
    width: Math.max(1, Math.round(width * scale)),
    height: Math.max(1, Math.round(height * scale)),
  };
}

/** The size of the whole picture when what the crop leaves fills `width` × `height`. */
export function imageTargetSize(
  width: number,
  height: number,
  srcRect?: Crop,
): DecodeTarget | undefined {
  const visible = visibleFraction(srcRect);
  const targetWidthPx = Math.ceil(width / visible.width);
  const targetHeightPx = Math.ceil(height / visible.height);
  return isPositiveSize(targetWidthPx, targetHeightPx)
    ? { targetWidthPx, targetHeightPx }
    : undefined;
}

/**
 * The size in points to play a metafile at, so that a cropped one has its detail
 * where it shows. Undefined when nothing shows.
 */
export function pictureDecodeSize(
  mimeType: string,
  srcRect: Crop | undefined,
  widthPt: number,
  heightPt: number,
): { readonly widthPt: number; readonly heightPt: number } | undefined {
  const visible = visibleFraction(srcRect);
  const whole = { widthPt: widthPt / visible.width, heightPt: heightPt / visible.height };
  if (!isPositiveSize(whole.widthPt, whole.heightPt)) return undefined;
  return isVectorImageType(mimeType) ? whole : { widthPt, heightPt };
}

/** The size at which a picture with effects is shown as a whole, in the unit of `width`. */
export function effectFrameSize(
  width: number,
  height: number,
  srcRect?: Crop,
  fillRect: Edges = {},
): Size {
  const { l = 0, t = 0, r = 0, b = 0 } = fillRect;
  const visible = visibleFraction(srcRect);
  return {
    width: (width * (1 - l - r)) / (visible.width > 0 ? visible.width : 1),
    height: (height * (1 - t - b)) / (visible.height > 0 ? visible.height : 1),
  };
}

function isPositiveSize(width: number, height: number): boolean {
  return width > 0 && height > 0 && Number.isFinite(width) && Number.isFinite(height);
}

/** Tells decoded pictures apart; `effects` is whatever recolours or filters the picture. */
export function imageKey(path: string, effects?: object): string {
  return effects ? `${path}|${JSON.stringify(effects)}` : path;
}

/** The crop of a picture was made for its raster form, whose margins may differ. */
export function hasSvgAlternative(picture: {
  readonly svgImagePath?: string;
  /** True for a crop whose edges do not matter here. */
  readonly srcRect?: Crop | boolean;
}): boolean {
  const { svgImagePath, srcRect } = picture;
  return svgImagePath !== undefined && !(srcRect === true || (srcRect && isCropped(srcRect)));
}

const vectorImageTypes = /^image\/(?:svg\+xml|(?:x-)?(?:wmf|emf|wmz|emz))$/;

export function isVectorImageType(mimeType: string): boolean {
  return vectorImageTypes.test(mimeType.toLowerCase());
}

/** Whether pictures of the format can be decoded at a reduced size. */
export function isDecodableImageFormat(format: string | undefined, hasTiffCodec: boolean): boolean {
  return format === "tiff" ? hasTiffCodec : rasterFormats.has(format ?? "");
}

const rasterFormats: ReadonlySet<string> = new Set([
  "png",
  "jpeg",
  "gif",
  "bmp",
  "webp",
  "avif",
  "ico",
]);
