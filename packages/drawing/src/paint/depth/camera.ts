// Where the camera of a scene puts the flat face of a shape. Lengths are the caller's pixels:
// x grows to the right, y downwards and z towards the reader, from the middle of the face.

import { type Point, translation } from "@orvane/core/canvas/affine";
import { chain, flat, type Projection, projectPoint } from "@orvane/core/canvas/projection";
import { cornersOf } from "@orvane/core/drawingml/rect-bounds";
import type { Effects3D, Rot3 } from "@orvane/core/models/slide";
import { radians } from "@orvane/core/radians";
import { type CameraPreset, cameraPreset } from "./camera-presets.ts";

type SceneCamera = NonNullable<NonNullable<Effects3D["scene3d"]>["camera"]>;

export interface Camera extends SceneCamera {
  readonly unitsPerInch?: number;
  /** How deep the solid is that the camera looks at. */
  readonly sceneDepth?: number;
}

/** Row by row. */
// biome-ignore format: three rows
type Rotation = readonly [
  number, number, number,
  number, number, number,
  number, number, number,
];

/** `rot` stands in for all the angles of the preset. */
function cameraRotation(preset: CameraPreset, rot?: Rot3): Rotation {
  const { lat, lon, rev } = rot ?? {
    lat: preset.baseLat,
    lon: preset.baseLon,
    rev: preset.baseRev,
  };
  const [cosLat, sinLat] = cosAndSine(lat);
  const [cosLon, sinLon] = cosAndSine(lon);
  const [cosRev, sinRev] = cosAndSine(rev);
  // About the upright axis first, then the level one, and last in the plane of the page.
  const x = [cosLon, 0, -sinLon] as const;
  const y = [sinLat * sinLon, cosLat, sinLat * cosLon] as const;
  const z = [cosLat * sinLon, -sinLat, cosLat * cosLon] as const;
  // biome-ignore format: three rows
  return [
    cosRev * x[0] + sinRev * y[0], cosRev * x[1] + sinRev * y[1], cosRev * x[2] + sinRev * y[2],
    cosRev * y[0] - sinRev * x[0], cosRev * y[1] - sinRev * x[1], cosRev * y[2] - sinRev * x[2],
    ...z,
  ];
}

export function cosAndSine(degrees: number): readonly [cos: number, sin: number] {
  const angle = radians(degrees);
  return [Math.cos(angle), Math.sin(angle)];
}

export interface CameraFacing {
  readonly rotation: Rotation;
  /** The reader sees the back of the shape. */
  readonly backFacing: boolean;
}

export function cameraFacing({ prst, rot }: Camera): CameraFacing {
  const preset = cameraPreset(prst);
  const rotation = cameraRotation(preset, rot);
  const { shearX, shearY } = preset;
  return { rotation, backFacing: rotation[8] - shearX * rotation[2] - shearY * rotation[5] < 0 };
}

/** The distance from the reader to the middle of the face. It is never within the solid. */
function perspectiveDistance(
  { fov, unitsPerInch = 96, sceneDepth = 0 }: Camera,
  { fovDeg, sceneInches }: CameraPreset,
  rotation: Rotation,
  width: number,
  height: number,
  depth: number,
): number {
  const angle = Math.min(179, Math.max(1, fov ?? fovDeg));
  const size = sceneInches ? sceneInches * unitsPerInch : Math.max(width, height) / 2;
  const distance = size / Math.tan((angle * Math.PI) / 360);
  const front = (Math.abs(rotation[6]) * width + Math.abs(rotation[7]) * height) / 2;
  const back = -rotation[8] * Math.max(0, sceneDepth, depth);
  return Math.max(distance, front + Math.max(0, back) + 0.02 * (2 * front + Math.abs(back)));
}

/**
 * Shows the face as it lies `depth` behind the front one. Both count from the corner of the
 * shape's box.
 */
export function faceProjection(
  camera: Camera,
  width: number,
  height: number,
  depth: number,
): Projection {
  const preset = cameraPreset(camera.prst);
  const rotation = cameraRotation(preset, camera.rot);
  const [ax, ay, az, bx, by, bz, cx, cy, cz] = rotation;
  const { zoom = 1 } = camera;
  const { shearX, shearY } = preset;
  const away = { x: -az * depth, y: -bz * depth, z: -cz * depth };
  // Nearer points are seen larger.
  const nearness =
    preset.kind === "perspective"
      ? 1 / perspectiveDistance(camera, preset, rotation, width, height, depth)
      : 0;
  const fromMiddle: Projection = {
    a: zoom * (ax + shearX * cx),
    b: zoom * (bx + shearY * cx),
    c: zoom * (ay + shearX * cy),
    d: zoom * (by + shearY * cy),
    e: zoom * (away.x + shearX * away.z),
    f: zoom * (away.y + shearY * away.z),
    g: -nearness * cx,
    h: -nearness * cy,
    i: 1 - nearness * away.z,
  };
  const toMiddle = translation(-width / 2, -height / 2);
  const toCorner = translation(width / 2, height / 2);
  return chain({ ...toCorner, ...flat }, chain(fromMiddle, { ...toMiddle, ...flat }));
}

/** The corners of the face; the face is where it would be without a camera, or is not. */
export function projectShapeCorners(
  camera: Camera,
  width: number,
  height: number,
  depth = 0,
): { readonly corners: readonly Point[]; readonly isIdentity: boolean } {
  const own = cornersOf({ x: 0, y: 0, w: width, h: height });
  if (!(width > 0 && height > 0)) return { corners: own, isIdentity: true };
  const projection = faceProjection(camera, width, height, depth);
  const corners = own.map((corner) => projectPoint(projection, corner) ?? corner);
  const tolerance = 0.001 * Math.max(width, height);
  const isIdentity = corners.every(
    ({ x, y }, index) =>
      Math.abs(x - own[index]!.x) < tolerance && Math.abs(y - own[index]!.y) < tolerance,
  );
  return { corners, isIdentity };
}

/** `depth` is that of the solid: its sides may be seen where its face is as without a camera. */
export function cameraChangesDrawing(
  camera: Camera,
  width: number,
  height: number,
  depth = 0,
): boolean {
  if (!(width > 0 && height > 0)) return false;
  const scene = { ...camera, sceneDepth: Math.max(camera.sceneDepth ?? 0, depth) };
  if (!projectShapeCorners(scene, width, height).isIdentity) return true;
  if (!(depth > 0)) return false;
  const back = projectShapeCorners(scene, width, height, depth);
  if (!cameraPreset(camera.prst).sceneInches) return !back.isIdentity;
  const tolerance = 0.001 * Math.max(width, height);
  const isBetween = (value: number, length: number) =>
    value >= -tolerance && value <= length + tolerance;
  return back.corners.some(({ x, y }) => !isBetween(x, width) || !isBetween(y, height));
}

/** How far the middle of the back lies from that of the face. */
export function extrusionOffset(
  camera: Camera,
  width: number,
  height: number,
  depth: number,
): Point {
  if (!(width > 0 && height > 0) || depth === 0) return { x: 0, y: 0 };
  const middle = { x: width / 2, y: height / 2 };
  const back = projectPoint(faceProjection(camera, width, height, depth), middle) ?? middle;
  return { x: back.x - middle.x, y: back.y - middle.y };
}
