/*
 * Checks how far a disc of radius 100 shrinks to leave outside labels their room in a plot 300
 * wide and 200 high. The measuring callbacks make up plain labels, so neither slices nor a canvas
 * are needed. The last test also lays the labels out around the resulting ring.
 */
import { expect, test } from "vitest";
import { layoutOutsideEndLabels } from "./outside-labels.ts";
import { fitDiscToLabels } from "./pie-labels.ts";

const plot = { x: 0, y: 0, w: 300, h: 200 };
const largest = { cx: 150, cy: 100, radius: 100, holeRadius: 0 };

/** Each label goes outside a disc that is smaller than its number, and lies below it there. */
test.each([
  ["stay inside", [90, 80], 100],
  ["go outside a disc that another one has made too small", [101, 95, 60], 80],
  ["go outside one after the other, beside the smallest disc", [101, 95, 84, 74, 64, 54], 50],
])("labels %s", (_name, needs, radius) => {
  // Stands in for real measuring: the smaller the disc, the more labels are outside. At 80, needs
  // of 101 and 95 are outside while 60 still fits.
  const measure = (own: number) =>
    needs.map((need, index) => ({
      angle: Math.PI / 2,
      width: 20,
      height: 5 + index * 10,
      isOutside: own < need,
    }));
  const { ring, labels } = fitDiscToLabels(largest, plot, (disc) => measure(disc.radius));
  expect(ring.radius).toBe(radius);
  expect(labels).toEqual(measure(radius));
});

test("a label that is higher than the plot leaves the smallest disc, also right beside it", () => {
  const label = { angle: 0, width: 20, height: plot.h + 1, isOutside: true };
  expect(fitDiscToLabels(largest, plot, () => [label]).ring.radius).toBe(50);
});

test("labels that crowd one side keep off the disc and stay in the plot", () => {
  // Turned by 180 degrees, these angles point up and left, since y grows downwards.
  const crowd = [60, 68, 74, 79, 83, 86].map((degrees) => ({
    angle: ((180 + degrees) * Math.PI) / 180,
    width: 80,
    height: 20,
    isOutside: true,
  }));
  const { ring } = fitDiscToLabels(largest, plot, () => crowd);
  for (const { box } of layoutOutsideEndLabels(crowd, ring, plot).values()) {
    // Distances from the centre to the box's nearest corner or edge, zero where the box reaches
    // past the centre.
    const [dx, dy] = [ring.cx - box.x - box.w, Math.max(0, ring.cy - box.y - box.h)];
    expect(Math.hypot(Math.max(0, dx), dy)).toBeGreaterThan(ring.radius);
    expect(box.x).toBeGreaterThanOrEqual(0);
    expect(box.y).toBeGreaterThanOrEqual(0);
  }
});
