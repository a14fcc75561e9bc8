// Applies a recipe to the pixels of one picture. Each effect replaces the image by its
// outcome, and may write into the image's buffer: whoever still needs it hands in a copy.
// Needs no page, and therefore works in workers too.

import { invert, transformPoint } from "../../canvas/affine.ts";
import { parseColor } from "../../drawingml/colours.ts";
import type {
  BlendMode,
  EffectContainer,
  PictureEffect,
  Reflection,
  Shadow,
} from "../../drawingml/effect-records.ts";
import { applyDuotone, type Pixels } from "../pixel-pass.ts";
import { blurPlan, gaussianBlur } from "./blur.ts";
import { filterColours } from "./colour-filters.ts";
import {
  blendPixels,
  compositeImages,
  type EffectImage,
  pixelCount,
  transparentImage,
  wholeFrame,
  withExtent,
} from "./composite.ts";
import { effectsReferenceSource } from "./effect-extent.ts";
import { effectFillCost, type FillImages, renderEffectFill } from "./effect-fill.ts";
import {
  direction,
  effectSubList,
  expandCompositeEffect,
  hostTransform,
  transformMatrix,
} from "./expand.ts";
import { preflightImageEffects } from "./plan.ts";
import {
  type ContainerEffect,
  containerOf,
  duotoneOf,
  type ImageEffectRecipe,
  samplingOf,
  validateImageEffects,
} from "./recipe.ts";
import { resampleAffine } from "./resample.ts";
import { ImageEffectWorkBudget } from "./work-budget.ts";

/** Fails before it begins when the recipe is malformed or passes a limit. */
export function runImageEffects(
  pixels: Pixels,
  recipe: ImageEffectRecipe,
  images: FillImages = new Map(),
): EffectImage {
  let imagePixels = 0;
  for (const image of images.values()) imagePixels += pixelCount(image);
  // Preflight comes before any buffer is touched, so a refused recipe leaves the caller's pixels
  // as they were. Pixels of the fill images are counted in as well.
  const { work } = preflightImageEffects(recipe, pixels, imagePixels);
  const source = { ...pixels, frame: pixels.frame ?? wholeFrame(pixels) };
  return new EffectRun(recipe, images, work).run(source);
}

/**
 * Holds what all steps of one run share: the recipe, its named containers, the work budget and, if
 * needed, the untouched picture. Lists and effects call each other recursively, and an image
 * passed to #apply or #applyList is given up by its caller.
 */
class EffectRun {
  readonly #recipe: ImageEffectRecipe;
  readonly #images: FillImages;
  readonly #containers: ReadonlyMap<string, EffectContainer>;
  /** What was planned: a run that needs more is at fault, and stops. */
  readonly #budget: ImageEffectWorkBudget;
  /** The picture as it came, where effects refer to it. */
  #source: EffectImage | undefined;

  constructor(recipe: ImageEffectRecipe, images: FillImages, plannedWork: number) {
    this.#recipe = recipe;
    this.#images = images;
    // Validation also yields the map of names that references are looked up in.
    this.#containers = validateImageEffects(recipe);
    this.#budget = new ImageEffectWorkBudget(plannedWork);
  }

  run(source: EffectImage): EffectImage {
    const { effects, duotone } = this.#recipe;
    // Has to happen before the first effect, which may already overwrite the source's buffer.
    // Without a reference to it, the copy and its cost are saved.
    if (effectsReferenceSource(effects)) this.#source = this.#copy(source);
    const image = this.#applyList(source, effects);
    // Only the outermost list is searched here; a duotone inside a container does not stop the
    // recipe's own from being applied at the end.
    if (!duotone || effects.some(({ type }) => type === "duotone")) return image;
    this.#budget.charge(pixelCount(image));
    return applyDuotone(image, duotone.clr1, duotone.clr2);
  }

