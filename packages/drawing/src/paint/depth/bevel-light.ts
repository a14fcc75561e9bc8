// Which of its two bevels a shape shows, and how that looks in the light of its scene.

import type { Bevel, Effects3D } from "@orvane/core/models/slide";
import { cameraFacing } from "./camera.ts";
import { resolveLightRig, type Vector } from "./light-rigs.ts";
import type { Scene } from "./scene.ts";
import { shadingTable } from "./shading.ts";

export interface LitBevel extends Bevel {
  /** The table that tells how each piece of its surface looks. */
  readonly looks: Float32Array;
}

const KEPT_TABLES = 16;
const tables = new Map<string, Float32Array>();

/** Nothing for a side without a bevel. */
export function litBevelOf({ scene3d, sp3d }: Effects3D, scene?: Scene): LitBevel | undefined {
  const bevel = scene?.backFacing ? sp3d?.bevelB : sp3d?.bevelT;
  if (!bevel || !(bevel.w > 0 && bevel.h > 0)) return undefined;
  const { lightRig } = scene3d ?? {};
  const material = sp3d?.prstMaterial;
  return {
    ...bevel,
    get looks() {
      const key = JSON.stringify([material, lightRig, scene?.backFacing && scene.camera]);
      const table =
        tables.get(key) ?? shadingTable(material, resolveLightRig(lightRig), turnOfBack(scene));
      if (!tables.has(key) && tables.size >= KEPT_TABLES) tables.clear();
      tables.set(key, table);
      return table;
    },
  };
}

/** The light falls on the face as on a flat shape; on the back it does as the camera shows it. */
function turnOfBack(scene: Scene | undefined): (normal: Vector) => Vector {
  if (!scene?.backFacing) return (normal) => normal;
  const [ax, ay, az, bx, by, bz, cx, cy, cz] = cameraFacing(scene.camera).rotation;
  return ([x, y, z]) => [
    ax * x + ay * y - az * z,
    bx * x + by * y - bz * z,
    cx * x + cy * y - cz * z,
  ];
}
