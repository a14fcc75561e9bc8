/*
 * Checks which slides are listed, and in what order, when hidden ones are skipped, with made-up
 * decks of five slides. `deck` supplies the facts that `update` reads, and `listed` reads the
 * order back through `count` and `unitAt`.
 */
import { expect, test } from "vitest";
import { ShownSlides, type SlideFacts } from "./shown-slides.ts";

const deck = (hidden: readonly number[], availableSlideCount = 5): SlideFacts => ({
  slideCount: 5,
  availableSlideCount,
  // A slide that is not available yet answers as not hidden, as if it were still being read.
  isHidden: (slide) => slide < availableSlideCount && hidden.includes(slide),
});

function listed(shown: ShownSlides): number[] {
  return Array.from({ length: shown.count }, (_, position) => shown.unitAt(position));
}

test.each([
  ["hidden slides are left out", [1, 3], [0, 2, 4]],
  ["at the ends as well", [0, 1, 4], [2, 3]],
  ["unless there are no others", [0, 1, 2, 3, 4], [0, 1, 2, 3, 4]],
])("%s", (_name, hidden, slides) => {
  const shown = new ShownSlides();
  shown.update(deck(hidden), "skip");
  expect(listed(shown)).toEqual(slides);
  expect([0, 1, 2, 3, 4].filter((slide) => shown.has(slide))).toEqual(slides);
});

test("a hidden slide is stood in for by the next one, or the one before", () => {
  const shown = new ShownSlides();
  shown.update(deck([0, 1, 4]), "skip");
  const nearest = (backwards: boolean) =>
    [0, 1, 2, 3, 4].map((slide) => shown.unitAt(shown.nearestPlace(slide, backwards)));
  // Slide 4 has two hidden slides before it, which gives place 2; that is capped to 1, the last
  // place, where slide 3 stands.
  expect(nearest(false)).toEqual([2, 2, 2, 3, 3]);
  expect(nearest(true)).toEqual([2, 2, 2, 3, 3]);
  // Without this the slides of the next deck would not be asked, since all five were looked at
  // already.
  shown.forget();
  shown.update(deck([2]), "skip");
  // Going backwards, slide 2 gives way to slide 1 instead of slide 3.
  expect(nearest(true)).toEqual([0, 1, 1, 3, 4]);
});

test("slides count as shown until they are read, and only skipping leaves any out", () => {
  const shown = new ShownSlides();
  expect(shown.update(deck([1, 3], 2), "skip")).toBe(true);
  expect(listed(shown)).toEqual([0, 2, 3, 4]);
  // Slide 2 has been read and is not hidden, so the count stays at 4.
  expect(shown.update(deck([1, 3], 3), "skip")).toBe(false);
  expect(shown.update(deck([1, 3]), "skip")).toBe(true);
  expect(listed(shown)).toEqual([0, 2, 4]);
  expect(shown.update(deck([1, 3]), "dim")).toBe(true);
  expect(listed(shown)).toEqual([0, 1, 2, 3, 4]);
  // The hidden slides are remembered through "dim", so skipping works again without asking the
  // deck.
  expect(shown.update(deck([1, 3]), "skip")).toBe(true);
  expect(listed(shown)).toEqual([0, 2, 4]);
});
