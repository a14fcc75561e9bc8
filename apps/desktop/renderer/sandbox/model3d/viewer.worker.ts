// Reads the viewer's model and draws it from wherever the page looks. The page itself
// stays awake, however large the model and however slow the drawing.

import type { Vector3Like } from "three";
import { fetchFile } from "../fetch-file.ts";
import { type Extent, extentOf, frameModel, modelCamera } from "./framing.ts";
import { parseModel } from "./parse-model.ts";
import { openStudio, type Studio } from "./studio.ts";

/**
 * Sent for the canvas that comes first, once the model is on it. Undefined when there is nothing to
 * see, or, as a second answer, when all that was drawn is lost.
 */
export type Answer = Extent | undefined;

/** What follows the canvas. */
export interface Look {
  readonly position: Vector3Like;
  readonly target: Vector3Like;
  readonly near: number;
  readonly far: number;
  /** The size in pixels of the screen. */
  readonly width: number;
  readonly height: number;
}

const camera = modelCamera();
let studio: Studio | undefined;
/** Not drawn yet. Looks that come faster than they can be drawn are passed over. */
let look: Look | undefined;

async function show(canvas: OffscreenCanvas): Promise<Extent> {
  studio = openStudio(canvas);
  const { renderer, scene } = studio;
  canvas.addEventListener("webglcontextlost", () => answer(undefined));
  const file = await fetchFile("/model");
  const model = await parseModel(await file.arrayBuffer());
  scene.add(model);
  const extent = extentOf(model);
  camera.aspect = canvas.width / canvas.height;
  frameModel(extent, camera);
  renderer.render(scene, camera);
  // Waits for the picture, whose light takes seconds without a graphics card.
  const gl = renderer.getContext();
  gl.readPixels(0, 0, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, new Uint8Array(4));
  return extent;
}

function draw(): void {
  if (!studio || !look) return;
  const { canvas, renderer, scene } = studio;
  const { position, target, near, far, width, height } = look;
  look = undefined;
  if (canvas.width !== width || canvas.height !== height)
    renderer.setDrawingBufferSize(width, height, 1);
  Object.assign(camera, { near, far, aspect: width / height });
  camera.updateProjectionMatrix();
  camera.position.copy(position);
  camera.lookAt(target.x, target.y, target.z);
  renderer.render(scene, camera);
}

const answer = (message: Answer) => postMessage(message);

addEventListener("message", ({ data }: MessageEvent<OffscreenCanvas | Look>) => {
  if (data instanceof OffscreenCanvas) {
    show(data).then(answer, () => answer(undefined));
    return;
  }
  if (!look) requestAnimationFrame(draw);
  look = data;
});
