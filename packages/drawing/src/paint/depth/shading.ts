// How a piece of a solid looks in the light. That depends on the way it faces alone, and
// changes every colour in the same manner: to a share of it, and some white.

import type { ResolvedLightRig, Vector } from "./light-rigs.ts";
import { MATERIAL_PRESETS, type Material } from "./materials.ts";

/**
 * A look is seven numbers: the shares that are left of red, green and blue; how much is added to
 * each, 1 being full; and the share of its density.
 */
export const LOOK_LENGTH = 7;

/** Steep parts are those that the reader sees from the side. */
const STEEP_POWER = 5;

/** Writes the look of a piece whose normal, of length 1, is given. */
function shade(
  look: Float32Array,
  material: Material,
  { ambient, lights }: ResolvedLightRig,
  [nx, ny, nz]: Vector,
): void {
  const { specularShape, specularWhite, diffuseShape, diffuseWhite, emissive = 0 } = material;
  const { diffuseFresnel = 0, alphaFresnel = 0, diffuseAlpha = 1, power, blinn } = material;
  const { ambientAlpha = diffuseAlpha } = material;
  const falling = [0, 0, 0];
  const shining = [0, 0, 0];
  for (const { towards, half, rgb, diffuse, scale, offset, specular } of lights) {
    const facing = nx * towards[0] + ny * towards[1] + nz * towards[2];
    const fall = diffuse ? Math.max(0, facing * scale + offset) : 0;
    let shine = 0;
    if (specular && power > 0 && facing > 0) {
      const thrown = blinn
        ? nx * half[0] + ny * half[1] + nz * half[2]
        : 2 * facing * nz - towards[2];
      shine = Math.max(0, thrown) ** power;
    }
    for (let channel = 0; channel < 3; channel++) {
      falling[channel]! += fall * rgb[channel]!;
      shining[channel]! += shine * rgb[channel]!;
    }
  }
  const steepness = (1 - Math.max(0, nz)) ** STEEP_POWER;
  const gain = Math.max(0, 1 + diffuseFresnel * steepness);
  const fallen = (falling[0]! + falling[1]! + falling[2]!) / 3;
  const alpha =
    ambient + fallen > 0
      ? (ambient * ambientAlpha + fallen * diffuseAlpha) / (ambient + fallen)
      : 1;
  const body = clamp(alpha + alphaFresnel * steepness);
  // What shines is seen even on glass.
  const glare = (shining[0]! + shining[1]! + shining[2]!) / 3;
  const density = body + (1 - body) * clamp(glare * (specularShape + specularWhite));
  const part = (gain * body) / (density || 1);
  for (let channel = 0; channel < 3; channel++) {
    const light = ambient + falling[channel]!;
    const shine = shining[channel]! / (density || 1);
    look[channel] = (diffuseShape * light + emissive) * part + specularShape * shine;
    look[channel + 3] = diffuseWhite * light * part + specularWhite * shine;
  }
  look[6] = density;
}

function clamp(value: number): number {
  return Math.min(1, Math.max(0, value));
}

/**
 * The looks of all pieces that face the reader, in a square of `TABLE_SIDE` places each way. A
 * piece is found where its normal's x and y lie, divided by √(1 + z): that leaves steep ones room.
 */
export const TABLE_SIDE = 65;

export function shadingTable(
  materialName: string | undefined,
  rig: ResolvedLightRig,
  turn: (normal: Vector) => Vector,
): Float32Array {
  const material = MATERIAL_PRESETS.get(materialName ?? "") ?? MATERIAL_PRESETS.get("matte")!;
  const table = new Float32Array(TABLE_SIDE * TABLE_SIDE * LOOK_LENGTH);
  const middle = (TABLE_SIDE - 1) / 2;
  for (let place = 0; place < TABLE_SIDE * TABLE_SIDE; place++) {
    const column = place % TABLE_SIDE;
    const u = (column - middle) / middle;
    const v = ((place - column) / TABLE_SIDE - middle) / middle;
    const inside = Math.min(1, 1 / (Math.hypot(u, v) || 1));
    const z = 1 - (u * u + v * v) * inside * inside;
    const widen = inside * Math.sqrt(1 + z);
    const look = table.subarray(place * LOOK_LENGTH, (place + 1) * LOOK_LENGTH);
    shade(look, material, rig, turn([u * widen, v * widen, z]));
  }
  return table;
}
