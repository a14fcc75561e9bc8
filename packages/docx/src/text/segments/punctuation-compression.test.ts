import { expect, test } from "vitest";
import type { SegmentEnvironment } from "../runs/text-environment.ts";
import type { TextMeasurer } from "../shaping/shaping-records.ts";
import { measuredBy, textRun, textSegmentsOf } from "./segments-of.fixture.ts";

/** Where marks have ink; ideographs fill their cell. */
const inkOf: Readonly<Record<string, readonly [start: number, end: number]>> = {
  "、": [0.1, 0.3],
  "」": [0.05, 0.45],
  "「": [0.55, 0.95],
  // As in traditional Chinese.
  "，": [0.4, 0.6],
};

const measure: TextMeasurer["measure"] = ({ text, fontSizePt }) => {
  const [start] = inkOf[text.at(0)!] ?? [0, 1];
  const [, end] = inkOf[text.at(-1)!] ?? [0, 1];
  const inkBounds = {
    xMinPt: start * fontSizePt,
    xMaxPt: (text.length - 1 + end) * fontSizePt,
    ascentPt: 0,
    descentPt: 0,
  };
  const advancePt = text.length * fontSizePt;
  return { advancePt, ascentPt: 0, descentPt: 0, inkBounds, horizontalInkBoundsAreTight: true };
};

const compress: Partial<SegmentEnvironment> = {
  ...measuredBy({ measure }),
  characterSpacingControl: "compressPunctuation",
};

function compressionsOf(text: string, settings = compress, format = {}) {
  const [segment] = textSegmentsOf([textRun(text, format)], settings);
  return segment!.punctuationCompressions;
}

test("closing marks give up the blank half of their cell", () => {
  expect(compressionsOf("東、京「都」の")).toEqual([
    { end: 2, adjustmentPt: -5 },
    { end: 6, adjustmentPt: -5 },
  ]);
});

test("marks in the middle of their cell keep it", () => {
  expect(compressionsOf("首，清")).toBeUndefined();
});

test.each<[string, Partial<SegmentEnvironment>, object]>([
  ["the document wants none", { ...compress, characterSpacingControl: "doNotCompress" }, {}],
  ["its lines keep all cells", { ...compress, characterSpacingKeepsPunctuationCells: true }, {}],
  ["its author spaced the text", compress, { charSpacing: 1 }],
])("nothing is compressed where %s", (_name, settings, format) => {
  expect(compressionsOf("東、京", settings, format)).toBeUndefined();
});
