// How large a model is, and where a camera stands that sees all of it.

import {
  Box3,
  MathUtils,
  type Object3D,
  PerspectiveCamera,
  Vector3,
  type Vector3Like,
} from "three";

/** Sent from workers to pages, so it has no more than numbers. */
export interface Extent {
  readonly center: Vector3Like;
  /** Along x, y and z, in metres. */
  readonly dims: Vector3Like;
}

export function extentOf(model: Object3D): Extent {
  const box = new Box3().setFromObject(model);
  const dims = box.getSize(new Vector3());
  if (box.isEmpty() || !Number.isFinite(dims.length())) throw new Error("empty model");
  return { center: box.getCenter(new Vector3()), dims };
}

export interface Framing {
  readonly radius: number;
  readonly dist: number;
}

export function modelCamera(aspect = 1): PerspectiveCamera {
  return new PerspectiveCamera(35, aspect, 0.001, 1000);
}

const FROM = new Vector3(0.6, 0.45, 1).normalize();

/** Places the camera where everybody first sees the model from. */
export function frameModel({ center, dims }: Extent, camera: PerspectiveCamera): Framing {
  const radius = Math.hypot(dims.x, dims.y, dims.z) / 2 || 1;
  // A view that is narrower than high cuts models off at its sides first.
  const slope = Math.tan(MathUtils.degToRad(camera.fov / 2)) * Math.min(1, camera.aspect);
  const dist = radius / Math.sin(Math.atan(slope));
  camera.near = radius / 100;
  camera.far = dist + radius * 100;
  camera.updateProjectionMatrix();
  camera.position.copy(center).addScaledVector(FROM, dist);
  camera.lookAt(center.x, center.y, center.z);
  return { radius, dist };
}

/** How much of a small picture its model takes up. */
const FILLED = 0.9;

/** Brings a camera that has framed the model so near that its farthest corner is almost at the edge. */
export function fillPicture(extent: Extent, camera: PerspectiveCamera): void {
  camera.updateMatrixWorld();
  const reach = Math.max(
    ...cornersOf(extent).flatMap((corner) => {
      const { x, y } = corner.project(camera);
      return [Math.abs(x), Math.abs(y)];
    }),
  );
  if (reach === 0) return;
  const { center } = extent;
  const nearer = reach / FILLED;
  camera.position.sub(center).multiplyScalar(nearer).add(center);
  camera.lookAt(center.x, center.y, center.z);
}

export function cornersOf({ center, dims }: Extent): Vector3[] {
  const halves = [-0.5, 0.5];
  return halves.flatMap((x) =>
    halves.flatMap((y) => halves.map((z) => new Vector3(x, y, z).multiply(dims).add(center))),
  );
}

/** Width, depth and height. */
export function sizeLabel({ dims: { x, y, z } }: Extent): string {
  const millimetres = [x, z, y].map((metres) => {
    const size = metres * 1000;
    return Number(size.toFixed(size < 100 ? 1 : 0));
  });
  return `${millimetres.join(" × ")} mm`;
}
