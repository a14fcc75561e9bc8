// The pictures of a page, slide or sheet are decoded before it is painted, all at once: each
// as large as it shows, with its effects, and together within the document's budget. Painters
// ask for them with the fill or element that shows them. One that cannot be had is told of,
// and leaves a sign in its place. Paint under a lease of the owner.

import type { Duotone, ImageFill } from "../drawingml/drawing-records.ts";
import { insetRect } from "../drawingml/rect-bounds.ts";
import { isImageLimitOrEffectError } from "../errors/coded-errors.ts";
import { type AcquireOptions, acquireDecodedImage, probeImageHeader } from "./acquire-image.ts";
import { acquirePictureImage } from "./effect-image.ts";
import type { ShownSize } from "./effects/effect-size.ts";
import type { ImageEffectRecipe } from "./effects/recipe.ts";
import type { ImageLoader } from "./fetch-picture.ts";
import type { ImageHeader } from "./image-headers.ts";
import type { Size } from "./image-limits.ts";
import {
  type DecodeTarget,
  effectFrameSize,
  hasSvgAlternative,
  type ImageResourceOptions,
  imageKey,
  imageTargetSize,
  isDecodableImageFormat,
  isVectorImageType,
  normalizeImageResources,
  pictureDecodeSize,
  planImageTargets,
  type TargetRequest,
} from "./image-targets.ts";
import { type PictureHost, pictureChange } from "./picture-change.ts";
import { isSvgType, svgMimeType } from "./svg-picture.ts";
import {
  ImageFormatUnavailableError,
  IncompletePictureError,
  isImageFormatUnavailable,
  type UnavailablePicture,
} from "./unavailable-picture.ts";

/** What documents tell of a picture, wherever it stands. */
export type PictureSource = Pick<ImageFill, "imagePath" | "mimeType"> &
  Partial<Omit<ImageFill, "fillType">>;

/** A place that shows a picture. */
export interface PicturePlace {
  readonly shownBy: object | string;
  readonly picture: PictureSource;
  readonly change?: ImageEffectRecipe | Duotone | undefined;
  /**
   * The picture is drawn at this size. Tiles have none, since they are as large as their
   * picture.
   */
  readonly size?: ShownSize | undefined;
  /** The target counts device pixels. Without it the picture is decoded as large as it is. */
  readonly target?: Partial<DecodeTarget> | undefined;
  /** Where it doesn't come from the document's other pictures. */
  readonly load?: ImageLoader | undefined;
}

export interface PictureDecoding
  extends Pick<AcquireOptions, "tiff" | "svgDecoder" | "faceNames" | "onIncomplete"> {
  /** Nothing is shown of pictures if this is missing. */
  readonly fetchImage: ImageLoader | undefined;
  /** What the decoded pictures are kept for: one object in a document's whole life. */
  readonly owner?: object | undefined;
  readonly imageResources?: ImageResourceOptions | undefined;
}

export interface DecodedPicture {
  readonly image: ImageBitmap;
  /** Vector pictures have none. */
  readonly header?: ImageHeader | undefined;
}

export type ShownPicture = DecodedPicture | { readonly unavailable: UnavailablePicture };

/** Each picture goes by the fill or element that shows it. Those that draw nothing are left out. */
export type ShownPictures = ReadonlyMap<object | string, ShownPicture>;

export function shownImage(
  pictures: ShownPictures,
  shownBy: object | string,
): ImageBitmap | undefined {
  const picture = pictures.get(shownBy);
  return picture && "image" in picture ? picture.image : undefined;
}

/** The size is that of the picture's frame, in points. None for a picture of which nothing is seen. */
export function placesOfPicture(
  picture: PictureSource & PictureHost,
  frame: Size,
  pixelsPerPt: number,
  host: PictureHost = picture,
  shownBy: object | string = picture,
): PicturePlace[] {
  const { mimeType, srcRect, fillRect } = picture;
  const { w: width, h: height } = insetRect(
    { x: 0, y: 0, w: frame.width, h: frame.height },
    fillRect,
  );
  const change = pictureChange(picture, host);
  // Effects are measured on the whole picture, with what the crop hides.
  const whole = effectFrameSize(width, height, srcRect);
  const size = change
    ? { widthPt: whole.width, heightPt: whole.height }
    : pictureDecodeSize(mimeType, srcRect, width, height);
  if (!size) return [];
  const target = imageTargetSize(width * pixelsPerPt, height * pixelsPerPt, srcRect);
  return [{ shownBy, picture, change, size, target }];
}

