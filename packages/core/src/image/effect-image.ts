// Pictures with their effects, as they are painted: recoloured, blurred and shadowed
// once, then kept beside the document's other pictures. What effects add around a
// picture lies outside its content frame.

import type { Duotone, ImageFill } from "../drawingml/drawing-records.ts";
import { EMU_PER_INCH, EMU_PER_POINT } from "../drawingml/emu.ts";
import {
  type AcquireOptions,
  acquireDecodedImage,
  acquirePart,
  decodeOwnImage,
  probeImageHeader,
} from "./acquire-image.ts";
import { decodedImageCacheOf } from "./decoded-image-cache.ts";
import { applyEffects } from "./effects/apply-effects.ts";
import { type EffectSource, type FramedBitmap, withFrame } from "./effects/effect-job.ts";
import { largestEffectSize, recipeAt } from "./effects/effect-size.ts";
import { preflightImageEffects } from "./effects/plan.ts";
import {
  fillOf,
  type ImageEffectRecipe,
  isImageEffectRecipe,
  samplingOf,
  walkEffectTree,
} from "./effects/recipe.ts";
import { imageEffectRecipeKey } from "./effects/recipe-key.ts";
import { ImageEffectWorkBudget, unsupportedEffect } from "./effects/work-budget.ts";
import type { ImageLoader } from "./fetch-picture.ts";
import { checkSourceSize, type Size } from "./image-limits.ts";
import {
  effectFrameSize,
  hasSvgAlternative,
  isDecodableImageFormat,
  retainedSize,
} from "./image-targets.ts";
import { isSvgType, svgMimeType } from "./svg-picture.ts";

/**
 * Undefined for pictures that draw nothing. The effects are measured against `widthPt`
 * and `heightPt`, the size at which the picture is shown.
 */
export async function acquirePictureImage(
  path: string,
  mimeType: string,
  change: ImageEffectRecipe | Duotone | undefined,
  load: ImageLoader,
  options: AcquireOptions = {},
  owner: object = load,
): Promise<ImageBitmap | undefined> {
  // A bare duotone, or no change at all, is wrapped as a recipe without effects, so that
  // everything below handles a single shape.
  const recipe = isImageEffectRecipe(change) ? change : { effects: [], duotone: change };
  if (recipe.effects.length === 0 && !recipe.duotone) {
    return acquireDecodedImage(path, mimeType, load, options, owner);
  }
  const { widthPt = 0, heightPt = 0, targetWidthPx = 0, targetHeightPx = 0 } = options;
  // NaN fails the first comparison and throws like a negative or infinite length. Zero passes: it
  // stands for a length that was not given, which `decodeFills` later works out from the pixels.
  if (![widthPt, heightPt].every((length) => length >= 0 && length < Number.POSITIVE_INFINITY)) {
    throw unsupportedEffect("Invalid physical image effect dimensions");
  }
  const picture = { path, mimeType, load, owner };
  const size = await sizeForEffects(picture, recipe, options);
  // Where the picture has a size, the key holds what `retainedSize` makes of it instead of the raw
  // target, so that requests which come out at the same size share one entry. Without a size only
  // the target itself can tell them apart.
  const kept = size
    ? retainedSize(size, options)
    : { width: targetWidthPx, height: targetHeightPx };
  // Effects are measured against the shown size, so the same picture and recipe at another
  // `widthPt` or `heightPt` is another image. Anything else that comes to change the painted
  // pixels has to enter this key too, or one caller is given another's result.
  const key = [path, imageEffectRecipeKey(recipe), widthPt, heightPt, kept.width, kept.height];
  return decodedImageCacheOf(owner).acquire(key.join("|"), () =>
    makeEffectImage(picture, recipe, options, new ImageEffectWorkBudget()),
  );
}

interface PictureSource {
  readonly path: string;
  readonly mimeType: string;
  readonly load: ImageLoader;
  /**
   * Selects the cache in which the finished picture is kept; it is the loader unless the caller
   * names another object.
   */
  readonly owner: object;
}

/** Undefined for pictures without a size of their own. */
async function sizeForEffects(
  { path, mimeType, load, owner }: PictureSource,
  recipe: ImageEffectRecipe,
  options: AcquireOptions,
): Promise<Size | undefined> {
  if (isSvgType(mimeType)) return undefined;
  const { dimensions } = await probeImageHeader(path, mimeType, load, owner);
  // The fills are not decoded yet, so their pixels are left out here. `makeEffectImage` works the
  // size out again with them; this one only serves the key.
  return dimensions && largestEffectSize(recipe, dimensions, options);
}

/** The budget is for the picture and those in its fills together. */
async function makeEffectImage(
  picture: PictureSource,
  recipe: ImageEffectRecipe,
  options: AcquireOptions,
  budget: ImageEffectWorkBudget,
): Promise<ImageBitmap | undefined> {
  const source = await openSource(picture, options);
  if (!source) return undefined;
  // Fills come before the size, because their pixels count in how large the picture itself may be.
  const fills = await decodeFills(picture, source, recipe, options, budget);
  let fillPixels = 0;
  for (const { bitmap } of fills.values()) fillPixels += bitmap.width * bitmap.height;
  const size = largestEffectSize(recipe, source, options, fillPixels);
  // The planning and the run below must both get this recipe and this size. With the unsampled
  // recipe the planned work would not be that of the pixels really touched.
  const sampled = recipeAt(recipe, size, options);
  const { work, width, height, frame } = preflightImageEffects(sampled, size, fillPixels);
  // Charged before any effect of this picture runs. Its fills have charged the same budget by now,
  // since `decodeFills` was awaited.
  budget.charge(work);
  // The target is for the picture alone, without what its effects add.
  const { targetWidthPx = 0, targetHeightPx = 0 } = options;
  // The result is wider than the picture in it, so the target grows in proportion. With a target
  // of 200, a result of 500 and a frame of 400, it becomes 200 * 500 / 400 = 250, which leaves the
  // picture its 200. A target that was not given stays 0.
  const target = {
    targetWidthPx: (targetWidthPx * width) / frame.width,
    targetHeightPx: (targetHeightPx * height) / frame.height,
  };
  return applyEffects({ recipe: sampled, source, size, fills, target }, work);
}

