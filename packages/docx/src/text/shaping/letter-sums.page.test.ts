/*
 * Compares the lengths that LetterSums adds up with those of whole words, first on a real canvas,
 * then with measurers of simple arithmetic that can also record what they are asked. All tests but
 * the last warm the sums up first, since the first 25 texts are measured whole. Within a test the
 * order of words counts: earlier ones teach the pairs that later ones are summed from.
 */
import { measureText } from "@orvane/core/text/shown-texts";
import { expect, test } from "vitest";
import { type InkedText, inkedText, LetterSums } from "./letter-sums.ts";

const text =
  "Offices file efficient fjords; AVATARS, To Ty We. “Größe” für 12.5 km – Ёлка, Άλφα: officially final flavours ";
/**
 * Each word keeps the space behind it, so pairs that end in a space are summed too.
 */
const words = text.split(/(?<= )/);

test.each(["none", "normal"] as const)(
  "a word is as wide by its letters as by itself, with kerning %s",
  (kerning) => {
    for (const family of ["serif", "sans-serif", "italic monospace"]) {
      const context = new OffscreenCanvas(1, 1).getContext("2d")!;
      context.textRendering = "geometricPrecision";
      // The size has to stand right before the family: "italic monospace" becomes "italic 1024px
      // monospace".
      context.font = family.replace(/(\S+)$/, "1024px $1");
      context.fontKerning = kerning;
      const measure = (word: string) => inkedText(context.measureText(word));
      const sums = afterManyTexts(new LetterSums(measure, kerning === "normal"));
      for (const word of words) {
        for (const [side, length] of Object.entries(sums.measure(word))) {
          expect(length, `${side} of ${word} in ${family}`).toBeCloseTo(
            measure(word)[side as keyof InkedText],
            1,
          );
        }
      }
    }
  },
);

test("Arabic words are as wide by the forms of their letters as by themselves", () => {
  const words =
    "العقود المتعلمات، (مثل) الأحكام لإيجـاد للبلد. وبرامج إلـــى كسلا پژگی الاستثمار".split(" ");
  const context = new OffscreenCanvas(1, 1).getContext("2d")!;
  context.textRendering = "geometricPrecision";
  context.font = "1024px sans-serif";
  const measure = (word: string) => inkedText(measureText(context, word));
  const sums = afterManyTexts(new LetterSums(measure, true));
  // A word with a new pair is answered by its whole measurement, so only a second round shows what
  // the sums give.
  for (const word of words) sums.measure(word);
  const summed = words.map((word) => sums.measure(word));
  for (const [at, word] of words.entries()) {
    for (const [side, length] of Object.entries(measure(word)))
      expect(summed[at]![side as keyof InkedText], `${side} of ${word}`).toBeCloseTo(length, 1);
  }
});

test("Arabic words of known pairs aren't measured, however long their strokes", () => {
  const measured: string[] = [];
  const sums = afterManyTexts(
    new LetterSums((word) => {
      measured.push(word);
      // Joiners only give a letter its form and add no width, and lam with alef counts as one
      // sign: "بلاـك" has five characters but is 40 wide.
      const width = 10 * word.replaceAll("\u200d", "").replaceAll("لا", "-").length;
      return { width, left: 0, right: width, ascent: 8, descent: 0 };
    }, true),
  );
  expect(["كتاب", "بلاـك", "كـــتـب"].map((word) => sums.measure(word).width)).toEqual([
    40, 40, 70,
  ]);
  measured.length = 0;
  // These hold only pairs that the words above have taught. A longer stroke just repeats the pair
  // of stroke and stroke.
  expect(["كـتاب", "كــــتـب"].map((word) => sums.measure(word).width)).toEqual([50, 80]);
  expect(measured).toEqual([]);
});

test("two letters that make one sign are measured with their word", () => {
  const measured: string[] = [];
  const sums = afterManyTexts(
    new LetterSums((word) => {
      measured.push(word);
      const width = word.length * 10 - (word.includes("ti") ? 5 : 0);
      // Width and edges of "ti" would also fit two letters standing 5 closer. Only the ascent, 9
      // instead of 8, shows that they are one sign.
      return { width, left: 1, right: width - 1, ascent: word.includes("ti") ? 9 : 8, descent: 0 };
    }, false),
  );
  expect(sums.measure("time").width).toBe(35);
  expect(sums.measure("mime").width).toBe(40);
  measured.length = 0;
  // "time" has taught "im" and "mime" has taught "mi", so nothing is left to measure.
  expect(sums.measure("mimimi").width).toBe(60);
  expect(measured).toEqual([]);
  expect(sums.measure("tim").width).toBe(25);
  expect(measured).toEqual(["tim"]);
});

test("pairs whose kernings add up to nothing keep them in other words", () => {
  const sums = afterManyTexts(
    new LetterSums((word) => {
      // In "surfaces" the two cancel out, and the whole is 80 like the plain sum. With kerning on,
      // several new pairs are therefore measured one by one, which keeps 2 for "rf" and -2 for
      // "fa".
      const kerning = (word.includes("fa") ? -2 : 0) + (word.includes("rf") ? 2 : 0);
      const width = word.length * 10 + kerning;
      return { width, left: 1, right: width - 1, ascent: 8, descent: 0 };
    }, true),
  );
  expect(["surfaces", "fast", "scarf"].map((word) => sums.measure(word).width)).toEqual([
    80, 38, 52,
  ]);
});

test("fonts that change letters by more than their neighbours are measured word by word", () => {
  const sums = afterManyTexts(
    new LetterSums((word) => {
      // No pair shows this loss: "ab", "bc" and "cd" are 20 each, so "abcd" still sums to 40
      // against 37. That is more than rounding explains, and the sums give way to whole words.
      const width = word.length * 10 - (word.includes("abc") ? 3 : 0);
      return { width, left: 1, right: width - 1, ascent: 8, descent: 0 };
    }, false),
  );
  expect(["abcd", "abc"].map((word) => sums.measure(word).width)).toEqual([37, 27]);
});

/**
 * A single letter is too short to be summed, so this raises the count of texts without teaching
 * any pair.
 */
function afterManyTexts(sums: LetterSums): LetterSums {
  for (let count = 0; count < 100; count++) sums.measure("x");
  return sums;
}

test("a word whose letters change each other is measured once", () => {
  const measured: string[] = [];
  const sums = new LetterSums((word) => {
    measured.push(word);
    return { width: word.length, left: 0, right: word.length, ascent: 8, descent: 0 };
  }, false);
  // So early, each word goes straight to the measurer, and the repeated one is answered from those
  // kept.
  for (const word of ["كتاب", "قلم", "كتاب"]) expect(sums.measure(word).width).toBe(word.length);
  expect(measured).toEqual(["كتاب", "قلم"]);
});
