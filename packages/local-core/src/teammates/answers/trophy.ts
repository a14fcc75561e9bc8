// A small cup as a 3-D model: outlines turned round their axis, as on a lathe.

import type { MadeFile } from "./reply.ts";

interface TurnedPart {
  /** Radius and height in millimetres, from the axis outwards, up, and back to the axis. */
  readonly outline: readonly (readonly [number, number])[];
  /**
   * Red, green and blue from 0 to 1, as glTF takes them. The model adds an alpha of 1, so no part
   * is see-through.
   */
  readonly color: readonly [number, number, number];
  readonly metallic: number;
}

const foot: TurnedPart = {
  outline: [
    [0, 0],
    [25, 0],
    [25, 4],
    [21, 18],
    [0, 18],
  ],
  color: [0.04, 0.035, 0.05],
  metallic: 0,
};

const cup: TurnedPart = {
  outline: [
    [0, 18],
    [13, 18],
    [12, 21],
    [5, 26],
    [4, 36],
    [8, 41],
    [19, 48],
    [26, 60],
    [29, 84],
    [27, 84],
    [24, 61],
    [17, 50],
    [0, 45],
  ],
  color: [0.83, 0.5, 0.08],
  metallic: 0.9,
};

/**
 * Divisible by four, so that corners fall exactly on both horizontal axes (sides 0, 7, 14 and 21).
 * The bounds given in the model rely on this.
 */
const SIDES = 28;

function turn({ outline }: TurnedPart): Float32Array {
  // Side 28 has the angle of side 0 but for rounding, which closes the ring. Heights go along y,
  // which is up in glTF, and millimetres become metres.
  const point = (index: number, side: number) => {
    const [radius, height] = outline[index] ?? [0, 0];
    const angle = (side / SIDES) * 2 * Math.PI;
    return [radius * Math.cos(angle), height, radius * Math.sin(angle)].map((mm) => mm / 1000);
  };
  const corners: number[] = [];
  // Each point is joined to the one before it, so n points give n - 1 rings. The foot has 5
  // points: 4 rings of 28 sides with 6 corners each make 672 corners.
  for (let index = 1; index < outline.length; index += 1) {
    for (let side = 0; side < SIDES; side += 1) {
      const [low, lowNext] = [point(index - 1, side), point(index - 1, side + 1)];
      const [high, highNext] = [point(index, side), point(index, side + 1)];
      // Two triangles for each side, counter-clockwise as seen from outside. An outline that ran
      // the other way would turn the faces inwards, where viewers may leave them out. On the axis,
      // one of the two has no area.
      corners.push(...low, ...high, ...highNext, ...low, ...highNext, ...lowNext);
    }
  }
  return new Float32Array(corners);
}

/** A binary glTF file: a description in JSON, then the corners of all triangles. */
function model(parts: readonly TurnedPart[]): Uint8Array {
  const corners = parts.map(turn);
  let end = 0;
  const bufferViews = corners.map(({ byteLength }) => {
    // The end moves on first, so the offset is found by going back. The foot takes bytes 0 to
    // 8064, and the cup begins at 8064. After the last part, this is the length of the whole
    // buffer.
    end += byteLength;
    return { buffer: 0, byteOffset: end - byteLength, byteLength };
  });
  const description = JSON.stringify({
    asset: { version: "2.0" },
    scenes: [{ nodes: [0] }],
    scene: 0,
    nodes: [{ mesh: 0 }],
    meshes: [
      { primitives: parts.map((_, at) => ({ attributes: { POSITION: at }, material: at })) },
    ],
    materials: parts.map(({ color, metallic }) => ({
      pbrMetallicRoughness: {
        baseColorFactor: [...color, 1],
        metallicFactor: metallic,
        roughnessFactor: 0.35,
      },
    })),
    accessors: parts.map(({ outline }, at) => {
      // glTF wants the bounds of all positions, and they must be in metres like the corners.
      const radius = Math.max(...outline.map(([reach]) => reach)) / 1000;
      const heights = outline.map(([, height]) => height / 1000);
      return {
        bufferView: at,
        componentType: 5126,
        type: "VEC3",
        count: (corners[at]?.length ?? 0) / 3,
        min: [-radius, Math.min(...heights), -radius],
        max: [radius, Math.max(...heights), radius],
      };
    }),
    bufferViews,
    buffers: [{ byteLength: end }],
  });
  // Chunks must end on a multiple of four bytes, and JSON is filled up with spaces: 1001
  // characters become 1004. Characters can be counted as bytes because the text is plain ASCII.
  const json = Buffer.from(description.padEnd(Math.ceil(description.length / 4) * 4));
  const header = (...words: number[]) => Buffer.from(new Uint32Array(words).buffer);
  // 28 is the file header of 12 bytes and the two chunk headers of 8 each. The corners need no
  // filling, as each number takes four bytes, and must follow in the order of the offsets.
  return Buffer.concat([
    Buffer.from("glTF"),
    header(2, 28 + json.length + end, json.length),
    Buffer.from("JSON"),
    json,
    header(end),
    Buffer.from("BIN\0"),
    ...corners.map(({ buffer }) => Buffer.from(buffer)),
  ]);
}

export const trophy = (): MadeFile => ({
  name: "bug-cup.glb",
  mimeType: "model/gltf-binary",
  bytes: model([foot, cup]),
});
