/*
 * Builds segments from runs of 12 pt and reads the gap in front of each, so a gap is a quarter of
 * 12, or 3. A segment without one counts as 0.
 */
import { expect, test } from "vitest";
import type { SegmentEnvironment } from "../runs/text-environment.ts";
import { textRun, textSegmentsOf } from "./segments-of.fixture.ts";

const spacesOf = (text: string, settings?: Partial<SegmentEnvironment>) =>
  textSegmentsOf([textRun(text, { fontSize: 12 })], settings).map((segment) => [
    segment.text,
    segment.autoSpaceBeforePt ?? 0,
  ]);

test.each<[string, Partial<SegmentEnvironment>, number, number]>([
  ["words and numbers", {}, 3, 3],
  ["numbers alone", { autoSpaceDE: false }, 0, 3],
  ["words alone", { autoSpaceDN: false }, 3, 0],
])("keeps %s apart from East Asian text", (_name, settings, word, number) => {
  // The gap stands on the later of two neighbours, whichever is East Asian. "d " gets none, as the
  // full stop before it is no letter.
  expect(spacesOf("東京abc都。d 7年", settings)).toEqual([
    ["東京", 0],
    ["abc", word],
    ["都。", word],
    ["d ", 0],
    ["7", 0],
    ["年", number],
  ]);
});

test("keeps letters apart from ideographs that are drawn in the font of those", () => {
  const run = textRun("你nǐ好é", { fontSize: 12, fontHint: "eastAsia", langEastAsia: "zh-CN" });
  const segments = textSegmentsOf([run]);
  // "ǐ" is a segment of its own without a gap, since the letter before it is Latin too.
  const gaps = segments.filter(({ autoSpaceBeforePt }) => autoSpaceBeforePt === 3);
  expect(gaps.map(({ text }) => text)).toEqual(["n", "好", "é"]);
  expect(segments.map(({ text }) => text)).toContain("ǐ");
});
