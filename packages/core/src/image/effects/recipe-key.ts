// Names a recipe in the keys of cached pictures. Only sound recipes have a name.

import { type ImageEffectRecipe, validateImageEffects } from "./recipe.ts";

export function imageEffectRecipeKey(recipe: ImageEffectRecipe): string {
  validateImageEffects(recipe);
  const { effects, duotone, emuPerPixelX, emuPerPixelY } = recipe;
  const { hostRotation = 0, hostFlipH = false, hostFlipV = false } = recipe;
  // Absent members of a list are written as null.
  return JSON.stringify([
    effects,
    duotone,
    emuPerPixelX,
    emuPerPixelY,
    hostRotation,
    hostFlipH,
    hostFlipV,
  ]);
}
