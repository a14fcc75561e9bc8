/*
 * Checks how much width full-width marks lose in a run of text, and which settings or formats
 * prevent it. A measurer with fixed cells and made-up ink goes into a text layout service, and
 * `compress` carries that service into the segment environment. `compressionsOf` builds the
 * segments of one run at size 10 and returns what the first of them recorded, so the expected
 * numbers can be worked out by hand.
 */
import { expect, test } from "vitest";
import { estimatingTextMeasurer } from "./canvas-text-measurer.ts";
import { createLayoutServices } from "./create-layout-services.ts";
import { createFontRouteResolver } from "./font-routes.ts";
import { textRun, textSegmentsOf } from "./segments-of.fixture.ts";
import type { TextMeasurer } from "./shaping-records.ts";
import type { SegmentEnvironment } from "./text-environment.ts";
import { createTextLayoutService } from "./text-layout-service.ts";

/** Ideographs fill their cell; marks have ink where the pattern says. */
const inkOf: Readonly<Record<string, readonly [number, number]>> = {
  "、": [0.1, 0.3],
  "」": [0.05, 0.45],
  "「": [0.55, 0.95],
};
const measurer: TextMeasurer = {
  ...estimatingTextMeasurer,
  measure({ text, fontSizePt }) {
    // Ink reaches from the first character's left edge to the last one's right edge, over one cell
    // for each code point. At size 10 a lone 、 has ink from 1 to 3 within an advance of 10.
    const characters = Array.from(text);
    const [start] = inkOf[characters[0]!] ?? [0, 1];
    const [, end] = inkOf[characters.at(-1)!] ?? [0, 1];
    return {
      advancePt: characters.length * fontSizePt,
      ascentPt: 0,
      descentPt: 0,
      inkBounds: {
        xMinPt: start * fontSizePt,
        xMaxPt: (characters.length - 1 + end) * fontSizePt,
        ascentPt: 0,
        descentPt: 0,
      },
      horizontalInkBoundsAreTight: true,
    };
  },
};
const text = createTextLayoutService({
  measurer,
  fonts: createFontRouteResolver({ familyList: (family) => family }),
});
const compress = {
  layoutServices: { ...createLayoutServices({}), text },
  characterSpacingControl: "compressPunctuation",
} satisfies Partial<SegmentEnvironment>;

const compressionsOf = (
  words: string,
  settings: Partial<SegmentEnvironment> = compress,
  format = {},
) =>
  textSegmentsOf([textRun(words, { fontSize: 10, ...format })], settings)[0]!
    .punctuationCompressions;

test("full-width marks give up the blank half of their cell", () => {
  // Behind the ink of 、 7 points are blank and behind that of 」 5.5, yet each gives up 5, half its
  // cell. The ink of 「 ends at 9.5, which leaves only 0.5 to take.
  expect(compressionsOf("東、京「都」の")).toEqual([
    { end: 2, adjustmentPt: -5 },
    // Nothing but what would part its ink from the next.
    { end: 4, adjustmentPt: expect.closeTo(-0.5) },
    { end: 6, adjustmentPt: -5 },
  ]);
});

// Each row differs from the compressing case in one point only, so that point alone accounts for
// the missing list.
test.each<[string, Partial<SegmentEnvironment>, object]>([
  ["the document wants none", { ...compress, characterSpacingControl: "doNotCompress" }, {}],
  ["its lines keep all cells", { ...compress, characterSpacingKeepsPunctuationCells: true }, {}],
  ["its author spaced the text", compress, { charSpacing: 1 }],
])("nothing is compressed where %s", (_name, settings, format) => {
  expect(compressionsOf("東、京", settings, format)).toBeUndefined();
});