/** Common formats are decoded where the effects run: reducing a photo takes its time. */
async function openSource(
  { path, mimeType, load, owner }: PictureSource,
  options: AcquireOptions,
): Promise<EffectSource | undefined> {
  if (!isSvgType(mimeType)) {
    const { format, dimensions } = await probeImageHeader(path, mimeType, load, owner);
    // The header alone decides here, and an oversized picture is refused before its part is
    // acquired. The part then goes on still encoded, with the dimensions from the header.
    if (dimensions && isDecodableImageFormat(format, false)) {
      checkSourceSize(dimensions);
      const { part } = await acquirePart(path, mimeType, load, owner);
      return { picture: part, ...dimensions };
    }
  }
  // SVG pictures, and formats not handled above, arrive as a bitmap and are measured by it.
  // `applyEffects` uses up the bitmaps of its job, so this must not be one that others still
  // paint.
  const image = await decodeOwnImage(path, mimeType, load, options, owner);
  return image && { picture: image, width: image.width, height: image.height };
}

/**
 * Keyed by the fill object itself: an effect that refers to the same object again finds its
 * bitmap, while equal but separate records are decoded separately.
 */
async function decodeFills(
  picture: PictureSource,
  source: Size,
  recipe: ImageEffectRecipe,
  options: AcquireOptions,
  budget: ImageEffectWorkBudget,
): Promise<ReadonlyMap<ImageFill, FramedBitmap>> {
  const { ex, ey } = samplingOf(recipe);
  // `||` rather than `??`, so that a length of 0 falls back as well. `ex` and `ey` are EMU per
  // source pixel: 96 pixels at 9525 EMU make 914400 EMU, or 72 points.
  const shownWidth = options.widthPt || (source.width * ex) / EMU_PER_POINT;
  const shownHeight = options.heightPt || (source.height * ey) / EMU_PER_POINT;
  // Only the decoders are passed on. The target size belongs to the picture that is filled, not to
  // its fills.
  const { tiff, svgDecoder } = options;
  const fills = new Map<ImageFill, FramedBitmap>();
  for (const effect of walkEffectTree(recipe.effects, false)) {
    const fill = fillOf(effect);
    if (fill?.fillType !== "image" || fills.has(fill)) continue;
    const size = effectFrameSize(shownWidth, shownHeight, fill.srcRect, fill.fillRect);
    // A tile keeps its natural size, so no shown size is given for it. Any other fill is
    // stretched, and its effects are measured against the size it is stretched to.
    const shown = fill.tile ? {} : { widthPt: size.width, heightPt: size.height };
    const fillOptions = { tiff, svgDecoder, ...shown };
    const image = await decodeFill(picture, fill, recipe, fillOptions, budget);
    // One missing fill fails the whole picture, rather than leaving an effect without its input.
    if (!image) throw unsupportedEffect("Image fill decode unavailable");
    fills.set(fill, withFrame(image));
  }
  return fills;
}

function decodeFill(
  { load, owner }: PictureSource,
  fill: ImageFill,
  recipe: ImageEffectRecipe,
  options: AcquireOptions,
  budget: ImageEffectWorkBudget,
): Promise<ImageBitmap | undefined> {
  const { imagePath, mimeType, svgImagePath, blipEffects = [], duotone, tile, dpi = 0 } = fill;
  // The SVG alternative is taken only by fills without effects of their own; those with effects
  // start from `imagePath`.
  if (blipEffects.length === 0 && !duotone) {
    return svgImagePath && hasSvgAlternative(fill)
      ? decodeOwnImage(svgImagePath, svgMimeType, load, options, owner)
      : decodeOwnImage(imagePath, mimeType, load, options, owner);
  }
  // A missing, zero or negative `dpi` counts as 96, which gives 914400 / 96 = 9525 EMU per pixel.
  const emuPerPixel = EMU_PER_INCH / (dpi > 0 ? dpi : 96);
  // The order matters: `effects` and `duotone` come last to replace those of the surrounding
  // recipe, even where the fill's duotone is undefined. Only an explicit false in `rotWithShape`
  // drops the host's rotation; when undefined, it is kept.
  const ownRecipe = {
    ...recipe,
    ...(tile && { emuPerPixelX: emuPerPixel, emuPerPixelY: emuPerPixel }),
    ...(fill.rotWithShape === false && { hostRotation: 0 }),
    effects: blipEffects,
    duotone,
  };
  // This recursion handles fills within fills. It passes on the same budget, so that nesting does
  // not win extra work.
  return makeEffectImage({ path: imagePath, mimeType, load, owner }, ownRecipe, options, budget);
}
