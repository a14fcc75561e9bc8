// The way to a decoded picture: fetched once, looked at before it is decoded, and
// shared by all places of a document that show it.

import { closeBeyondLimit, type DecodeOptions, decodeImageBlob } from "./decode-image.ts";
import { type DecodedImageCache, decodedImageCacheOf } from "./decoded-image-cache.ts";
import { fetchPicture, type ImageLoader } from "./fetch-picture.ts";
import { type ImageHeader, readImageHeader } from "./image-headers.ts";
import { checkRetainedSize, retainedPixelLimit } from "./image-limits.ts";
import { retainedSize } from "./image-targets.ts";
import { openPart } from "./part-reader.ts";
import { defaultSvgDecoder, type SvgDecoder, svgMimeType } from "./svg-picture.ts";

export interface AcquireOptions extends DecodeOptions {
  /** Stands in where there is no page to draw SVG pictures. */
  readonly svgDecoder?: SvgDecoder;
}

interface Inspection {
  readonly header: ImageHeader;
  /** Fetched already; the first decode takes it over. */
  part?: Blob;
}

/** By owner and path. */
const inspections = new WeakMap<object, Map<string, Promise<Inspection>>>();

/** Undefined for pictures that draw nothing. Stays usable under a lease of the owner. */
export async function acquireDecodedImage(
  path: string,
  mimeType: string,
  load: ImageLoader,
  options: AcquireOptions = {},
  owner: object = load,
): Promise<ImageBitmap | undefined> {
  const cache = decodedImageCacheOf(owner);
  const pixelLimit = retainedPixelLimit(options.maxRetainedPixels);
  let image: ImageBitmap | undefined;
  if (mimeType.toLowerCase() === svgMimeType) {
    const { targetWidthPx = 0, targetHeightPx = 0, svgDecoder = defaultSvgDecoder } = options;
    image = await cache.acquire(`${path}|${targetWidthPx}x${targetHeightPx}`, async () => {
      const part = await fetchPicture(path, mimeType, load);
      return closeBeyondLimit(await svgDecoder(part, options), pixelLimit);
    });
  } else {
    const inspection = await inspectPicture(path, mimeType, load, owner);
    const { header } = inspection;
    image = await cache.acquire(decodedKey(path, header, options, cache), async () => {
      const part = inspection.part ?? (await fetchPicture(path, mimeType, load));
      inspection.part = undefined;
      return decodeImageBlob(part, options, header);
    });
  }
  // Another caller, with a higher limit, may have had it decoded.
  if (image) checkRetainedSize(image, pixelLimit);
  return image;
}

export function decodeSvgAtSize(
  path: string,
  load: ImageLoader,
  options?: AcquireOptions,
): Promise<ImageBitmap | undefined> {
  return acquireDecodedImage(path, svgMimeType, load, options);
}

export async function probeImageHeader(
  path: string,
  mimeType: string,
  load: ImageLoader,
  owner: object = load,
): Promise<ImageHeader> {
  return (await inspectPicture(path, mimeType, load, owner)).header;
}

function inspectPicture(
  path: string,
  mimeType: string,
  load: ImageLoader,
  owner: object,
): Promise<Inspection> {
  const known = inspections.get(owner) ?? new Map<string, Promise<Inspection>>();
  inspections.set(owner, known);
  let inspection = known.get(path);
  if (!inspection) {
    inspection = inspect(path, mimeType, load);
    known.set(path, inspection);
    inspection.catch(() => known.delete(path));
  }
  return inspection;
}

async function inspect(path: string, mimeType: string, load: ImageLoader): Promise<Inspection> {
  const part = await fetchPicture(path, mimeType, load);
  return { header: await readImageHeader(await openPart(part)), part };
}

function decodedKey(
  path: string,
  { format, dimensions }: ImageHeader,
  options: DecodeOptions,
  cache: DecodedImageCache,
): string {
  if (format === "wmf" || format === "emf") {
    return `${path}|${options.widthPt ?? 0}x${options.heightPt ?? 0}pt`;
  }
  if (!dimensions) return path;
  const pixelLimit = retainedPixelLimit(options.maxRetainedPixels);
  const kept = retainedSize(dimensions, options, pixelLimit);
  const isWholeAllowed = dimensions.width * dimensions.height <= pixelLimit;
  if (kept === dimensions || (isWholeAllowed && cache.has(path))) return path;
  return `${path}|${kept.width}x${kept.height}`;
}
