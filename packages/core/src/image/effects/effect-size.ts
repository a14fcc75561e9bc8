// The size at which a picture's effects run. Their lengths are measured on the page, so
// a picture that is too large for its effects can be done at a smaller size and looks
// the same.

import { EMU_PER_POINT } from "../../drawingml/emu.ts";
import { isOoxmlDecodedImageLimitError } from "../../errors/coded-errors.ts";
import type { Size } from "../image-limits.ts";
import { preflightImageEffects } from "./plan.ts";
import type { ImageEffectRecipe } from "./recipe.ts";

/** The size at which the picture is shown, in points. If it is absent or 0, the pixels decide. */
export interface ShownSize {
  readonly widthPt?: number;
  readonly heightPt?: number;
}

/** The recipe with the sampling of a picture of this size. */
export function recipeAt(
  recipe: ImageEffectRecipe,
  { width, height }: Size,
  { widthPt, heightPt }: ShownSize,
): ImageEffectRecipe {
  return {
    ...recipe,
    emuPerPixelX: widthPt ? (widthPt * EMU_PER_POINT) / width : recipe.emuPerPixelX,
    emuPerPixelY: heightPt ? (heightPt * EMU_PER_POINT) / height : recipe.emuPerPixelY,
  };
}

/** The largest within the limits. Fails when there is none, or when the size matters. */
export function largestEffectSize(
  recipe: ImageEffectRecipe,
  picture: Size,
  shown: ShownSize,
  extraPixels = 0,
): Size {
  const failureAt = (size: Size) => {
    try {
      preflightImageEffects(recipeAt(recipe, size, shown), size, extraPixels);
      return undefined;
    } catch (error) {
      return error;
    }
  };
  const { width, height } = picture;
  const failure = failureAt(picture);
  if (!failure) return { width, height };
  if (!isOoxmlDecodedImageLimitError(failure) || !shown.widthPt || !shown.heightPt) throw failure;

  const sizeOf = (reducedWidth: number) => ({
    width: reducedWidth,
    height: Math.max(1, Math.round((height * reducedWidth) / width)),
  });
  let [fitting, tooLarge] = [0, width];
  while (tooLarge - fitting > 1) {
    const middle = Math.floor((fitting + tooLarge) / 2);
    if (failureAt(sizeOf(middle))) tooLarge = middle;
    else fitting = middle;
  }
  if (fitting === 0) throw failure;
  return sizeOf(fitting);
}
