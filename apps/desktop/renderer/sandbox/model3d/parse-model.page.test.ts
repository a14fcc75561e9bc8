/*
 * Builds small STL, OBJ and glTF files in memory and runs them through parseModel in a browser.
 * Most checks read the size label, which shows at once whether the format, the unit and the upward
 * axis were understood. The others cover what is refused: claims of memory, too many triangles,
 * pictures that are too large, and addresses outside the file. A refused picture leaves the model
 * standing, while the other refusals reject the whole file.
 */
import { Mesh, type MeshStandardMaterial } from "three";
import { expect, test, vi } from "vitest";
import { extentOf, sizeLabel } from "./framing.ts";
import { parseModel } from "./parse-model.ts";

/** Its corners span a box of this size. */
function triangle(x: number, y: number, z: number): readonly (readonly number[])[] {
  return [
    [0, 0, 0],
    [x, y, 0],
    [x, y, z],
  ];
}

type Triangle = ReturnType<typeof triangle>;

/**
 * Header and count take 84 bytes, and each triangle 50: 12 for a normal, 36 for the corners and 2
 * more. The normals stay zero, as parseStl computes its own. The length must fit the count
 * exactly, 134 bytes for one triangle, because parseModel knows binary STL by that.
 */
function binaryStl(triangles: readonly Triangle[], header = ""): BlobPart {
  const file = new Uint8Array(84 + 50 * triangles.length);
  file.set(new TextEncoder().encode(header));
  const view = new DataView(file.buffer);
  view.setUint32(80, triangles.length, true);
  triangles.forEach((corners, index) => {
    corners.flat().forEach((value, at) => {
      view.setFloat32(84 + 50 * index + 12 + 4 * at, value, true);
    });
  });
  return file;
}

function textStl(corners: Triangle): string {
  const vertices = corners.map((corner) => `vertex ${corner.join(" ")}`).join("\n");
  return `solid box\nfacet normal 0 0 1\nouter loop\n${vertices}\nendloop\nendfacet\nendsolid box`;
}

function obj(corners: Triangle): string {
  return [...corners.map((corner) => `v ${corner.join(" ")}`), "f 1 2 3"].join("\n");
}

/**
 * Entries in `more` replace whole top-level entries and are not merged into them, so a test that
 * gives `accessors` must list all that its meshes use. The last corner serves as `max`, which
 * holds only for sizes that aren't negative.
 */
function gltf(corners: Triangle, more: object = {}): string {
  const bytes = new Uint8Array(new Float32Array(corners.flat()).buffer);
  const uri = `data:application/octet-stream;base64,${btoa(String.fromCharCode(...bytes))}`;
  const position = { bufferView: 0, componentType: 5126, count: 3, type: "VEC3" };
  return JSON.stringify({
    asset: { version: "2.0" },
    scene: 0,
    scenes: [{ nodes: [0] }],
    nodes: [{ mesh: 0 }],
    meshes: [{ primitives: [{ attributes: { POSITION: 0 }, material: 0 }] }],
    materials: [{}],
    accessors: [{ ...position, min: [0, 0, 0], max: corners[2] }],
    bufferViews: [{ buffer: 0, byteLength: bytes.length }],
    buffers: [{ byteLength: bytes.length, uri }],
    ...more,
  });
}

async function sizeOf(file: BlobPart): Promise<string> {
  return sizeLabel(extentOf(await parseModel(await new Blob([file]).arrayBuffer())));
}

// Labels give x, z and y of the scene in millimetres, with one decimal below 100. The STL corner
// 25, 12.34, 5 is turned and scaled to 0.025, 0.005, -0.01234 metres, hence "25 × 12.3 × 5 mm".
// The header "v 1" and the last line "f 1" would each pass for OBJ if STL weren't ruled out first.
test.each([
  ["STL is in millimetres, and z is up", binaryStl([triangle(25, 12.34, 5)]), "25 × 12.3 × 5 mm"],
  ["STL may begin like any other file", binaryStl([triangle(9, 9, 9)], "v 1"), "9 × 9 × 9 mm"],
  ["STL may be text like OBJ", `${textStl(triangle(1, 2, 3))}\nf 1`, "1 × 2 × 3 mm"],
  ["OBJ is in metres, and y is up", obj(triangle(1.25, 0.0999, 2)), "1250 × 2000 × 99.9 mm"],
  ["glTF may begin with an empty line", `\n${gltf(triangle(1, 2, 3))}`, "1000 × 3000 × 2000 mm"],
])("%s", async (_name, file, size) => {
  expect(await sizeOf(file)).toBe(size);
});

// Words match neither glTF nor OBJ and so end up with the STL reader. The address "/corners" is
// swapped for empty data, which leaves no corners to read.
test.each([
  ["without triangles", binaryStl([])],
  ["with a corner that is no number", obj(triangle(Number.NaN, 1, 1))],
  ["of words", "hello"],
  [
    "whose corners are elsewhere",
    gltf(triangle(1, 1, 1), { buffers: [{ byteLength: 36, uri: "/corners" }] }),
  ],
])("A file %s has nothing to show", async (_name, file) => {
  await expect(sizeOf(file)).rejects.toThrow();
});

