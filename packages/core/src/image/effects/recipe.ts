// What a document's effects do to one picture. Recipes come out of documents: one that
// is malformed, endless or too long is refused before a pixel is touched.

import type { Duotone } from "../../drawingml/drawing-records.ts";
import type { EffectContainer, PictureEffect } from "../../drawingml/effect-records.ts";
import { EMU_PER_PIXEL } from "../../drawingml/emu.ts";
import { OoxmlDecodedImageLimitError } from "../../errors/coded-errors.ts";
import { isRecord } from "../../errors/record-checks.ts";
import { hasValidParameters, isDuotone } from "./effect-parameters.ts";
import { MAX_EFFECTS, unsupportedEffect } from "./work-budget.ts";

export interface ImageEffectRecipe {
  /** Effects are applied in this order. */
  readonly effects: readonly PictureEffect[];
  /** Comes last, unless the effects have a duotone of their own. */
  readonly duotone?: Duotone;
  /** What a pixel of the picture covers on the page; absent is 96 pixels to the inch. */
  readonly emuPerPixelX?: number;
  readonly emuPerPixelY?: number;
  /** How the shape that shows the picture lies on the page; degrees. */
  readonly hostRotation?: number;
  readonly hostFlipH?: boolean;
  readonly hostFlipV?: boolean;
}

/** Pictures without effects may come with a plain duotone instead. */
export function isImageEffectRecipe(value: unknown): value is ImageEffectRecipe {
  return isRecord(value) && Array.isArray(value.effects);
}

export function samplingOf({
  emuPerPixelX = EMU_PER_PIXEL,
  emuPerPixelY = EMU_PER_PIXEL,
}: ImageEffectRecipe): { readonly ex: number; readonly ey: number } {
  return { ex: emuPerPixelX, ey: emuPerPixelY };
}

/** The containers that effects may refer to, by name. */
export function validateImageEffects(
  recipe: ImageEffectRecipe,
): ReadonlyMap<string, EffectContainer> {
  const { effects, duotone, hostRotation = 0, hostFlipH = false, hostFlipV = false } = recipe;
  const { ex, ey } = samplingOf(recipe);
  if (!(ex > 0 && ey > 0 && Number.isFinite(ex + ey))) {
    throw unsupportedEffect("Invalid effect sampling");
  }
  if (
    !Number.isFinite(hostRotation) ||
    typeof hostFlipH !== "boolean" ||
    typeof hostFlipV !== "boolean"
  ) {
    throw unsupportedEffect("Invalid host orientation");
  }
  if (duotone && !isDuotone(duotone)) throw malformed();
  for (const effect of walkEffectTree(effects)) checkEffect(effect, duotone);
  return containersByName(effects);
}

function checkEffect(effect: PictureEffect, duotone: Duotone | undefined): void {
  switch (effect.type) {
    case "unsupported":
      throw unsupportedEffect(`Malformed CT_Blip effect: ${effect.effect}`);
    case "effectCountLimit":
      throw Number.isSafeInteger(effect.observed) && effect.observed > MAX_EFFECTS
        ? tooManyEffects(effect.observed)
        : unsupportedEffect("Invalid effect-count record");
    case "duotone":
      if (!isDuotone(duotoneOf(effect, duotone))) throw malformed();
      return;
    default:
      if (!hasValidParameters(effect)) throw malformed();
  }
}

export function duotoneOf(
  { clr1, clr2 }: Partial<Duotone>,
  duotoneOfRecipe: Duotone | undefined,
): Duotone | undefined {
  return clr1 && clr2 ? { clr1, clr2 } : duotoneOfRecipe;
}

function malformed(): Error {
  return unsupportedEffect("Malformed image effect parameters");
}

export function tooManyEffects(observed: number): Error {
  return new OoxmlDecodedImageLimitError("image-effect-count", MAX_EFFECTS, observed);
}

function containersByName(effects: readonly PictureEffect[]): Map<string, EffectContainer> {
  const containers = new Map<string, EffectContainer>();
  for (const effect of walkEffectTree(effects, false)) {
    for (const container of containersOf(effect)) {
      if (container.name === undefined) continue;
      if ((containers.get(container.name) ?? container) !== container) {
        throw unsupportedEffect("Duplicate effect container name");
      }
      containers.set(container.name, container);
    }
  }
  return containers;
}

/** The type of the value may promise more than a document keeps. */
function isObject(value: unknown): boolean {
  return isRecord(value);
}

/** Each effect before what it contains. With image fills come the effects of their pictures. */
export function* walkEffectTree(
  effects: readonly PictureEffect[],
  enterImageFills = true,
): Generator<PictureEffect> {
  const path = new Set<unknown>();
  let count = 0;
  yield* walk(effects);

  function* walk(list: readonly PictureEffect[]): Generator<PictureEffect> {
    if (!Array.isArray(list)) throw unsupportedEffect("Invalid effect list");
    if (path.has(list)) throw unsupportedEffect("Cyclic effect or image fill");
    path.add(list);
    for (const effect of list) {
      count++;
      if (count > MAX_EFFECTS) throw tooManyEffects(count);
      if (!isObject(effect)) throw unsupportedEffect("Invalid effect node");
      yield effect;
      if (enterImageFills) {
        const fill = fillOf(effect);
        if (fill?.fillType === "image" && fill.blipEffects) yield* walk(fill.blipEffects);
      }
      for (const container of containersOf(effect)) yield* walk(container.effects);
    }
    path.delete(list);
  }
}

export function fillOf(effect: PictureEffect) {
  if (effect.type !== "fill" && effect.type !== "fillOverlay") return undefined;
  if (!isObject(effect.fill)) throw unsupportedEffect("Invalid effect fill");
  return effect.fill;
}

function containersOf(effect: PictureEffect): readonly EffectContainer[] {
  switch (effect.type) {
    case "definitions":
      return checkedContainers(effect.containers);
    case "alphaMod":
    case "container":
    case "blend":
      return checkedContainers([effect.container]);
    default:
      return [];
  }
}

export type ContainerEffect = Extract<
  PictureEffect,
  { type: "alphaMod" | "container" | "blend" | "reference" }
>;

/** "source" is the picture as it was before all effects. */
export function containerOf(
  effect: ContainerEffect,
  named: ReadonlyMap<string, EffectContainer>,
): EffectContainer | "source" | "nothing" {
  if (effect.type !== "reference") return effect.container;
  const container = named.get(effect.reference);
  if (container) return container;
  switch (effect.reference) {
    case "fill":
    case "fillLine":
      return "source";
    case "line":
    case "children":
      return "nothing";
    default:
      throw unsupportedEffect("Invalid effect container reference");
  }
}

function checkedContainers(containers: readonly EffectContainer[]): readonly EffectContainer[] {
  if (!Array.isArray(containers) || containers.length > MAX_EFFECTS) {
    throw unsupportedEffect("Invalid effect definitions");
  }
  for (const container of containers) {
    if (!isObject(container) || (container.kind !== "tree" && container.kind !== "sib")) {
      throw unsupportedEffect("Invalid effect container");
    }
  }
  return containers;
}
