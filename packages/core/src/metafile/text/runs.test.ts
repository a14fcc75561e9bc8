/*
 * Checks how layoutRuns places, stretches and groups letters when the file fixes every advance,
 * using a made-up measure in place of a canvas.
 */
import { expect, test } from "vitest";
import { layoutRuns } from "./runs.ts";

/** Letters that the file sets so far apart, in a font whose own are 10 pixels wide. */
function runsOf(text: string, advance: number) {
  const pieces = Array.from(text, (letter) => ({ text: letter, font: "", advance, rise: 0 }));
  return layoutRuns(pieces, {
    isRtl: false,
    isFixed: true,
    isSpaced: true,
    isJustified: false,
    unseenGapPx: 0,
    isMeasured: false,
    // Joiners take no room.
    measure: (shown) => 10 * shown.replaceAll("\u200d", "").length,
  }).runs;
}

test("letters that are joined reach each other in whatever font", () => {
  const looksOf = (advance: number) =>
    runsOf("ببب", advance).map(({ x, stretch, shift }) => [x, stretch, shift]);
  expect(looksOf(12)).toEqual([
    [24, 1.2, 0],
    [12, 1.2, 0],
    [0, 1.2, 0],
  ]);
  // Letters that join the next shrink to 5 / 10; the word's last keeps its width and shifts by 5 -
  // 10.
  expect(looksOf(5)).toEqual([
    [10, 0.5, 0],
    [5, 0.5, 0],
    [0, 1, -5],
  ]);
});

test("letters that form syllables are drawn together", () => {
  expect(runsOf("नमस्ते ab", 12).map(({ text }) => text)).toEqual(["नमस्ते", " ", "a", "b"]);
});
