// Takes a small picture of each model that it is sent, in the viewer's light. Whoever
// sends waits for one picture before asking for the next.

import { Line, Mesh, type Object3D, Points, Texture } from "three";
import { extentOf, fillPicture, frameModel, modelCamera } from "./framing.ts";
import { parseModel } from "./parse-model.ts";
import { openStudio, type Studio } from "./studio.ts";

const WIDTH = 480;
const HEIGHT = 360;

const camera = modelCamera(WIDTH / HEIGHT);
let kept: Studio | undefined;

function currentStudio(): Studio {
  // Before the first picture nothing is kept, and undefined is not false, so that case makes a
  // studio too. A lost context draws nothing more, and its studio is replaced.
  if (kept?.renderer.getContext().isContextLost() === false) return kept;
  kept?.renderer.dispose();
  kept = openStudio(new OffscreenCanvas(WIDTH, HEIGHT));
  return kept;
}

async function pictureOf(bytes: ArrayBuffer): Promise<Blob> {
  const model = await parseModel(bytes);
  const extent = extentOf(model);
  const { canvas, renderer, scene } = currentStudio();
  scene.add(model);
  try {
    frameModel(extent, camera);
    fillPicture(extent, camera);
    renderer.render(scene, camera);
    return await canvas.convertToBlob();
  } finally {
    scene.remove(model);
    // The studio outlives each model. What three.js has put on the graphics card for this one
    // stays there until it is disposed of, also when drawing fails.
    release(model);
  }
}

function release(model: Object3D): void {
  model.traverse((part) => {
    if (!(part instanceof Mesh || part instanceof Line || part instanceof Points)) return;
    part.geometry.dispose();
    // A part has one material or a list of them, and flat makes a list of either.
    for (const material of [part.material].flat()) {
      // Disposing of a material leaves its textures, so they are looked for among its properties.
      for (const value of Object.values(material)) if (value instanceof Texture) value.dispose();
      material.dispose();
    }
  });
}

addEventListener("message", async ({ data }: MessageEvent<ArrayBuffer>) => {
  // A model that fails is answered too, with undefined, or its sender would wait on.
  postMessage(await pictureOf(data).catch(() => undefined));
});