  #copy(image: EffectImage): EffectImage {
    this.#budget.charge(pixelCount(image));
    return { ...image, data: image.data.slice() };
  }

  #applyList(start: EffectImage, effects: readonly PictureEffect[]): EffectImage {
    // An empty list returns the very image it was given, not a copy.
    return effects.reduce((image, effect) => this.#apply(image, effect), start);
  }

  #apply(image: EffectImage, effect: PictureEffect): EffectImage {
    if (effect.type === "definitions") return image;
    this.#budget.charge(pixelCount(image));
    // An effect that can be expressed by simpler ones is replaced by their list, which comes back
    // through #apply and is charged step by step.
    const expansion = expandCompositeEffect(effect, image, this.#recipe);
    if (expansion) return this.#applyList(image, expansion);
    // Colour filters write into the image's own data; the result tells whether the effect was one
    // of them.
    if (filterColours(image.data, effect)) return image;

    switch (effect.type) {
      case "duotone": {
        const colours = duotoneOf(effect, this.#recipe.duotone);
        return colours ? applyDuotone(image, colours.clr1, colours.clr2) : image;
      }
      case "blur":
        return this.#blur(image, effect.radius, effect.grow);
      case "transform": {
        const result = resampleAffine(image, transformMatrix(effect, this.#recipe));
        this.#budget.charge(5 * pixelCount(result));
        return result;
      }
      case "alphaOutset": {
        // The sub-list runs on a copy, because the image still has to supply the colours. It is
        // then brought to the extent of the outcome, so that both buffers share the same indices,
        // and takes over only the alpha.
        const outset = this.#applyList(
          this.#copy(image),
          effectSubList(effect, image, this.#recipe),
        );
        const result = withExtent(image, outset);
        for (let at = 3; at < result.data.length; at += 4) result.data[at] = outset.data[at]!;
        return result;
      }
      case "reflection":
        fade(image, effect.reflection, this.#recipe);
        return this.#applyList(image, effectSubList(effect, image, this.#recipe));
      case "shadow": {
        // The image itself is needed afterwards for its alpha, so the shadow is cast from a copy
        // and then cut or padded to the image's extent.
        const cast = this.#applyList(this.#copy(image), effectSubList(effect, image, this.#recipe));
        shadeWhereBare(image, withExtent(cast, image), effect.shadow);
        return image;
      }
      case "fill":
        this.#budget.charge(effectFillCost(effect.fill, pixelCount(image)).work);
        return renderEffectFill(effect.fill, image, this.#recipe, this.#images);
      case "fillOverlay": {
        this.#budget.charge(effectFillCost(effect.fill, pixelCount(image)).work);
        const fill = renderEffectFill(effect.fill, image, this.#recipe, this.#images);
        blendPixels(image.data, 0, fill.data, 0, fill.data.length, effect.blend);
        return image;
      }
      case "alphaMod": {
        // The mask comes from a copy of the image and is aligned with it, then scales its alpha:
        // 128 under a mask of 128 becomes 128 * 128 / 255, about 64. Outside the mask's own extent
        // the image vanishes.
        const mask = withExtent(this.#evaluate(image, effect), image);
        for (let at = 3; at < image.data.length; at += 4) {
          image.data[at] = (image.data[at]! * mask.data[at]!) / 255;
        }
        return image;
      }
      case "container":
      case "reference":
        return this.#evaluate(image, effect);
      case "blend":
        return this.#composite(image, this.#evaluate(image, effect), effect.blend);
      default:
        return image;
    }
  }

  #blur(image: EffectImage, radius: number, grow: boolean): EffectImage {
    if (radius === 0) return image;
    const { ex, ey } = samplingOf(this.#recipe);
    // Radii come in EMU and are divided by the sampling of each axis, so a circle on the page may
    // be an ellipse in pixels. With 9525 EMU to a pixel, 57,150 gives 6. The cost is charged
    // before the blur starts.
    this.#budget.charge(blurPlan(image, radius / ex, radius / ey, grow).work);
    return gaussianBlur(image, radius / ex, radius / ey, grow);
  }

  /** Leaves the image as it is. */
  #evaluate(image: EffectImage, effect: ContainerEffect): EffectImage {
    const container = containerOf(effect, this.#containers);
    // Copied on each use, since the next effect may write into what is returned and later
    // references need the original.
    if (container === "source") return this.#copy(this.#source ?? image);
    if (container === "nothing") return transparentImage(image);
    // In a tree each effect continues from the outcome of the one before it.
    if (container.kind === "tree") return this.#applyList(this.#copy(image), container.effects);
    let result = transparentImage(image);
    for (const effect of container.effects) {
      // Siblings all start from the same image, each on its own copy, and later ones lie over
      // earlier ones. With no effects the result stays transparent.
      result = this.#composite(result, this.#apply(this.#copy(image), effect), "over");
    }
    return result;
  }

  #composite(backdrop: EffectImage, source: EffectImage, blend: BlendMode): EffectImage {
    const result = compositeImages(backdrop, source, blend);
    // The result can be larger than either input, so the charge goes by its size.
    this.#budget.charge(pixelCount(result));
    return result;
  }
}

/** What is left of an inner shadow's picture: the shadow, where nothing that was cast covers it. */
function shadeWhereBare(image: EffectImage, cast: EffectImage, { color, alpha }: Shadow): void {
  const { r, g, b } = parseColor(color);
  const { data } = image;
  for (let at = 0; at < data.length; at += 4) {
    data[at] = r;
    data[at + 1] = g;
    data[at + 2] = b;
    // Where the cast has alpha 0 the shadow shows in full, and where it has 255 nothing is left.
    // Cast two pixels to the right, a row of four opaque pixels keeps its first two.
    data[at + 3] = data[at + 3]! * alpha * (1 - cast.data[at + 3]! / 255);
  }
}

/** The picture before it is mirrored fades so that its reflection does from `stA` on. */
function fade(image: EffectImage, reflection: Reflection, recipe: ImageEffectRecipe): void {
  const { stA, endA, stPos, endPos, sx, sy, fadeDir = 90, rotWithShape } = reflection;
  const onPage = direction(fadeDir);
  const along =
    rotWithShape === false ? transformPoint(invert(hostTransform(recipe))!, onPage) : onPage;
  const { ex, ey } = samplingOf(recipe);
  // The fade is applied before mirroring, so its direction is turned round on each axis that the
  // reflection flips.
  const stepX = along.x * ex * (sx < 0 ? -1 : 1);
  const stepY = along.y * ey * (sy < 0 ? -1 : 1);
  const { data, width, height } = image;
  // Smallest value and total range of the projection over the picture, which bring every position
  // between 0 and 1. For two rows, sy -1 and a fade straight down, the upper row is at 0.75 and
  // the lower at 0.25: the lower edge, nearest to the reflection, comes first.
  const start = Math.min(0, stepX * width) + Math.min(0, stepY * height);
  const length = Math.abs(stepX * width) + Math.abs(stepY * height);
  for (let y = 0, at = 3; y < height; y++) {
    for (let x = 0; x < width; x++, at += 4) {
      const position = ((x + 0.5) * stepX + (y + 0.5) * stepY - start) / length;
      const share =
        endPos === stPos
          ? Number(position >= endPos)
          : Math.min(1, Math.max(0, (position - stPos) / (endPos - stPos)));
      data[at] = data[at]! * (stA + (endA - stA) * share);
    }
  }
}
