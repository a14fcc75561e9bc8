/*
 * Checks inner shadows and soft edges by reading back single pixels of a real 2D canvas. Each test
 * hands the same rectangle, as a painter and as its bounds, to a drawing pass and then probes the
 * opacity on either side of an edge. The rectangle covers x from -50 to 80 and y from 20 to 80,
 * which is what the probed coordinates rely on.
 */
import { afterEach, expect, test, vi } from "vitest";
import type { Context2d } from "../canvas/context-2d.ts";
import { drawInnerShadow, drawSoftEdge } from "./shadow-passes.ts";

const size = 100;

function canvas() {
  const context = new OffscreenCanvas(size, size).getContext("2d", { willReadFrequently: true });
  if (!context) throw new Error("No 2D context");
  return context;
}

function opacity(context: ReturnType<typeof canvas>, x: number, y: number): number {
  return (context.getImageData(x, y, 1, 1).data[3] ?? 0) / 255;
}

function painter(style = "#f00") {
  return (context: Context2d) => {
    context.fillStyle = style;
    context.fillRect(-50, 20, 130, 60);
  };
}
/** The painter paints this box, which hangs over the left edge of the canvas. */
const bounds = { x: -50, y: 20, w: 130, h: 60 };

afterEach(() => {
  vi.unstubAllGlobals();
});

test.each<[string, string]>([
  ["whole", "#f00"],
  ["that light shines through", "#f008"],
])("a shape %s has its inner shadow on the side that the light comes from", (_name, style) => {
  const context = canvas();
  const shadow = { blur: 0, dist: 10, dir: 90, color: "000000", alpha: 1 };
  drawInnerShadow(context, painter(style), bounds, shadow, 1, size, size);
  // Moved down by 10, the shadow shows from y = 20 to 30. At 35 there is none, not even at x = 0,
  // where the canvas cuts the shape.
  expect(opacity(context, 40, 25)).toBeGreaterThan(0.5);
  expect([0, 40, 79].map((x) => opacity(context, x, 35))).toEqual([0, 0, 0]);
  expect(opacity(context, 40, 15)).toBe(0);
});

test("a shadow that neither moves nor blurs is covered by its shape", () => {
  const context = canvas();
  const shadow = { blur: 0, dist: 0, dir: 0, color: "000000", alpha: 1 };
  drawInnerShadow(context, painter(), bounds, shadow, 1, size, size);
  expect(context.getImageData(0, 0, size, size).data.every((value) => value === 0)).toBe(true);
});

test("a soft edge fades out towards the edge, but not where the page cuts the shape", () => {
  const context = canvas();
  drawSoftEdge(context, painter(), bounds, { radius: 20 }, 1, size, size);
  expect(opacity(context, 40, 50)).toBe(1);
  // The shape goes on for 50 more to the left, so this is no edge of it. The right edge is at 80,
  // which puts 70 halfway through the fade of 20.
  expect(opacity(context, 0, 50)).toBe(1);
  expect(Math.abs(opacity(context, 70, 50) - 0.5)).toBeLessThan(0.2);
  expect(opacity(context, 79, 50)).toBeLessThan(0.05);
});

test("without surfaces shapes are painted as they are", () => {
  const context = canvas();
  // Stubbed only after the canvas is made, since `canvas` needs the real class itself.
  vi.stubGlobal("OffscreenCanvas", undefined);
  drawSoftEdge(context, painter(), bounds, { radius: 20 }, 1, size, size);
  expect(opacity(context, 79, 50)).toBe(1);
});
