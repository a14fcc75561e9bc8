// The pictures of a slide are decoded before it is painted, all at once and each as
// large as it shows. Painters ask for them with the fill or element that shows them.

import type { Crop, Duotone } from "@orvane/core/drawingml/drawing-records";
import { isImageLimitOrEffectError } from "@orvane/core/errors/coded-errors";
import {
  type AcquireOptions,
  acquireDecodedImage,
  probeImageHeader,
} from "@orvane/core/image/acquire-image";
import { acquirePictureImage } from "@orvane/core/image/effect-image";
import type { ShownSize } from "@orvane/core/image/effects/effect-size";
import type { ImageEffectRecipe } from "@orvane/core/image/effects/recipe";
import type { ImageLoader } from "@orvane/core/image/fetch-picture";
import type { ImageHeader } from "@orvane/core/image/image-headers";
import {
  type DecodeTarget,
  hasSvgAlternative,
  type ImageResourceOptions,
  imageKey,
  isDecodableImageFormat,
  isVectorImageType,
  normalizeImageResources,
  pictureDecodeSize,
  planImageTargets,
  type TargetRequest,
} from "@orvane/core/image/image-targets";
import { svgMimeType } from "@orvane/core/image/svg-picture";
import {
  isImageFormatUnavailable,
  type UnavailableFormat,
} from "@orvane/core/image/unavailable-picture";

export type SlidePicture =
  | {
      readonly image: ImageBitmap;
      /** Of a tile, which is as large as the file makes it. */
      readonly header?: ImageHeader | undefined;
    }
  | { readonly unavailable: UnavailableFormat };

/** By fill or element; those of bullets by their path. What is missing is left out. */
export type SlidePictures = ReadonlyMap<object | string, SlidePicture>;

export function shownImage(
  pictures: SlidePictures,
  shownBy: object | string,
): ImageBitmap | undefined {
  const picture = pictures.get(shownBy);
  return picture && "image" in picture ? picture.image : undefined;
}

/** A place on the slide that shows a picture. */
export interface PicturePlace {
  readonly shownBy: object | string;
  readonly path: string;
  readonly mimeType: string;
  readonly svgImagePath?: string | undefined;
  readonly srcRect?: Crop | undefined;
  readonly change?: ImageEffectRecipe | Duotone | undefined;
  /** As it shows on the slide. Tiles have none, since they are as large as their picture. */
  readonly shown?: Required<ShownSize> | undefined;
  /** In device pixels. Without it the picture is decoded as large as it is. */
  readonly target?: DecodeTarget | undefined;
  /** Undefined when nobody can fetch the picture. */
  readonly load: ImageLoader | undefined;
}

export interface PictureDecoding extends Pick<AcquireOptions, "tiff" | "svgDecoder" | "faceNames"> {
  /** What the decoded pictures are kept for: one object in a document's whole life. */
  readonly owner: object;
  readonly imageResources?: ImageResourceOptions | undefined;
}

export type TargetPlan = ReadonlyMap<string, DecodeTarget>;

export async function planSlideImageTargets(
  places: readonly PicturePlace[],
  { owner, tiff, imageResources }: PictureDecoding,
): Promise<TargetPlan> {
  const requestOf = async (place: PicturePlace): Promise<TargetRequest | undefined> => {
    const { path, mimeType, target, load } = place;
    if (!load || !target) return undefined;
    const request = { key: keyOf(place), ...target };
    if (isVectorImageType(mimeType) || showsSvgAlternative(place)) return request;
    const { format, dimensions } = await probeImageHeader(path, mimeType, load, owner);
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

function keyOf({ path, change }: PicturePlace): string {
  return imageKey(path, change);
}

function showsSvgAlternative(place: PicturePlace): boolean {
  return !place.change && hasSvgAlternative(place);
}

/** `failures` takes what the engine refuses; pictures that are merely broken are left out. */
export async function decodePictures(
  places: readonly PicturePlace[],
  plan: TargetPlan,
  decoding: PictureDecoding,
  failures: unknown[],
): Promise<SlidePictures> {
  const pictures = new Map<object | string, SlidePicture>();
  const decode = async (place: PicturePlace) => {
    try {
      const target = place.target && plan.get(keyOf(place));
      const picture = await decodePicture(place, target, decoding);
      if (picture) pictures.set(place.shownBy, picture);
    } catch (error) {
      if (isImageFormatUnavailable(error)) {
        pictures.set(place.shownBy, { unavailable: error.format });
      } else if (isImageLimitOrEffectError(error)) {
        failures.push(error);
      }
    }
  };
  await Promise.all(places.map(decode));
  return pictures;
}

async function decodePicture(
  place: PicturePlace,
  target: DecodeTarget | undefined,
  { owner, tiff, svgDecoder, faceNames }: PictureDecoding,
): Promise<SlidePicture | undefined> {
  const { path, mimeType, svgImagePath, srcRect, change, shown, load } = place;
  if (mimeType === "image/x-pict") return { unavailable: "pict" };
  if (!load) return undefined;
  const options = { tiff, svgDecoder, faceNames, ...target };
  if (svgImagePath && showsSvgAlternative(place)) {
    try {
      const image = await acquireDecodedImage(svgImagePath, svgMimeType, load, options, owner);
      if (image) return { image };
    } catch (error) {
      if (isImageLimitOrEffectError(error)) throw error;
    }
  }
  const size =
    shown && !change ? pictureDecodeSize(mimeType, srcRect, shown.widthPt, shown.heightPt) : shown;
  if (shown && !size) return undefined;
  const image = await acquirePictureImage(
    path,
    mimeType,
    change,
    load,
    { ...options, ...size },
    owner,
  );
  if (!image) return undefined;
  const header = shown ? undefined : await probeImageHeader(path, mimeType, load, owner);
  return { image, header };
}
