/*
 * Checks that a view at rest runs no steps of its own, and that the wheel makes it send new looks
 * to the worker. A stub stands in for the worker: it answers the canvas with a fixed extent, which
 * lets OrbitView.open finish, and collects the later messages as looks.
 */
import { OrbitControls } from "three/addons/controls/OrbitControls.js";
import { afterEach, expect, test, vi } from "vitest";
import type { Extent } from "./framing.ts";
import { OrbitView } from "./orbit-view.ts";
import type { Look } from "./viewer.worker.ts";

afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

const extent: Extent = { center: { x: 0, y: 0, z: 0 }, dims: { x: 0.005, y: 0.005, z: 0.005 } };

test("a model is drawn anew while it is moved, and asks for no frames at rest", async () => {
  const looks: Look[] = [];
  class Drawing {
    onmessage: ((event: { readonly data: Extent }) => void) | undefined;
    /**
     * The answer waits for a microtask, as open sets onmessage only after it has posted the
     * canvas.
     */
    postMessage(message: OffscreenCanvas | Look): void {
      if (message instanceof OffscreenCanvas)
        queueMicrotask(() => this.onmessage?.({ data: extent }));
      else looks.push(message);
    }
  }
  vi.stubGlobal("Worker", Drawing);
  const canvas = document.createElement("canvas");
  // Without a size on the screen the view has no pixels and posts no looks.
  canvas.style.cssText = "width:200px;height:100px";
  document.body.append(canvas);
  await OrbitView.open(canvas, () => {});
  const frames = async () => {
    for (let count = 0; count < 3; count += 1) await new Promise(requestAnimationFrame);
  };
  await frames();
  // Each frame of the view begins with this. The page may have others.
  const steps = vi.spyOn(OrbitControls.prototype, "update");
  await frames();
  expect(steps).not.toHaveBeenCalled();

  const seen = looks.length;
  canvas.dispatchEvent(new WheelEvent("wheel", { deltaY: 100, cancelable: true }));
  await expect.poll(() => looks.length).toBeGreaterThan(seen);
  // Zooming has no swing.
  const { length } = steps.mock.calls;
  await frames();
  expect(steps).toHaveBeenCalledTimes(length);
  canvas.remove();
});
