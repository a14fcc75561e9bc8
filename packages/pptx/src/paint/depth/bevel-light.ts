// Which of its two bevels a shape shows, and how that looks in the light of its scene.

import type { Bevel, Effects3D } from "@orvane/core/models/slide";
import type { Rotation } from "./camera.ts";
import { resolveLightRig, type Vector } from "./light-rigs.ts";
import type { Scene } from "./scene.ts";
import { shadingTable } from "./shading.ts";

export interface LitBevel extends Bevel {
  /** How pieces of its surface look; `turn` leads from the surface to the lights. */
  readonly looksUnder: (turn?: Rotation) => Float32Array;
}

const keptTables = 16;
const tables = new Map<string, Float32Array>();
// biome-ignore format: three rows
const upright: Rotation = [
  1, 0, 0,
  0, 1, 0,
  0, 0, 1,
];

/** Nothing for a side without a bevel. */
export function litBevelOf({ scene3d, sp3d }: Effects3D, scene?: Scene): LitBevel | undefined {
  const bevel = scene?.backFacing ? sp3d?.bevelB : sp3d?.bevelT;
  if (!bevel || !(bevel.w > 0 && bevel.h > 0)) return undefined;
  const { lightRig } = scene3d ?? {};
  const material = sp3d?.prstMaterial;
  return {
    ...bevel,
    looksUnder: (turn = upright) => {
      const key = JSON.stringify([material, lightRig, turn]);
      const known = tables.get(key);
      if (known) return known;
      const table = shadingTable(material, resolveLightRig(lightRig), (normal) =>
        rotate(turn, normal),
      );
      if (tables.size >= keptTables) tables.clear();
      tables.set(key, table);
      return table;
    },
  };
}

function rotate(turn: Rotation, [x, y, z]: Vector): Vector {
  return [
    turn[0] * x + turn[1] * y + turn[2] * z,
    turn[3] * x + turn[4] * y + turn[5] * z,
    turn[6] * x + turn[7] * y + turn[8] * z,
  ];
}
