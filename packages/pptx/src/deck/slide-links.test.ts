/*
 * Checks which slide index a link leads to in a deck of three, with steps that stop at either end
 * and links that lead to no slide.
 */
import { expect, test } from "vitest";
import { isBackwardJump, resolveSlideLink } from "./slide-links.ts";

const slides = ["a", "b", "c"].map((name) => ({ partPath: `ppt/slides/${name}.xml` }));
const jump = (place: string) => `ppaction://hlinkshowjump?jump=${place}`;

test.each([
  ["ppt/slides/c.xml", 0, 2],
  ["ppt/slides/gone.xml", 0, undefined],
  [jump("nextslide"), 1, 2],
  [jump("nextslide"), 2, 2],
  [jump("previousslide"), 0, 0],
  [jump("firstslide"), 2, 0],
  [jump("lastslide"), 0, 2],
  [jump("endshow"), 0, undefined],
])("the link %s from slide %i leads to %s", (ref, current, target) => {
  expect(resolveSlideLink(ref, current, slides)).toBe(target);
  // Just one row contains this word, so the others expect false.
  expect(isBackwardJump(ref)).toBe(ref.includes("previous"));
});
