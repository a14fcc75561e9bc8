/*
 * The test builds MarkerPlaces from hand-made runs on one line and asks twice for a mark behind
 * the same text, which spans 50 to 150. The second mark has to make way for the first, unless
 * there is no room. With a radius of 12 and a gap of 4, a middle lies 16 beyond what it follows,
 * so the usual place is 166.
 */
import { expect, test } from "vitest";
import type { PageRun } from "../paint/page-runs.ts";
import { MarkerPlaces } from "./marker-places.ts";

const pointToPage = { a: 1, b: 0, c: 0, d: 1, e: 0, f: 0 };
const words = (...places: readonly (readonly [xPt: number, widthPt: number, text?: string])[]) =>
  places.map(([xPt, widthPt, text = "a"]) => {
    // The identity matrix and a scale of 1 make points equal to pixels, so places can be compared
    // with these numbers directly.
    const textBounds = { xPt, yPt: 100, widthPt, heightPt: 12 };
    return { text, textBounds, pointToPage } as PageRun;
  });
const sizes = { radius: 12, gap: 4, pageWidth: 600 };
const line = (x: number, width: number) => ({ x, y: 100, width, height: 12 });

test.each([
  ["behind the text", words([50, 100]), false, [166, 194]],
  ["behind the line that goes on", words([50, 100], [153, 40], [196, 60]), false, [272, 300]],
  ["between two columns", words([50, 100], [153, 40], [240, 80]), false, [209, 336]],
  ["in the gap of a tab", words([50, 100], [150, 90, "\t"], [240, 80]), false, [166, 194]],
  ["before lines from right to left", words([50, 100], [20, 25]), true, [34, 34]],
  ["where they are once the line is full", words([50, 100], [153, 430]), false, [166, 166]],
])("the marks of two comments stand %s", (_name, runs, isRightToLeft, expected) => {
  // For the line that goes on, 166 touches the word at 153 to 193 and moves to 209, which touches
  // the one at 196 to 256 and moves to 272. The second mark then passes the first, 260 to 284, and
  // ends at 300.
  const places = new MarkerPlaces(runs, 1);
  const take = () => places.take(line(50, 100), isRightToLeft, sizes);
  expect([take(), take()]).toEqual(expected);
});
