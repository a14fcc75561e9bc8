// The light that models are seen in, the same in the viewer and in small pictures.

import {
  DirectionalLight,
  NeutralToneMapping,
  PMREMGenerator,
  Scene,
  type Texture,
  WebGLRenderer,
} from "three";
import { RoomEnvironment } from "three/addons/environments/RoomEnvironment.js";

export interface Studio {
  readonly canvas: OffscreenCanvas;
  readonly renderer: WebGLRenderer;
  readonly scene: Scene;
}

/** Fails where nothing can draw. */
export function openStudio(canvas: OffscreenCanvas): Studio {
  const renderer = new WebGLRenderer({ canvas, antialias: true, alpha: true });
  // Keeps a model's own colours, and only softens what is too bright.
  renderer.toneMapping = NeutralToneMapping;
  const scene = new Scene();
  scene.environment = roomLight(renderer);
  const sun = new DirectionalLight(0xffffff, 1.2);
  sun.position.set(1, 2, 1.5);
  scene.add(sun);
  return { canvas, renderer, scene };
}

function roomLight(renderer: WebGLRenderer): Texture {
  const generator = new PMREMGenerator(renderer);
  const room = new RoomEnvironment();
  const { texture } = generator.fromScene(room, 0.04);
  room.dispose();
  generator.dispose();
  return texture;
}
