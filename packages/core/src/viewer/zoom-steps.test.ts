import { expect, test } from "vitest";
import { fitZoom, wheelZoomStep } from "./zoom-steps.ts";

const sizes = { contentWidth: 100, contentHeight: 200, containerWidth: 50, containerHeight: 80 };

test.each([
  ["the width", "width", {}, 0.5],
  ["the whole page", "page", {}, 0.4],
  ["a page into no room", "page", { containerHeight: 0 }, 0],
  ["content without a size", "width", { contentWidth: 0 }, 0],
] as const)("fitting %s", (_name, fit, change, zoom) => {
  expect(fitZoom({ ...sizes, ...change }, fit)).toBe(zoom);
});

test("a wheel that counts lines or pages zooms as far as one that counts pixels", () => {
  const step = wheelZoomStep(1, 800, 0, 800);
  expect(step).toBeCloseTo(Math.exp(-2));
  expect(wheelZoomStep(1, 50, 1, 800)).toBe(step);
  expect(wheelZoomStep(1, 1, 2, 800)).toBe(step);
});
