/*
 * Runs texts through the layout service and checks how they are cut into spans and graphemes,
 * which results are shared, and where letters stand when ligatures or joined forms make them
 * narrower. Most tests use one common service. The last two put in a measurer that counts or
 * records what it is asked, so that they can check the effort as well as the result.
 */
import { expect, test } from "vitest";
import { measuredBy } from "../segments/segments-of.fixture.ts";
import { estimatingTextMeasurer } from "./canvas-text-measurer.ts";
import { createLayoutServices } from "./create-layout-services.ts";
import { sliceShapeRequest } from "./shape-request.ts";
import type { ShapeRequest } from "./shaping-records.ts";

const noFonts = {
  ascii: undefined,
  highAnsi: undefined,
  eastAsia: undefined,
  complexScript: undefined,
};

const { text } = createLayoutServices({});

const request = (words: string, format: Partial<ShapeRequest> = {}): ShapeRequest => ({
  text: words,
  fontSizePt: 10,
  fonts: { ...noFonts, ascii: "Arial", highAnsi: "Arial", eastAsia: "MS Mincho" },
  weight: 400,
  style: "normal",
  ...format,
});
const spansOf = (shapeRequest: ShapeRequest) =>
  text.shape(shapeRequest).spans.map((span) => [span.text, span.font.requestedFamily]);

test("words with accents are one span, East Asian text beside them another", () => {
  expect(spansOf(request("café 東京!"))).toEqual([
    ["café ", "Arial"],
    ["東京", "MS Mincho"],
    ["!", "Arial"],
  ]);
});

test("a mark above a letter is set in the letter's font", () => {
  // By itself the mark U+0301 would go to the highAnsi slot, which is Georgia here. It stays in
  // Arial only because it doesn't begin a grapheme.
  const fonts = { ...noFonts, ascii: "Arial", highAnsi: "Georgia" };
  expect(spansOf(request("e\u0301\u00e9", { fonts }))).toEqual([
    ["e\u0301", "Arial"],
    ["\u00e9", "Georgia"],
  ]);
});

test("clusters follow one another across spans and are as wide as the text", () => {
  const whole = request("ae\u0301東", { letterSpacingPt: 0 });
  const clusters = text.clusters(whole);
  expect(clusters.map(({ range }) => [range.start, range.end])).toEqual([
    [0, 1],
    [1, 3],
    [3, 4],
  ]);
  const last = clusters.at(-1)!;
  expect(last.offsetPt + last.advancePt).toBe(text.shape(whole).advancePt);
});

test("a word is shaped once, wherever it stands", () => {
  const run = request("to be or not to be");
  // Both slices read "to be". `toBe` asks for the very same object, so this fails if the result is
  // merely equal and was shaped twice.
  expect(text.shape(sliceShapeRequest(run, 0, 5))).toBe(text.shape(sliceShapeRequest(run, 13, 18)));
});

test("equal texts in other fonts, sizes or directions are told apart", () => {
  const variants: Partial<ShapeRequest>[] = [
    {},
    { fontSizePt: 11 },
    { weight: 700 },
    { style: "italic" },
    { fonts: { ...noFonts, ascii: "Georgia" } },
    { themeFonts: { ...noFonts, ascii: "Cambria" } },
    { complexScript: true },
  ];
  const shapes = variants.map((format) => text.shape(request("word", format)));
  // The set tells objects apart by identity: two formats that shared a key would return one object
  // and make it smaller.
  expect(new Set(shapes).size).toBe(variants.length);
});

test("letters of a long text with ligatures are found without measuring it again for each", () => {
  let measured = 0;
  const { text: joining } = measuredBy({
    measure(asked) {
      measured += asked.text.length;
      const ligatures = asked.text.split("ffi").length - 1;
      const whole = estimatingTextMeasurer.measure(asked);
      return { ...whole, advancePt: whole.advancePt - ligatures };
    },
  }).layoutServices;
  const clusters = joining.clusters(request("office ".repeat(1000)));
  // Seven characters of 5 pt each, less the one point that the ligature takes.
  const perWord = 7 * 5 - 1;
  const words = clusters.filter((_, at) => at % 7 === 0);
  expect(words.map(({ offsetPt }) => Math.round(offsetPt))).toEqual(
    words.map((_, at) => at * perWord),
  );
  // Measuring from the start of the text for each letter would come to 7000 × 7001 / 2, about 24.5
  // million characters. The limit is 1.75 million.
  expect(measured).toBeLessThan(7000 * 250);
});

test("joined letters are measured in their forms, and not with all of their word", () => {
  const joiner = "\u200d";
  const asked: string[] = [];
  const { text: joining } = measuredBy({
    measure(wanted) {
      asked.push(wanted.text);
      // A stroke takes two from the letter before it, an alef behind a lam five more.
      const strokes = wanted.text.match(/[بل](?=[بلا\u200d])/g) ?? [];
      const letters = wanted.text.replaceAll(joiner, "");
      // `split` gives one part more than there are pairs of lam and alef, so 5 is taken too often;
      // the 5 added below makes up for it.
      const advancePt = letters.length * 10 - strokes.length * 2 - letters.split("لا").length * 5;
      return { ...estimatingTextMeasurer.measure(wanted), advancePt: advancePt + 5 };
    },
  }).layoutServices;
  const offsetsOf = (word: string) =>
    joining.clusters(request(word)).map(({ offsetPt }) => offsetPt);
  expect(offsetsOf("بباب باب")).toEqual([0, 8, 16, 26, 36, 46, 54, 64]);
  // The alef behind the lam is 10 − 5 = 5 wide, hence 62 and then 67. Letters measured singly
  // would miss that, so this word needs the pass in pairs.
  expect(offsetsOf("بباب بلاب")).toEqual([0, 8, 16, 26, 36, 46, 54, 62, 67]);
  // The whole words have 8 and 9 letters and are left out. What remains are the parts, which hold
  // two letters at most besides their joiners.
  const parts = asked.filter((word) => word.length < 8);
  expect(Math.max(...parts.map((part) => part.replaceAll(joiner, "").length))).toBe(2);
});
