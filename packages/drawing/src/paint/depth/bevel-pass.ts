// Turns a flat picture into one with bevelled edges, as the light shows them.

import type { Point } from "@orvane/core/canvas/affine";
import type { Surface } from "@orvane/core/canvas/surfaces";
import { type BevelShape, Relief } from "./relief.ts";
import { LOOK_LENGTH, TABLE_SIDE } from "./shading.ts";
import { silhouetteOf } from "./silhouette.ts";

export interface BevelLight {
  /** The table that tells how each piece of the surface looks. */
  readonly looks: Float32Array;
  /** Where the shape's own level direction leads on the picture; of length 1. */
  readonly level: Point;
}

export function paintBevelPass(
  { canvas, context }: Surface,
  bevel: BevelShape,
  light: BevelLight,
): void {
  const { width, height } = canvas;
  const image = context.getImageData(0, 0, width, height);
  const relief = new Relief(silhouetteOf(image), bevel);
  const face = new Float32Array(LOOK_LENGTH);
  lookAt(light.looks, 0, 0, face);
  let above = new Float32Array(2 * width);
  let own = new Float32Array(2 * width);
  let below = new Float32Array(2 * width);
  relief.writeRow(1, below);
  // Nothing reaches the outermost pixels.
  for (let y = 1; y < height - 1; y++) {
    [above, own, below] = [own, below, above];
    relief.writeRow(y + 1, below);
    shadeRow(image, y, { above, own, below }, light, face);
  }
  context.putImageData(image, 0, 0);
}

type Normals = Readonly<Record<"above" | "own" | "below", Float32Array>>;

const slope = new Float32Array(LOOK_LENGTH);

/** `face` is how level pieces look. */
function shadeRow(
  { data, width }: ImageData,
  y: number,
  { above, own, below }: Normals,
  { looks, level }: BevelLight,
  face: Float32Array,
): void {
  const { x: cos, y: sin } = level;
  for (let x = 1; x < width - 1; x++) {
    const pixel = 4 * (y * width + x);
    if (data[pixel + 3] === 0) continue;
    // Where two sides of a bevel meet, the pixels between them face halfway.
    const at = 2 * x;
    const u = own[at]! / 2 + (own[at - 2]! + own[at + 2]! + above[at]! + below[at]!) / 8;
    const v =
      own[at + 1]! / 2 + (own[at - 1]! + own[at + 3]! + above[at + 1]! + below[at + 1]!) / 8;
    let look = face;
    if (u !== 0 || v !== 0) {
      lookAt(looks, cos * u + sin * v, cos * v - sin * u, slope);
      look = slope;
    }
    data[pixel] = data[pixel]! * look[0]! + 255 * look[3]!;
    data[pixel + 1] = data[pixel + 1]! * look[1]! + 255 * look[4]!;
    data[pixel + 2] = data[pixel + 2]! * look[2]! + 255 * look[5]!;
    data[pixel + 3] = data[pixel + 3]! * look[6]!;
  }
}

/** The look lies between four entries of the table. */
function lookAt(looks: Float32Array, u: number, v: number, look: Float32Array): void {
  const middle = (TABLE_SIDE - 1) / 2;
  const x = middle + u * middle;
  const y = middle + v * middle;
  const left = Math.min(TABLE_SIDE - 2, Math.floor(x));
  const top = Math.min(TABLE_SIDE - 2, Math.floor(y));
  const right = x - left;
  const down = y - top;
  const upper = (top * TABLE_SIDE + left) * LOOK_LENGTH;
  const lower = upper + TABLE_SIDE * LOOK_LENGTH;
  for (let term = 0; term < LOOK_LENGTH; term++) {
    const above = looks[upper + term]! * (1 - right) + looks[upper + LOOK_LENGTH + term]! * right;
    const below = looks[lower + term]! * (1 - right) + looks[lower + LOOK_LENGTH + term]! * right;
    look[term] = above * (1 - down) + below * down;
  }
}
