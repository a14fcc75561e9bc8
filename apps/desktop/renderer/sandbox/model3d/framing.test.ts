/*
 * Projects the corners of a model's box through the framed camera and takes the largest x or y,
 * whatever its sign, so a result below 1 means that nothing is cut off. The lower bounds rule out
 * a camera that stands needlessly far away.
 */
import { expect, test } from "vitest";
import { cornersOf, type Extent, fillPicture, frameModel, modelCamera } from "./framing.ts";

/** How far a model reaches from the middle of the picture; its edges are at 1. */
function reachOf(extent: Extent, aspect: number, filled = false): number {
  const camera = modelCamera(aspect);
  frameModel(extent, camera);
  if (filled) fillPicture(extent, camera);
  camera.updateMatrixWorld();
  const corners = cornersOf(extent).map((corner) => corner.project(camera));
  return Math.max(...corners.flatMap(({ x, y }) => [Math.abs(x), Math.abs(y)]));
}

const center = { x: 4, y: -2, z: 1 };

test.each([
  ["cube", { x: 1, y: 1, z: 1 }],
  ["sheet", { x: 0.002, y: 0, z: 0.003 }],
  ["pole", { x: 1, y: 90, z: 1 }],
])("The whole of a %s is seen, in wide views and in narrow ones", (_name, dims) => {
  for (const aspect of [2, 1, 0.4]) {
    const reach = reachOf({ center, dims }, aspect);
    expect(reach).toBeGreaterThan(0.3);
    expect(reach).toBeLessThan(1);
  }
  const filled = reachOf({ center, dims }, 4 / 3, true);
  // Not exactly 0.9, since corners near the camera grow faster than far ones as it approaches.
  expect(filled).toBeGreaterThan(0.8);
  expect(filled).toBeLessThan(1);
});
