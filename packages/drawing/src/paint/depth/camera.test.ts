/*
 * Checks where cameras put the corners of a face and the middle of its back. The first table
 * measures the edges of a projected square, which shows the direction of each turn. The second
 * asks cameraChangesDrawing and extrusionOffset about the same camera and depth, so that the two
 * are held to matching answers. The last test sweeps extreme angles, fields of view and depths
 * through faceProjection.
 */
import { projectPoint } from "@orvane/core/canvas/projection";
import { expect, test } from "vitest";
import {
  type Camera,
  cameraChangesDrawing,
  extrusionOffset,
  faceProjection,
  projectShapeCorners,
} from "./camera.ts";
import { CAMERA_PRESETS, cameraPreset } from "./camera-presets.ts";

/**
 * Zeros are not the same as no rot at all: they replace the preset's angles, while a missing rot
 * keeps them.
 */
const none = { lat: 0, lon: 0, rev: 0 };

/** How far the right and the lower edge of a square lead to the right and down. */
function edgesOf(camera: Camera) {
  const [corner, right, , bottom] = projectShapeCorners(camera, 100, 100).corners;
  const lead = (to = corner) =>
    [to!.x - corner!.x, to!.y - corner!.y].map((length) => Math.round(length));
  return { across: lead(right), down: lead(bottom) };
}

// For isometricLeftDown, 35 and 45 degrees give 100 cos 45° = 71 across and 100 sin 35° sin 45° =
// 41 down; the lower edge is 100 cos 35° = 82.
test.each([
  ["isometricLeftDown", [71, 41], [0, 82]],
  ["isometricLeftUp", [71, -41], [0, 82]],
  ["isometricRightUp", [71, -41], [0, 82]],
  ["isometricTopUp", [71, -41], [71, 41]],
  ["isometricTopDown", [71, 41], [-71, 41]],
  ["obliqueTopRight", [100, 0], [0, 100]],
])("%s shows a square as its name says", (prst, across, down) => {
  expect(edgesOf({ prst })).toEqual({ across, down });
});

test.each<[string, Camera, depth: number, changes: boolean, offset: [x: number, y: number]]>([
  ["the front hides what lies behind it", { prst: "orthographicFront" }, 50, false, [0, 0]],
  ["so it does in perspective", { prst: "perspectiveFront" }, 50, false, [0, 0]],
  ["oblique cameras show the side", { prst: "obliqueRight", zoom: 2 }, 10, true, [6, 0]],
  ["but leave a flat shape alone", { prst: "obliqueRight" }, 0, false, [0, 0]],
  [
    "own angles stand in for the preset's",
    { prst: "isometricLeftDown", rot: none },
    0,
    false,
    [0, 0],
  ],
  ["what has no such name looks from the front", { prst: "toString" }, 50, false, [0, 0]],
])("%s", (_name, camera, depth, changes, [x, y]) => {
  expect(cameraChangesDrawing(camera, 100, 100, depth)).toBe(changes);
  const offset = extrusionOffset(camera, 100, 100, depth);
  // Adding 0 turns -0 into 0, which toEqual would otherwise tell apart.
  expect([offset.x, offset.y].map((length) => Math.round(length * 1e6) / 1e6 + 0)).toEqual([x, y]);
});

test("no camera comes so near that a corner lies behind it", () => {
  expect(cameraPreset("perspectiveNew")).toMatchObject({ kind: "perspective", fovDeg: 26 });
  for (const prst of [...CAMERA_PRESETS.keys(), "perspectiveNew"]) {
    // 0 and 200 lie outside the range from 1 to 179 that perspectiveDistance holds the angle to.
    for (const fov of [0, 45, 200]) {
      for (const lon of [0, 89, 180]) {
        // At 180 degrees the back turns towards the reader, so this depth must push the camera
        // away.
        const camera = { prst, fov, rot: { lat: 40, lon, rev: 0 }, sceneDepth: 1e9 };
        for (const depth of [0, 1e9]) {
          const plane = faceProjection(camera, 1000, 10, depth);
          // projectShapeCorners falls back to the flat corner when projectPoint gives undefined,
          // so the plane is tested directly.
          for (const x of [0, 1000]) expect(projectPoint(plane, { x, y: 10 })).toBeDefined();
        }
      }
    }
  }
});