/** The size is that of what it fills. */
export function placesOfFill(
  fill: ImageFill,
  size: Size,
  pixelsPerPt: number,
  host: PictureHost = {},
): PicturePlace[] {
  if (fill.tile) return [{ shownBy: fill, picture: fill, change: pictureChange(fill, host) }];
  return placesOfPicture(fill, size, pixelsPerPt, host);
}

export async function decodePictures(
  places: readonly PicturePlace[],
  decoding: PictureDecoding,
  onFailure: (error: unknown) => void,
): Promise<ShownPictures> {
  const pictures = new Map<object | string, ShownPicture>();
  const targets = await planTargets(places, decoding);
  const decode = async (place: PicturePlace) => {
    const onIncomplete = (missing: readonly string[]) =>
      onFailure(new IncompletePictureError(place.picture.imagePath, missing));
    try {
      const target = place.target && targets.get(keyOf(place));
      const picture = await decodePicture({ ...place, target }, { ...decoding, onIncomplete });
      if (picture) pictures.set(place.shownBy, picture);
    } catch (error) {
      onFailure(error);
      const unavailable = isImageFormatUnavailable(error) ? error.format : "picture";
      pictures.set(place.shownBy, { unavailable });
    }
  };
  await Promise.all(places.map(decode));
  return pictures;
}

/** Vector drawings are preferred to the pixels that stand beside them. */
export async function decodePicture(
  { picture, change, size, target, ...place }: Omit<PicturePlace, "shownBy">,
  { fetchImage, tiff, svgDecoder, faceNames, onIncomplete, ...decoding }: PictureDecoding,
): Promise<DecodedPicture | undefined> {
  const { imagePath, mimeType, svgImagePath } = picture;
  if (mimeType === "image/x-pict") throw new ImageFormatUnavailableError("pict");
  const load = place.load ?? fetchImage;
  if (!load) return undefined;
  const { owner = load } = decoding;
  const options = { tiff, svgDecoder, faceNames, onIncomplete, ...size, ...target };
  if (svgImagePath && showsSvgAlternative({ picture, change })) {
    try {
      const image = await acquireDecodedImage(svgImagePath, svgMimeType, load, options, owner);
      if (image) return { image };
    } catch (error) {
      if (isImageLimitOrEffectError(error)) throw error;
    }
  }
  const image = await acquirePictureImage(imagePath, mimeType, change, load, options, owner);
  if (!image) return undefined;
  if (isSvgType(mimeType)) return { image };
  return { image, header: await probeImageHeader(imagePath, mimeType, load, owner) };
}

async function planTargets(
  places: readonly PicturePlace[],
  { fetchImage, tiff, imageResources, ...decoding }: PictureDecoding,
): Promise<ReadonlyMap<string, DecodeTarget>> {
  const requestOf = async (place: PicturePlace): Promise<TargetRequest | undefined> => {
    const { imagePath, mimeType } = place.picture;
    const { targetWidthPx, targetHeightPx } = place.target ?? {};
    const { load = fetchImage } = place;
    if (!load || !targetWidthPx || !targetHeightPx) return undefined;
    const request = { key: keyOf(place), targetWidthPx, targetHeightPx };
    if (isVectorImageType(mimeType) || showsSvgAlternative(place)) return request;
    const { owner = load } = decoding;
    const { format, dimensions } = await probeImageHeader(imagePath, mimeType, load, owner);
    if (!dimensions || !isDecodableImageFormat(format, tiff !== undefined)) return undefined;
    return { ...request, sourceWidthPx: dimensions.width, sourceHeightPx: dimensions.height };
  };
  // Decoding meets the same failures, and reports them.
  const requests = await Promise.all(
    places.map((place) => requestOf(place).catch(() => undefined)),
  );
  return planImageTargets(
    requests.filter((request) => request !== undefined),
    normalizeImageResources(imageResources),
  );
}

function keyOf({ picture, change }: PicturePlace): string {
  return imageKey(picture.imagePath, change);
}

function showsSvgAlternative({ picture, change }: Omit<PicturePlace, "shownBy">): boolean {
  return !change && hasSvgAlternative(picture);
}
