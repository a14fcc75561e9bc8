// Follows a recipe without touching pixels: how large the picture becomes, how much
// work that is, and how many pixels are held at once. A recipe that would pass a limit
// is refused before it costs anything. The steps are those of run.ts.

import type { EffectContainer, PictureEffect } from "../../drawingml/effect-records.ts";
import type { Size } from "../image-limits.ts";
import { blurPlan } from "./blur.ts";
import {
  type EffectGeometry,
  isSameExtent,
  pixelCount,
  unionGeometry,
  wholeFrame,
} from "./composite.ts";
import { effectsReferenceSource } from "./effect-extent.ts";
import { effectFillCost } from "./effect-fill.ts";
import { effectSubList, expandCompositeEffect, transformMatrix } from "./expand.ts";
import {
  type ContainerEffect,
  containerOf,
  type ImageEffectRecipe,
  samplingOf,
  tooManyEffects,
  validateImageEffects,
  walkEffectTree,
} from "./recipe.ts";
import { effectTransformGeometry } from "./resample.ts";
import {
  checkActivePixels,
  MAX_EFFECT_WORK,
  MAX_EFFECTS,
  unsupportedEffect,
  workLimitError,
} from "./work-budget.ts";

/**
 * The geometry is that of the picture after the last effect, which may be larger or smaller than
 * the source.
 */
export interface ImageEffectPlan extends EffectGeometry {
  readonly work: number;
  /** The most pixels that are held at once. */
  readonly peak: number;
}

/** Fails when the recipe passes a limit; `extraPixels` are held all the while. */
export function preflightImageEffects(
  recipe: ImageEffectRecipe,
  size: Size,
  extraPixels = 0,
): ImageEffectPlan {
  const plan = planImageEffects(recipe, size);
  // Written as a negation so that NaN is refused too; `plan.work > MAX_EFFECT_WORK` would let it
  // through.
  if (!(plan.work <= MAX_EFFECT_WORK)) throw workLimitError(plan.work);
  checkActivePixels(plan.peak + extraPixels);
  return plan;
}

export function planImageEffects(recipe: ImageEffectRecipe, size: Size): ImageEffectPlan {
  const { effects, duotone } = recipe;
  // The constructor validates the recipe, so a malformed one fails here, before its effects are
  // followed.
  const planner = new EffectPlanner(recipe, size);
  const { geometry, peak: peakOfEffects } = planner.planList(effects, planner.source);
  let { work } = planner;
  const sourcePixels = pixelCount(size);
  const pixels = pixelCount(geometry);
  // The recipe's own duotone costs one more pass, unless a duotone effect stands in the top-level
  // list.
  if (duotone && !effects.some(({ type }) => type === "duotone")) work += pixels;
  // The planner skips definitions without charging them; their work is added here instead.
  for (const effect of walkEffectTree(effects, false)) {
    if (effect.type === "definitions") work += effect.work;
  }
  const isRebuilt = peakOfEffects > sourcePixels || pixels !== sourcePixels;
  let peak = peakOfEffects;
  if (effectsReferenceSource(effects)) {
    peak += sourcePixels;
    work += sourcePixels;
  }
  // A source of 100 pixels with one effect that keeps its size has a peak of 100, giving max(100,
  // 300) + 100 = 400. If the effects hold more than the source or change the pixel count, the
  // source is counted twice.
  peak = Math.max(peak, 3 * pixels) + (isRebuilt ? 2 : 1) * sourcePixels;
  return { ...geometry, work, peak };
}

interface Stage {
  readonly geometry: EffectGeometry;
  readonly peak: number;
}

/**
 * Walks the effects recursively, handing geometry and peak back as stages while work and the
 * number of effects add up in the instance. The totals are never reset, so each plan needs a
 * planner of its own.
 */
class EffectPlanner {
  readonly source: EffectGeometry;
  work = 0;
  /** Those that others are made of included. */
  #effects = 0;
  readonly #recipe: ImageEffectRecipe;
  readonly #containers: ReadonlyMap<string, EffectContainer>;
  /**
   * The containers being planned right now, from the outermost inwards; it serves to detect
   * cycles.
   */
  readonly #path = new Set<EffectContainer>();

  constructor(recipe: ImageEffectRecipe, size: Size) {
    this.#recipe = recipe;
    this.#containers = validateImageEffects(recipe);
    this.source = { ...size, frame: wholeFrame(size) };
  }

  /**
   * Each effect starts from the geometry that the one before it left. As they run in turn, their
   * peaks are not added: the highest counts. An empty list leaves the start as it is.
   */
  planList(effects: readonly PictureEffect[], start: EffectGeometry): Stage {
    let geometry = start;
    let peak = pixelCount(start);
    for (const effect of effects) {
      const stage = this.#planEffect(effect, geometry);
      geometry = stage.geometry;
      peak = Math.max(peak, stage.peak);
    }
    return { geometry, peak };
  }

