/*
 * Strings of "s" for shown and "h" for hidden stand for unit lists here, to check the search for a
 * shown index and the count of shown ones; a callback that records its arguments shows which
 * notices get through.
 */
import { expect, test } from "vitest";
import { nearestVisibleIndex, VisibleIndexNotifier, visibleCount } from "./visible-index.ts";

test.each([
  ["a shown unit is its own answer", 1, "s.s", 1],
  ["a hidden one yields to the next shown", 1, "shhs", 3],
  ["a hidden last one yields to the shown one before", 3, "sshh", 1],
  ["among hidden ones only, none is better", 1, "hhh", 1],
  ["an empty list has no better answer", 0, "", 0],
])("%s", (_name, index, units, nearest) => {
  const isHidden = (at: number) => units[at] === "h";
  expect(nearestVisibleIndex(index, isHidden, units.length)).toBe(nearest);
  expect(visibleCount(isHidden, units.length)).toBe(units.replaceAll("h", "").length);
});

test("the unit at the top is told once, and again after a reset", () => {
  const told: unknown[] = [];
  const notifier = new VisibleIndexNotifier((...notice) => told.push(notice));
  notifier.publish({ topIndex: 2 }, 9, false);
  notifier.publish({ topIndex: 2 }, 9, false);
  notifier.publish({ topIndex: 2 }, 9, true);
  // Only the stored index is forgotten, yet that is enough for the same three values to count as
  // new, so the third notice repeats the second.
  notifier.resetIndex();
  notifier.publish({ topIndex: 2 }, 9, true);
  expect(told).toEqual([
    [2, 9, false],
    [2, 9, true],
    [2, 9, true],
  ]);
});
