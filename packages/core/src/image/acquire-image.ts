// The way to a decoded picture: fetched once, looked at before it is decoded, and
// shared by all places of a document that show it.

import { getOrMake } from "../get-or-make.ts";
import { closeBeyondLimit, type DecodeOptions, decodeImageBlob } from "./decode-image.ts";
import { type DecodedImageCache, decodedImageCacheOf } from "./decoded-image-cache.ts";
import { fetchPicture, type ImageLoader } from "./fetch-picture.ts";
import { type ImageHeader, readImageHeader } from "./image-headers.ts";
import { checkRetainedSize, retainedPixelLimit } from "./image-limits.ts";
import { retainedSize } from "./image-targets.ts";
import { openPart } from "./part-reader.ts";
import { defaultSvgDecoder } from "./svg-decoder.ts";
import { isSvgType, type SvgDecoder } from "./svg-picture.ts";

export interface AcquireOptions extends DecodeOptions {
  /** Stands in where there is no page to draw SVG pictures. */
  readonly svgDecoder?: SvgDecoder;
}

interface Inspection {
  readonly header: ImageHeader;
  /** Fetched already; the first decode takes it over. */
  part?: Blob;
}

/** What is known of pictures, by their owner and path. */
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
  const { targetWidthPx = 0, targetHeightPx = 0 } = options;
  const key = isSvgType(mimeType)
    ? `${path}|${targetWidthPx}x${targetHeightPx}`
    : decodedKey(path, await probeImageHeader(path, mimeType, load, owner), options, cache);
  const image = await cache.acquire(key, () =>
    decodeOwnImage(path, mimeType, load, options, owner),
  );
  // Another caller, with a higher limit, may have had it decoded.
  if (image) checkRetainedSize(image, retainedPixelLimit(options.maxRetainedPixels));
  return image;
}

/** A bitmap that is not shared: the caller may close it, or hand it to a worker. */
export async function decodeOwnImage(
  path: string,
  mimeType: string,
  load: ImageLoader,
  options: AcquireOptions,
  owner: object = load,
): Promise<ImageBitmap | undefined> {
  if (isSvgType(mimeType)) {
    const { svgDecoder = defaultSvgDecoder, maxRetainedPixels } = options;
    const image = await svgDecoder(await fetchPicture(path, mimeType, load), options);
    return closeBeyondLimit(image, retainedPixelLimit(maxRetainedPixels));
  }
  const { part, header } = await acquirePart(path, mimeType, load, owner);
  return decodeImageBlob(part, options, header);
}

/** The picture's bytes, to be decoded by the caller. */
export async function acquirePart(
  path: string,
  mimeType: string,
  load: ImageLoader,
  owner: object = load,
): Promise<{ readonly part: Blob; readonly header: ImageHeader }> {
  const inspection = await inspectPicture(path, mimeType, load, owner);
  const { header, part = await fetchPicture(path, mimeType, load) } = inspection;
  inspection.part = undefined;
  return { part, header };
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
  const known = getOrMake(inspections, owner, () => new Map());
  return getOrMake(known, path, () => {
    const inspection = inspect(path, mimeType, load);
    inspection.catch(() => known.delete(path));
    return inspection;
  });
}

async function inspect(path: string, mimeType: string, load: ImageLoader): Promise<Inspection> {
  const part = await fetchPicture(path, mimeType, load);
  return { header: await readImageHeader(openPart(part)), part };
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
