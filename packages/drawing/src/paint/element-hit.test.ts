/*
 * Checks which points of a slide hit an element, and which box holds what is seen of it. The
 * elements are shared by both tests, so a variant is spread into a new object. Places are written
 * in units of 12,700 EMU and scaled up just before the call, or scaled down before comparing.
 */
import type { SlideElement } from "@orvane/core/models/slide";
import { expect, test } from "vitest";
import { elementContainsPoint, seenFrame } from "./element-hit.ts";
import { shapeAt, tableOf } from "./slide.fixture.ts";

const emu = 12_700;
const level = shapeAt([10, 20, 80, 0], { geometry: "line" });
/**
 * Runs from (10, 10) to (90, 90), so (80, 20) is about 42 away. With `flipH` that point is
 * mirrored about x = 50 to (20, 20), which is on the line.
 */
const falling = shapeAt([10, 10, 80, 80], { geometry: "straightConnector1" });
const stepped = shapeAt([10, 10, 80, 80], { geometry: "bentConnector3" });
/**
 * Turned about (50, 50), it covers 10 to 90 across and 40 to 60 down.
 */
const upright = shapeAt([40, 10, 20, 80], { rotation: 90 });
const slanted = shapeAt([20, 20, 60, 60], {
  scene3d: { camera: { prst: "isometricTopUp" } },
  sp3d: { extrusionH: 20 * emu },
});
const table = tableOf([10, 10, 80, 20], [80], []);
/**
 * Reaches down to 10 + 50 = 60, while the frame ends at 30. It is read for tables alone, so each
 * row can pass it.
 */
const grown = { width: 80 * emu, height: 50 * emu };

test.each<[string, SlideElement, [x: number, y: number], tolerance: number, hit: boolean]>([
  ["a line is hit from nearby", level, [50, 23], 3, true],
  ["but not from farther away", level, [50, 23], 2, false],
  ["nor beyond its end", level, [95, 20], 3, false],
  ["a sloping line leaves its box free", falling, [80, 20], 3, false],
  ["a mirrored one slopes the other way", { ...falling, flipH: true }, [80, 20], 3, true],
  ["a connector is hit along its corners", stepped, [50, 70], 3, true],
  ["and not between its ends", stepped, [30, 30], 3, false],
  ["a shape is hit where it has been turned to", upright, [15, 50], 0, true],
  ["and not where it stood before", upright, [50, 15], 0, false],
  ["a slanted one is hit where it is seen", slanted, [12, 50], 0, true],
  ["also on its side", slanted, [50, 85], 0, true],
  ["and not beside it", slanted, [24, 24], 0, false],
  ["a table is hit below its frame, where it has grown to", table, [50, 55], 0, true],
  ["and no further", table, [50, 65], 0, false],
])("%s", (_name, element, [x, y], tolerance, hit) => {
  const point = { x: x * emu, y: y * emu };
  expect(elementContainsPoint(element, point, tolerance * emu, grown)).toBe(hit);
});

test("the frame of a slanted shape holds all that is seen of it, and turns with it", () => {
  // Relies on the order of the keys: x, y, w, h.
  const points = (element: SlideElement) =>
    Object.values(seenFrame(element)).map((length) => Math.round(length / emu));
  expect(points(upright)).toEqual([40, 10, 20, 80]);
  expect(points(slanted)).toEqual([8, 26, 85, 65]);
  // The seen box has its middle at y = 26 + 65 / 2 = 58.5. Half a turn about 50 takes that to
  // 41.5, so the top is at 41.5 − 32.5 = 9.
  expect(points({ ...slanted, rotation: 180 })).toEqual([8, 9, 85, 65]);
});
