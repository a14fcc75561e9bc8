/*
 * Checks the fit and the wheel arithmetic on plain numbers, small enough to work out by hand.
 */
import { expect, test } from "vitest";
import { fitZoom, wheelZoomStep, zoomInStep, zoomOutStep } from "./zoom-steps.ts";

/**
 * The width gives 50 / 100 = 0.5 and the height 80 / 200 = 0.4; a page fit takes the smaller.
 */
const sizes = { contentWidth: 100, contentHeight: 200, containerWidth: 50, containerHeight: 80 };

test.each([
  ["the width", "width", {}, 0.5],
  ["the whole page", "page", {}, 0.4],
  ["a page into no room", "page", { containerHeight: 0 }, 0],
  ["content without a size", "width", { contentWidth: 0 }, 0],
] as const)("fitting %s", (_name, fit, change, zoom) => {
  expect(fitZoom({ ...sizes, ...change }, fit)).toBe(zoom);
});

test("fingers that move apart to twice their distance zoom by two", () => {
  // Each delta of about -6.93 pixels multiplies by about 1.07, below the cap of 1.25 that would
  // cut one large delta short.
  const moves = Array.from({ length: 10 }, () => -10 * Math.log(2));
  expect(moves.reduce((zoom, delta) => wheelZoomStep(zoom, delta, 0), 1)).toBeCloseTo(2);
});

test.each([
  ["pixels", 120, 0],
  ["lines", 3, 1],
  ["pages", 1, 2],
])("a notch of a wheel that counts %s is a step", (_name, delta, deltaMode) => {
  expect(wheelZoomStep(1, delta, deltaMode)).toBe(zoomOutStep(1));
  expect(wheelZoomStep(1, -delta, deltaMode)).toBe(zoomInStep(1));
});
