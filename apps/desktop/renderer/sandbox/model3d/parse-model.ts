// Reads a 3-D model by its content alone: glTF, OBJ or STL, whatever its name says.
// The scene's unit is the metre, and y is up. Nothing outside the file is ever fetched.

import {
  type BufferGeometry,
  InstancedMesh,
  Line,
  LoadingManager,
  Mesh,
  MeshStandardMaterial,
  type Object3D,
  Points,
} from "three";
import { GLTFLoader } from "three/addons/loaders/GLTFLoader.js";
import { OBJLoader } from "three/addons/loaders/OBJLoader.js";
import { STLLoader } from "three/addons/loaders/STLLoader.js";
import { claimedBytes } from "./claimed-bytes.ts";
import { SurfacePictures } from "./surface-pictures.ts";

const HEAD_BYTES = 65_536;
/** Honest models hold what they claim, but for shapes that list only what moves in them. */
const CLAIMED_BEYOND_FILE = 64 * 1024 * 1024;

/**
 * Those of twenty million triangles. A browser ends what draws its windows when one picture
 * keeps it busy for long, and may draw no model any more.
 */
const MOST_CORNERS = 60_000_000;

export async function parseModel(bytes: ArrayBuffer): Promise<Object3D> {
  const model = await readModel(bytes);
  if (drawnCorners(model) > MOST_CORNERS) throw new Error("The model shows too many triangles");
  return model;
}

/** A small file may show the same piece thousands of times. */
function drawnCorners(model: Object3D): number {
  let corners = 0;
  model.traverse((part) => {
    if (!(part instanceof Mesh || part instanceof Line || part instanceof Points)) return;
    const { index, attributes } = part.geometry as BufferGeometry;
    const copies = part instanceof InstancedMesh ? part.count : 1;
    corners += copies * ((index ?? attributes.position)?.count ?? 0);
  });
  return corners;
}

async function readModel(bytes: ArrayBuffer): Promise<Object3D> {
  const headBytes = new Uint8Array(bytes, 0, Math.min(HEAD_BYTES, bytes.byteLength));
  const head = new TextDecoder().decode(headBytes);
  if (/^(?:glTF|\s*\{)/.test(head)) return parseGltf(bytes);
  return looksLikeObj(bytes, head) ? parseObj(bytes) : parseStl(bytes);
}

async function parseGltf(bytes: ArrayBuffer): Promise<Object3D> {
  const manager = new LoadingManager();
  manager.setURLModifier((url) => (/^(?:data|blob):/i.test(url) ? url : "data:,"));
  const loader = new GLTFLoader(manager).register((parser) => ({
    name: "claims",
    async beforeRoot() {
      const { json } = parser;
      if (!(claimedBytes(json) <= bytes.byteLength + CLAIMED_BEYOND_FILE))
        throw new Error("The model claims far more than its file holds");
      parser.textureLoader = new SurfacePictures(manager, json.images?.length ?? 1);
    },
  }));
  const { scene } = await loader.parseAsync(bytes, "");
  return scene;
}

function looksLikeObj(bytes: ArrayBuffer, head: string): boolean {
  if (isBinaryStl(bytes) || /^\s*solid\b/.test(head)) return false;
  return /^[ \t]*(?:v[nt]?|[fog])\s/m.test(head);
}

/** Its header may hold any text, but its length tells. */
function isBinaryStl(bytes: ArrayBuffer): boolean {
  if (bytes.byteLength < 84) return false;
  return bytes.byteLength === 84 + 50 * new DataView(bytes).getUint32(80, true);
}

function parseObj(bytes: ArrayBuffer): Object3D {
  const model = new OBJLoader().parse(new TextDecoder().decode(bytes));
  const material = plainMaterial();
  model.traverse((part) => {
    if (!(part instanceof Mesh)) return;
    if (!part.geometry.hasAttribute("normal")) part.geometry.computeVertexNormals();
    part.material = material;
  });
  return model;
}

/** These files are made for printers: millimetres, and z is up. */
function parseStl(bytes: ArrayBuffer): Object3D {
  const geometry = new STLLoader().parse(bytes);
  geometry.computeVertexNormals();
  const model = new Mesh(geometry, plainMaterial());
  model.rotation.x = -Math.PI / 2;
  model.scale.setScalar(0.001);
  return model;
}

function plainMaterial(): MeshStandardMaterial {
  return new MeshStandardMaterial({ color: 0x9aa1ab, roughness: 0.6, metalness: 0 });
}
