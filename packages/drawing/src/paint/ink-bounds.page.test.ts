/*
 * Checks how far the ink of a painting reaches, without a pixel being compared. Each painting is a
 * function that draws on the probe it is handed, and the box that comes back is held against
 * numbers worked out by hand. One target canvas serves all the tests: it lends its size, its fonts
 * and itself as a picture.
 */
import type { Context2d } from "@orvane/core/canvas/context-2d";
import { paintAsOne } from "@orvane/core/drawingml/effect-layer";
import { expect, test } from "vitest";
import { inkBounds } from "./ink-bounds.ts";

const target = new OffscreenCanvas(300, 200).getContext("2d")!;

test.each<[string, (probe: Context2d) => void, unknown]>([
  ["nothing where only the context changes", (probe) => probe.translate(5, 5), undefined],
  ["nothing that is cleared", (probe) => probe.clearRect(0, 0, 9, 9), undefined],
  [
    "a filled path under its transform",
    (probe) => {
      // The move is part of the result: a rectangle at 0, 0 is reported at 10, 20.
      probe.translate(10, 20);
      probe.beginPath();
      probe.rect(0, 0, 30, 40);
      probe.fill();
    },
    { x: 10, y: 20, w: 30, h: 40 },
  ],
  [
    "a line as wide as it is",
    (probe) => {
      // Half of the width lies on each side of y = 10, so the box runs from 8 to 12. Flat ends add
      // nothing to its length.
      probe.lineWidth = 4;
      probe.beginPath();
      probe.moveTo(10, 10);
      probe.lineTo(50, 10);
      probe.stroke();
    },
    { x: 10, y: 8, w: 40, h: 4 },
  ],
  [
    "a shadow with its blur",
    (probe) => {
      // The blur counts three times over, 3 * 4 = 12. With the offset of 10 the shadow spans -2 to
      // 42 across and -12 to 32 down, and the square from 0 to 20 lies within that.
      Object.assign(probe, { shadowColor: "#000", shadowBlur: 4, shadowOffsetX: 10 });
      probe.fillRect(0, 0, 20, 20);
    },
    { x: -2, y: -12, w: 44, h: 44 },
  ],
  ["a picture", (probe) => probe.drawImage(target.canvas, 5, 5), { x: 5, y: 5, w: 300, h: 200 }],
  [
    "the canvas that is asked about",
    (probe) => probe.fillRect(0, 0, probe.canvas.width, 1),
    { x: 0, y: 0, w: 300, h: 1 },
  ],
])("the ink of a painting is %s", (_name, paint, expected) => {
  expect(inkBounds(target, paint)).toEqual(expected);
});

test("what lands in one go counts beside the canvas, too, as far as there is room", () => {
  const box = { x: -20, y: -10, w: 400, h: 300 };
  const paint = (probe: Context2d) => void paintAsOne(probe, box, () => {});
  // Room of 100 lets effects reach from -100 to 400 across and from -100 to 300 down, so the whole
  // box fits although the canvas has only 300 by 200.
  const { x, y, w, h } = inkBounds(target, paint, 100)!;
  expect([x <= -20, y <= -10, x + w >= 380, y + h >= 290]).toEqual([true, true, true, true]);
});

test("squeezed text is as wide as it may be", () => {
  const widthOf = (maxWidth?: number) =>
    inkBounds(target, (probe) => probe.fillText("wide text", 0, 50, maxWidth))?.w ?? 0;
  // The limit is measured against the advance of the text, not its ink, but both shrink by the
  // same factor: half the advance gives half the ink.
  const natural = target.measureText("wide text").width;
  expect(widthOf(natural / 2)).toBeCloseTo(widthOf() / 2);
});
