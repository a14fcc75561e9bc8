// A model to be turned, moved and zoomed. A worker draws it, and only when it would
// look different.

import { Vector3 } from "three";
import { OrbitControls } from "three/addons/controls/OrbitControls.js";
import { type Extent, frameModel, modelCamera, sizeLabel } from "./framing.ts";
import type { Answer, Look } from "./viewer.worker.ts";

/** A tenth of a pixel, as a share of the distance. */
const UNSEEN = 1e-4;

type Pixels = Pick<Look, "width" | "height">;

export class OrbitView {
  readonly #camera = modelCamera();
  readonly #controls: OrbitControls;
  readonly #drawnFrom = new Vector3();
  /** Where the camera stood when the whole model was last brought into view. */
  readonly #framedFrom = new Vector3();
  #pixels: Pixels | undefined;
  #frame: number | undefined;

  readonly #canvas: HTMLCanvasElement;
  readonly #worker: Worker;
  readonly #extent: Extent;

  private constructor(canvas: HTMLCanvasElement, worker: Worker, extent: Extent) {
    this.#canvas = canvas;
    this.#worker = worker;
    this.#extent = extent;
    this.#controls = new OrbitControls(this.#camera, canvas);
    this.#controls.enableDamping = true;
    this.#controls.cursorStyle = "grab";
    this.#fit();
    this.reset();
    new ResizeObserver(() => this.#fit()).observe(canvas);
    canvas.addEventListener("pointermove", () => this.#follow());
    canvas.addEventListener("wheel", () => this.#follow(), { passive: true });
  }

  /** `onLost` is called when the graphics card has lost all that it held of the model. */
  static async open(canvas: HTMLCanvasElement, onLost: () => void): Promise<OrbitView> {
    const worker = new Worker(new URL("./viewer.worker.ts", import.meta.url), { type: "module" });
    Object.assign(canvas, pixelsOf(canvas));
    const drawing = canvas.transferControlToOffscreen();
    worker.postMessage(drawing, [drawing]);
    const extent = await new Promise<Answer>((resolve, reject) => {
      worker.onmessage = ({ data }) => resolve(data);
      worker.onerror = reject;
    });
    if (!extent) throw new Error("The model can't be shown");
    worker.onmessage = onLost;
    return new OrbitView(canvas, worker, extent);
  }

  /** The size in words. */
  get size(): string {
    return sizeLabel(this.#extent);
  }

  /** Looks at the whole model from where everybody first sees it. */
  reset(): void {
    const camera = this.#camera;
    const controls = this.#controls;
    const extent = this.#extent;
    // A turn that goes on by itself ends here.
    controls.enableDamping = false;
    controls.update();
    controls.enableDamping = true;
    const { radius, dist } = frameModel(extent, camera);
    controls.target.copy(extent.center);
    controls.minDistance = radius * 0.2;
    controls.maxDistance = dist * 10;
    controls.update();
    this.#framedFrom.copy(camera.position);
    this.#draw();
  }

  #follow(): void {
    this.#frame ??= requestAnimationFrame(() => this.#step());
  }

  /** Goes on until the model has come to rest: a swing slows down by the same share each time. */
  #step(): void {
    this.#frame = undefined;
    const { position } = this.#camera;
    const before = position.clone();
    this.#controls.update();
    const unseen = this.#controls.getDistance() * UNSEEN;
    if (position.distanceTo(this.#drawnFrom) > unseen) this.#draw();
    if (position.distanceTo(before) > unseen * this.#controls.dampingFactor) this.#follow();
  }

  /**
   * A model that nobody has turned yet is brought into view anew, since a narrower view would
   * cut it off. Everything stays as it was if the view has no place on the screen.
   */
  #fit(): void {
    const pixels = pixelsOf(this.#canvas);
    if (!pixels) return;
    const moved = this.#camera.position.distanceTo(this.#framedFrom);
    const isAsFramed = moved < this.#controls.getDistance() * UNSEEN;
    this.#pixels = pixels;
    this.#camera.aspect = pixels.width / pixels.height;
    if (isAsFramed) this.reset();
    else this.#draw();
  }

  #draw(): void {
    if (!this.#pixels) return;
    const { position, near, far } = this.#camera;
    const look: Look = { position, target: this.#controls.target, near, far, ...this.#pixels };
    this.#worker.postMessage(look);
    this.#drawnFrom.copy(position);
  }
}

/** Nothing while the view has no place on the screen. */
function pixelsOf({ clientWidth, clientHeight }: HTMLCanvasElement): Pixels | undefined {
  if (clientWidth === 0 || clientHeight === 0) return undefined;
  const ratio = Math.min(devicePixelRatio, 2);
  return { width: Math.round(clientWidth * ratio), height: Math.round(clientHeight * ratio) };
}
