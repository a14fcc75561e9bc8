/*
 * Gives a picture without effects its bare duotone, if any, and otherwise one recipe that joins
 * effects, duotone and the host's turn.
 */
import type { Duotone, ImageFill } from "../drawingml/drawing-records.ts";
import { EMU_PER_INCH } from "../drawingml/emu.ts";
import type { ImageEffectRecipe } from "./effects/recipe.ts";

/** How a picture, or the shape that it fills, is turned. */
export interface PictureHost {
  readonly rotation?: number | undefined;
  readonly flipH?: boolean | undefined;
  readonly flipV?: boolean | undefined;
}

/** What happens to a picture before it is painted. */
export function pictureChange(
  picture: Partial<Pick<ImageFill, "blipEffects" | "duotone" | "rotWithShape" | "tile" | "dpi">>,
  { rotation = 0, flipH = false, flipV = false }: PictureHost,
): ImageEffectRecipe | Duotone | undefined {
  const { blipEffects, duotone, rotWithShape, tile, dpi = 0 } = picture;
  if (!blipEffects?.length) return duotone;
  // Without a positive dpi 96 is taken: 914,400 / 96 = 9525. Only tiled pictures pass it on.
  const emuPerPixel = EMU_PER_INCH / (dpi > 0 ? dpi : 96);
  // Only an explicit false drops the rotation; the flips are handed on either way.
  return {
    effects: blipEffects,
    ...(duotone && { duotone }),
    hostRotation: rotWithShape === false ? 0 : rotation,
    hostFlipH: flipH,
    hostFlipV: flipV,
    ...(tile && { emuPerPixelX: emuPerPixel, emuPerPixelY: emuPerPixel }),
  };
}