  #planEffect(effect: PictureEffect, geometry: EffectGeometry): Stage {
    this.#effects++;
    // Checked on every step, not once at the end: containers that refer to others several times
    // can multiply quickly, and this stops the recursion early.
    if (this.#effects > MAX_EFFECTS) throw tooManyEffects(this.#effects);
    if (effect.type === "definitions") return { geometry, peak: 0 };
    const pixels = pixelCount(geometry);
    this.work += pixels;
    const expansion = expandCompositeEffect(effect, geometry, this.#recipe);
    // The parts are charged on top of the pass for the effect itself. An empty expansion, as for a
    // soft edge of radius 0, leaves the geometry alone.
    if (expansion) return this.planList(expansion, geometry);

    switch (effect.type) {
      case "transform": {
        const matrix = transformMatrix(effect, this.#recipe);
        const transformed = effectTransformGeometry(geometry, matrix);
        this.work += 5 * pixelCount(transformed);
        return { geometry: transformed, peak: pixels + pixelCount(transformed) };
      }
      case "blur": {
        if (effect.radius === 0) break;
        const { ex, ey } = samplingOf(this.#recipe);
        // The radius is in EMU and is divided for each axis, as pixels need not be square: 12000
        // EMU at ex = 6000 and ey = 4000 are 2 pixels across and 3 down.
        const plan = blurPlan(geometry, effect.radius / ex, effect.radius / ey, effect.grow);
        this.work += plan.work;
        return { geometry: plan, peak: plan.activePixels };
      }
      case "alphaOutset":
      case "reflection":
      case "shadow": {
        const sub = this.planList(effectSubList(effect, geometry, this.#recipe), geometry);
        this.work += 3 * pixels + pixelCount(sub.geometry);
        // Only inner shadows get here, since outer ones were expanded above. They stay within the
        // picture, while the other two take on the extent of their sub-list.
        const outcome = effect.type === "shadow" ? geometry : sub.geometry;
        return { geometry: outcome, peak: pixels + sub.peak };
      }
      case "fill":
      case "fillOverlay": {
        const { work, extraPixels } = effectFillCost(effect.fill, pixels);
        this.work += work;
        return { geometry, peak: 3 * pixels + extraPixels };
      }
      case "alphaMod":
        // The container's outcome affects the peak but not the extent, which stays that of the
        // input.
        return { geometry, peak: this.#planContainer(effect, geometry).peak };
      case "container":
      case "reference":
        return this.#planContainer(effect, geometry);
      case "blend": {
        const outcome = this.#planContainer(effect, geometry);
        const union = unionGeometry(geometry, outcome.geometry);
        this.work += pixelCount(union);
        // While blending, the input, the container's outcome and the union are held together. That
        // can exceed the peak reached inside the container, or fall short of it.
        const held = pixels + pixelCount(outcome.geometry) + pixelCount(union);
        return { geometry: union, peak: Math.max(outcome.peak, held) };
      }
    }
    return { geometry, peak: pixels };
  }

  #planContainer(effect: ContainerEffect, geometry: EffectGeometry): Stage {
    const pixels = pixelCount(geometry);
    const container = containerOf(effect, this.#containers);
    if (container === "source") {
      this.work += pixelCount(this.source);
      return { geometry: this.source, peak: pixels + pixelCount(this.source) };
    }
    if (container === "nothing") return { geometry, peak: 2 * pixels };
    if (this.#path.has(container)) throw unsupportedEffect("Cyclic effect container");
    this.#path.add(container);
    const outcome =
      container.kind === "tree"
        ? this.#planCopy(container.effects, geometry)
        : this.#planSiblings(container.effects, geometry);
    // Removed again so that the same container may be used twice in a row; only one that is
    // reached from within itself is cyclic.
    this.#path.delete(container);
    return outcome;
  }

  /**
   * The input is kept while the effects run on its copy, hence its pixels on top of their peak.
   */
  #planCopy(effects: readonly PictureEffect[], geometry: EffectGeometry): Stage {
    const pixels = pixelCount(geometry);
    this.work += pixels;
    const stage = this.planList(effects, geometry);
    return { ...stage, peak: pixels + stage.peak };
  }

  /**
   * Every sibling starts from the same input, and the outcomes are laid over each other in a
   * result that grows to their union.
   */
  #planSiblings(effects: readonly PictureEffect[], geometry: EffectGeometry): Stage {
    let result = geometry;
    let peak = 2 * pixelCount(geometry);
    for (const effect of effects) {
      const own = this.#planCopy([effect], geometry);
      const union = unionGeometry(result, own.geometry);
      this.work += pixelCount(union);
      // A new image is needed only when the union outgrows the result. With an input of 100 pixels
      // and two siblings of 150 with equal extent, compositing the first holds 100 + 100 + 150 +
      // 150 = 500, the second 150 + 100 + 150 = 400.
      const grown = isSameExtent(union, result) ? 0 : pixelCount(union);
      const composited = pixelCount(geometry) + pixelCount(own.geometry) + grown;
      peak = Math.max(peak, pixelCount(result) + Math.max(own.peak, composited));
      result = union;
    }
    return { geometry: result, peak };
  }
}
