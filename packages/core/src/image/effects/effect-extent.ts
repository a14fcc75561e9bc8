// How far the effects of a picture reach beyond it, and whether they look back at it:
// told from the recipe alone, before the picture is there.

import type { PictureEffect, Shadow } from "../../drawingml/effect-records.ts";
import { walkEffectTree } from "./recipe.ts";

/** EMU; undefined when it cannot be told. The margin is added for each effect that spreads. */
export function effectExtent(
  effects: readonly PictureEffect[],
  margin: number,
): number | undefined {
  let reach = 0;
  let spreading = 0;
  for (const effect of walkEffectTree(effects, false)) {
    const own = reachOf(effect, margin);
    if (own === undefined || !Number.isFinite(own)) return undefined;
    reach += own;
    if (spreadingEffects.has(effect.type)) spreading++;
  }
  return reach > 0 ? reach + spreading * margin : 0;
}

/** A reference to "fill" or "fillLine" means the picture as it was. */
export function effectsReferenceSource(effects: readonly PictureEffect[]): boolean {
  for (const effect of walkEffectTree(effects, false)) {
    if (effect.type !== "reference") continue;
    if (effect.reference === "fill" || effect.reference === "fillLine") return true;
  }
  return false;
}

const spreadingEffects: ReadonlySet<PictureEffect["type"]> = new Set([
  "blur",
  "alphaOutset",
  "glow",
  "shadow",
  "presetShadow",
  "reflection",
]);

function reachOf(effect: PictureEffect, margin: number): number | undefined {
  switch (effect.type) {
    case "blur":
      return effect.grow ? effect.radius : 0;
    case "alphaOutset":
      return Math.max(0, effect.radius);
    case "glow":
      return effect.glow.radius;
    case "shadow":
      return effect.inner ? 0 : shadowReach(effect.shadow);
    case "presetShadow":
      return effect.shadows.reduce<number | undefined>((sum, shadow) => {
        const reach = shadowReach(shadow);
        return sum === undefined || reach === undefined ? undefined : sum + reach;
      }, 0);
    case "reflection": {
      const { sx, sy, kx, ky, dist, blur } = effect.reflection;
      const isLarger = Math.abs(sx) > 1 || Math.abs(sy) > 1;
      return isLarger || kx || ky ? undefined : margin + dist + blur;
    }
    case "relativeOffset":
      return effect.tx === 0 && effect.ty === 0 ? 0 : undefined;
    case "transform":
    case "reference":
    case "definitions":
      return undefined;
    default:
      return 0;
  }
}

function shadowReach({ sx = 1, sy = 1, kx, ky, dist, blur }: Shadow): number | undefined {
  return sx !== 1 || sy !== 1 || kx || ky ? undefined : dist + blur;
}
