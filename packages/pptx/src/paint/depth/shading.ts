// How a piece of a solid looks in the light. That depends on the way it faces alone, and
// changes every colour in the same manner: to a share of it, and some white.

import type { Light, ResolvedLightRig, Vector } from "./light-rigs.ts";
import { MATERIAL_PRESETS, type Material } from "./materials.ts";

/**
 * Of red, green and blue, the shares that are left of the colour; then how much is added to
 * them, 1 being full; last, the share of its density.
 */
export type Look = readonly number[];
export const lookLength = 7;

/** Steep parts are those that the reader sees from the side. */
const steepPower = 5;

/** `normal` has a length of 1. */
export function shade(material: Material, rig: ResolvedLightRig, normal: Vector): Look {
  const { specularShape, specularWhite, diffuseShape, diffuseWhite, emissive = 0 } = material;
  const { diffuseFresnel = 0, alphaFresnel = 0, diffuseAlpha = 1 } = material;
  const { ambientAlpha = diffuseAlpha } = material;
  const { ambient, lights } = rig;
  const steepness = (1 - Math.max(0, normal[2])) ** steepPower;
  const gain = Math.max(0, 1 + diffuseFresnel * steepness);
  const falling = sumOf(lights, (light) => diffuseShare(light, normal));
  const shine = sumOf(lights, (light) => specularShare(material, light, normal));

  const brightness = ambient + mean(falling);
  const alpha =
    brightness > 0 ? (ambient * ambientAlpha + mean(falling) * diffuseAlpha) / brightness : 1;
  const body = clamp(alpha + alphaFresnel * steepness);
  // What shines is seen even on glass.
  const density = body + (1 - body) * clamp(mean(shine) * (specularShape + specularWhite));
  const part = density > 0 ? body / density : 0;
  const shines = density > 0 ? 1 / density : 0;
  return [
    ...falling.map(
      (light, channel) =>
        (diffuseShape * (ambient + light) + emissive) * gain * part +
        specularShape * shine[channel]! * shines,
    ),
    ...falling.map(
      (light, channel) =>
        diffuseWhite * (ambient + light) * gain * part + specularWhite * shine[channel]! * shines,
    ),
    density,
  ];
}

function diffuseShare({ towards, diffuse, scale, offset }: Light, normal: Vector): number {
  return diffuse ? Math.max(0, dot(normal, towards) * scale + offset) : 0;
}

function specularShare({ power, blinn }: Material, light: Light, normal: Vector): number {
  const facing = dot(normal, light.towards);
  if (!light.specular || power === 0 || facing <= 0) return 0;
  const thrown = blinn ? dot(normal, light.half) : 2 * facing * normal[2] - light.towards[2];
  return Math.max(0, thrown) ** power;
}

function sumOf(lights: readonly Light[], shareOf: (light: Light) => number): Vector {
  const sum: [number, number, number] = [0, 0, 0];
  for (const light of lights) {
    const share = shareOf(light);
    for (const channel of [0, 1, 2] as const) sum[channel] += share * light.rgb[channel];
  }
  return sum;
}

function dot(one: Vector, other: Vector): number {
  return one[0] * other[0] + one[1] * other[1] + one[2] * other[2];
}

function mean([red, green, blue]: Vector): number {
  return (red + green + blue) / 3;
}

function clamp(value: number): number {
  return Math.min(1, Math.max(0, value));
}

/**
 * The looks of all pieces that face the reader, in a square of `tableSide` places each way. A
 * piece is found where its normal's x and y lie, divided by √(1 + z): that leaves steep ones room.
 */
export const tableSide = 65;

export function shadingTable(
  materialName: string | undefined,
  rig: ResolvedLightRig,
  turn: (normal: Vector) => Vector,
): Float32Array {
  const material = MATERIAL_PRESETS.get(materialName ?? "") ?? MATERIAL_PRESETS.get("matte")!;
  const table = new Float32Array(tableSide * tableSide * lookLength);
  const middle = (tableSide - 1) / 2;
  for (let row = 0; row < tableSide; row++) {
    for (let column = 0; column < tableSide; column++) {
      const [u, v] = [(column - middle) / middle, (row - middle) / middle];
      const length = Math.hypot(u, v);
      const inside = Math.min(1, 1 / (length || 1));
      const z = 1 - (length * inside) ** 2;
      const widen = inside * Math.sqrt(1 + z);
      const look = shade(material, rig, turn([u * widen, v * widen, z]));
      table.set(look, (row * tableSide + column) * lookLength);
    }
  }
  return table;
}
