// Every character takes 5 points, spaces too.

import { expect, test } from "vitest";
import { deriveCompatSwitches } from "../runs/compat-switches.ts";
import { measuredBy, segmentsOf, textRun } from "../segments/segments-of.fixture.ts";
import { breakParagraphLines } from "./break-paragraph-lines.ts";
import { breakRequest, brokenLines, lineText } from "./break-request.fixture.ts";

/**
 * Ten letters and nine spaces make 95 points. In a width of 92 each space gives up a third of a
 * point; in 90 it would be more than half a point, and the last letter is left for the next line.
 */
const letters = "a a a a a a a a a a";

test.each([
  ["takes in a word that costs its spaces little", letters, 92, letters],
  ["leaves one that would cost them more than stretching", letters, 90, "a a a a a a a a a "],
  ["leaves one that costs a quarter of them", "aaa bbb ccc ddd eee", 89, "aaa bbb ccc ddd "],
  [
    "takes in a word of several runs as a whole",
    "aa bb cc dd ee ff |gg| hh",
    97,
    "aa bb cc dd ee ff gg ",
  ],
])("a justified line %s", (_name, text, maxWidth, expected) => {
  // The bar marks where one run ends and the next begins. The middle run is bold, so that it
  // cannot be merged with its neighbours.
  const runs = text.split("|").map((part, index) => textRun(part, { bold: index === 1 }));
  const { lines, texts } = brokenLines(runs, {
    maxWidth,
    isJustified: true,
    justifiedCompression: { admissionOnly: false, lineEndIdeographicSpaceHangs: true },
  });
  expect(texts[0]).toBe(expected);
  const { gapPlan, justifiedCompressionPt } = lines[0]!;
  // The space at the end of a line is trimmed first, as it is no gap between words.
  expect(gapPlan!.gaps).toHaveLength(expected.trim().split(" ").length - 1);
  // A line that is shorter than its width has a negative overflow, which counts as no compression.
  // In the second row it is 85 - 90 = -5.
  const overflow = expected.trim().length * 5 - maxWidth;
  expect(justifiedCompressionPt).toBeCloseTo(Math.max(0, overflow));
});

test.each([
  ["", []],
  [", in a run of its own", [1]],
])("a justified line squeezes in one more ideograph%s", (_name, ends) => {
  const text = "年に行く。";
  // With an end at 1 the cuts are 0, 1 and 5, which gives the first ideograph a run to itself.
  // Without one the text stays whole.
  const cuts = [0, ...ends, text.length];
  const runs = cuts.slice(1).map((end, at) => textRun(text.slice(cuts[at], end), { bold: at > 0 }));
  const { texts } = brokenLines(["行、ABC word 123", ...runs], {
    maxWidth: 75,
    isJustified: true,
    justifiedCompression: { admissionOnly: false, lineEndIdeographicSpaceHangs: true },
  });
  expect(texts).toEqual(["行、ABC word 123年", "に行く。"]);
});

/** Its average character is a little wider than half an em, so spaces narrow by 2.4 points. */
const calibri = {
  requestedFamily: "Calibri",
  resolvedFamily: "Calibri",
  source: "local",
  resourceIdentity: "office-local:Calibri",
  weight: 400,
  style: "normal",
} as const;

// The Latin text is 75 wide and has three spaces. A width of 69 asks 2 points of each, below the
// 2.4 allowed, while 67 would ask about 2.7, so the last word goes.
test.each([
  ["Latin words narrow their spaces for one more", "aaa bbb ccc ddd", 69, "aaa bbb ccc ddd"],
  ["but not by more than half", "aaa bbb ccc ddd", 67, "aaa bbb ccc "],
  ["words beside East Asian text do as well", "一二三aaa bbb四", 56, "一二三aaa bbb四"],
])("%s in old documents", (_name, text, maxWidth, expected) => {
  // The same services go to the segments and to the breaker, so that both measure with the same
  // font.
  const { layoutServices } = measuredBy({}, [calibri]);
  const segments = segmentsOf([textRun(text, { fontFamily: "Calibri" })], {
    layoutServices,
    compat: deriveCompatSwitches({ compatibilityMode: 14 }),
    characterSpacingControl: "compressPunctuation",
  });
  const [line] = breakParagraphLines({ ...breakRequest(segments, { maxWidth }), layoutServices });
  expect(lineText(line!)).toBe(expected);
  // A space at the end may stand beyond the edge, so its 5 points are taken off before the
  // comparison.
  const width = line!.segments.reduce((sum, segment) => sum + segment.measuredWidth, 0);
  expect(width - (expected.endsWith(" ") ? 5 : 0)).toBeLessThan(maxWidth + 0.001);
});