// Both go beyond the file's length plus 64 MiB: 60 million points of three 4-byte numbers make 720
// MB, and nine copies of 9 MB make 81 MB.
test.each([
  [
    "that claims points without data",
    gltf(triangle(1, 1, 1), { accessors: [{ componentType: 5126, count: 6e7, type: "VEC3" }] }),
  ],
  [
    "that names its one buffer again and again",
    gltf(triangle(1, 1, 1), { bufferViews: Array(9).fill({ buffer: 0, byteLength: 9e6 }) }),
  ],
])("A file %s is refused before it takes the memory", async (_name, file) => {
  await expect(sizeOf(file)).rejects.toThrow("claims far more");
});

// The indices have no data, so they are all zero and cost the file nothing. Each node draws 90,000
// corners: 100 nodes make 9 million, 1000 make 90 million, and the limit is 60 million.
test("A small file that shows one piece again and again is never drawn", async () => {
  const box = { min: [0, 0, 0], max: [1, 1, 1] };
  const corners = { ...box, bufferView: 0, componentType: 5126, count: 3, type: "VEC3" };
  const model = (nodes: number) =>
    gltf(triangle(1, 1, 1), {
      accessors: [corners, { componentType: 5121, type: "SCALAR", count: 90_000 }],
      meshes: [{ primitives: [{ attributes: { POSITION: 0 }, indices: 1 }] }],
      nodes: Array(nodes).fill({ mesh: 0 }),
      scenes: [{ nodes: Array.from({ length: nodes }, (_, at) => at) }],
    });
  expect(await sizeOf(model(100))).toBe("1000 × 1000 × 1000 mm");
  await expect(sizeOf(model(1000))).rejects.toThrow("too many triangles");
});

/** A picture of one colour, which takes next to no bytes. */
async function plainPicture(width: number, height: number): Promise<string> {
  const canvas = new OffscreenCanvas(width, height);
  canvas.getContext("2d")?.fillRect(0, 0, width, height);
  const bytes = new Uint8Array(await (await canvas.convertToBlob()).arrayBuffer());
  // Goes byte by byte, as spreading a long array into arguments can exceed what a call takes.
  return `data:image/png;base64,${btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join(""))}`;
}

test("Pictures on a model keep no more pixels than all may have together", async () => {
  const uri = await plainPicture(8192, 4096);
  const textured = gltf(triangle(1, 1, 1), {
    materials: [
      { pbrMetallicRoughness: { baseColorTexture: { index: 0 } }, normalTexture: { index: 1 } },
    ],
    textures: [{ source: 0 }, { source: 1 }],
    images: Array(8).fill({ uri }),
  });
  const model = await parseModel(await new Blob([textured]).arrayBuffer());
  const widths: number[] = [];
  model.traverse((part) => {
    if (!(part instanceof Mesh)) return;
    const { map, normalMap } = part.material as MeshStandardMaterial;
    for (const picture of [map, normalMap])
      if (picture?.image instanceof ImageBitmap) widths.push(picture.image.width);
  });
  // All eight listed images count, though only two are used: 2 ** 25 pixels by eight leaves 2 **
  // 22 for each, and at twice as wide as high that is 2896 across.
  expect(widths).toEqual([2896, 2896]);
});

// The header alone gives 16,384 × 8192, which is 2 ** 27 pixels and twice what one source may
// have.
test("A picture that would fill the memory is not even decoded", async () => {
  const decode = vi.spyOn(window, "createImageBitmap");
  const header = new DataView(new ArrayBuffer(33));
  [0x89504e47, 0x0d0a1a0a, 13, 0x49484452, 16_384, 8192, 0x08060000].forEach((word, index) => {
    header.setUint32(4 * index, word);
  });
  const bytes = String.fromCharCode(...new Uint8Array(header.buffer));
  const textured = gltf(triangle(1, 1, 1), {
    materials: [{ pbrMetallicRoughness: { baseColorTexture: { index: 0 } } }],
    textures: [{ source: 0 }],
    images: [{ uri: `data:image/png;base64,${btoa(bytes)}` }],
  });
  expect(await sizeOf(textured)).toBe("1000 × 1000 × 1000 mm");
  expect(decode).not.toHaveBeenCalled();
  decode.mockRestore();
});

test("What a model refers to outside its file is never asked for", async () => {
  const asked = vi.spyOn(window, "fetch");
  const textured = gltf(triangle(1, 1, 1), {
    materials: [{ pbrMetallicRoughness: { baseColorTexture: { index: 0 } } }],
    textures: [{ source: 0 }],
    images: [{ uri: "https://example.com/seen.png" }],
  });
  expect(await sizeOf(textured)).toBe("1000 × 1000 × 1000 mm");
  // Loaders may call fetch with a string or a Request, and wrapping either in a new Request gives
  // its address.
  const addresses = asked.mock.calls.map(([request]) => new Request(request).url.slice(0, 5));
  expect(new Set(addresses)).toEqual(new Set(["data:"]));
  asked.mockRestore();
});
