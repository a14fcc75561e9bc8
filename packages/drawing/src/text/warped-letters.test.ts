/*
 * Draws one piece of text through warpedLetters with a bend that moves nothing, on a canvas that
 * records what is drawn and measured. The positions seen by the test therefore come from splitting
 * the text into characters alone.
 */
import { expect, test } from "vitest";
import { plainLetters } from "./draw-text.ts";
import { noGaps } from "./justification.ts";
import type { PlacedText } from "./line-placement.ts";
import { textCanvas } from "./text-canvas.fixture.ts";
import { warpedLetters } from "./warped-letters.ts";

/** Leaves everything where it is. */
const unbent = { a: 1, b: 0, c: 0, d: 1, e: 0, f: 0 };
const box = { x: 0, y: 0, w: 100, h: 20 };

function draw(text: string, isRtl = false) {
  const { context, drawn, measured } = textCanvas();
  const font = "10px sans-serif";
  const faces = { faceFamily: "sans-serif", faceFamilyLatin: "sans-serif" };
  const piece: PlacedText = {
    kind: "text",
    text,
    shown: text,
    style: { font, sizePx: 10, drawSizePx: 10, color: "#000", ...faces },
    x: 0,
    baseline: 10,
    width: 5 * text.length,
    leading: 0,
    gaps: noGaps,
    isRtl,
    readingIndex: 0,
  };
  const bent = { bend: () => unbent, top: 0, bottom: 20, keepsCharacters: true };
  warpedLetters(box, plainLetters, () => bent).draw(context, piece, "fill");
  return { drawn, measuredLength: measured.join("").length };
}

test("bent characters stand side by side, and long texts take no more than their share", () => {
  expect(draw("one two").drawn.map(({ text, x }) => [text, x])).toEqual(
    Array.from("one two", (character, index) => [character, 5 * index]),
  );
  // The piece is 15 wide, so the first character, laid out at 0 and 5 wide, is mirrored to 15 - 0
  // - 5 = 10.
  expect(draw("אבג", true).drawn.map(({ x }) => x)).toEqual([10, 5, 0]);
  // Ten times the text may cost about ten times the measuring. Measuring a growing prefix for each
  // character would cost nearly a hundred times as much.
  const [short, long] = [100, 1000].map((length) => draw("x".repeat(length)).measuredLength);
  expect(long! / short!).toBeLessThan(12);
});
