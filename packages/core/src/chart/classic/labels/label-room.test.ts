/*
 * Checks that labels sharing one list of taken places move off each other by whole heights, within
 * the bounds.
 */
import { expect, test } from "vitest";
import type { Rect } from "../../../drawingml/drawing-records.ts";
import { findLabelRoom } from "./label-room.ts";

test("labels that would lie on each other move apart as long as there is room", () => {
  const bounds = { x: 0, y: 0, w: 100, h: 40 };
  const taken: Rect[] = [];
  const tops = Array.from({ length: 5 }, (_, at) =>
    findLabelRoom({ x: at, y: 10, w: 30, h: 10 }, taken, bounds),
  ).map(({ y }) => y);
  // The fifth finds every step taken or out of bounds, so it stays.
  expect(tops).toEqual([10, 0, 20, 30, 10]);
  expect(findLabelRoom({ x: 60, y: 10, w: 30, h: 10 }, taken, bounds).y).toBe(10);
});
