/*
 * Checks the bar's offset for short, fully visible and partly hidden messages.
 */
import { expect, test } from "vitest";
import { hoverBarOffset } from "./hover-placement.ts";

/**
 * With the default padding of 6, messages are seen from 106 to 694.
 */
const list = { scrollerTop: 100, scrollerBottom: 700, barHeight: 32 };

test.each([
  ["hangs over a short message on both sides", { railTop: 300, railHeight: 24 }, -4],
  ["stands in the middle of a message that is all there", { railTop: 200, railHeight: 232 }, 100],
  ["stands in the middle of the part that is left", { railTop: -894, railHeight: 1200 }, 1084],
  ["never leaves its message", { railTop: -300, railHeight: 410 }, 378],
])("The bar %s", (_name, rail, offset) => {
  expect(hoverBarOffset({ ...list, ...rail })).toBe(offset);
});
