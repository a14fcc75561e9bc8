/*
 * Checks the segments made of pictures and formulas: the room they take when turned or shadowed,
 * the size a formula borrows, and what replaces one without metrics. Some cases go on through line
 * breaking, since heights and shared lines show only there.
 */
import { expect, test } from "vitest";
import { breakParagraphLines } from "../breaking/break-paragraph-lines.ts";
import { breakRequest } from "../breaking/break-request.fixture.ts";
import type { ParagraphImageRun, ParagraphRun } from "../runs/paragraph-run.ts";
import type { SegmentEnvironment } from "../runs/text-environment.ts";
import { createLayoutServices, withFormulas } from "../shaping/create-layout-services.ts";
import { segmentsOf, textRun, textSegmentsOf } from "./segments-of.fixture.ts";

const image: ParagraphImageRun = {
  type: "image",
  imagePath: "word/media/image1.png",
  resourceKey: "word/media/image1.png",
  mimeType: "image/png",
  widthPt: 100,
  heightPt: 50,
  inlineObjectOrigin: "drawingml",
};
const upright = { uprightResourceOrientation: "upright-physical" } as const;
const shadow = { inlineEffectExtent: [1, 2, 3, 4] } satisfies Partial<ParagraphImageRun>;

// On its side the picture grows by (50 - 100) / 2 = -25 at left and right and shrinks by as much
// above and below. The shadow adds 1 + 3 to the width and 2 + 4 to the height. In vertical lines
// the sides are swapped first, and the shadow's sides move along to [2, 3, 4, 1].
test.each<[string, Partial<ParagraphImageRun>, Partial<SegmentEnvironment>, object]>([
  ["takes its own size", {}, {}, { widthPt: 100, heightPt: 50 }],
  [
    "on its side is as wide as it was high",
    { rotation: 90 },
    {},
    { widthPt: 50, heightPt: 100, effectExtent: [-25, 25, -25, 25], clipToLine: true },
  ],
  ["takes room for its shadow", shadow, {}, { widthPt: 104, heightPt: 56 }],
  [
    "stands upright in vertical lines",
    shadow,
    upright,
    { widthPt: 56, heightPt: 104, effectExtent: [2, 3, 4, 1], objectSizePt: [50, 100] },
  ],
])("a picture %s", (_name, format, settings, expected) => {
  expect(segmentsOf([{ ...image, ...format }], settings)).toMatchObject([expected]);
});

test("a picture that no line holds shares its own with what hangs there", () => {
  const host: ParagraphRun = { type: "anchorHost", anchorOccurrenceId: "1" };
  // A break between the host and the wide picture would give two lines.
  const segments = segmentsOf([host, { ...image, widthPt: 120 }]);
  expect(breakParagraphLines(breakRequest(segments))).toHaveLength(1);
});

const math: ParagraphRun = { type: "math", display: false, resourceKey: "m", fallbackText: "x y" };

// The first formula has only text behind it to borrow from, and the last keeps its own 7. The
// false stands for the text segment between them.
test("formulas without a size of their own take that of the text beside them", () => {
  const metrics = { widthEm: 1, ascentEm: 1, descentEm: 0 };
  const layoutServices = withFormulas(createLayoutServices({}), new Map([["m", metrics]]));
  const runs = [math, textRun("a", { fontSize: 18 }), { ...math, fontSize: 7 }];
  const segments = segmentsOf(runs, { layoutServices });
  expect(segments.map((segment) => segment.kind === "math" && segment.fontSize)).toEqual([
    18,
    false,
    7,
  ]);
});

// The ascent is one em of 10 points plus a clearance of 0.15 × 10 = 1.5. With a multiple as line
// spacing the clearance is 0.
test.each([
  ["keep some space above and below formulas", undefined, [11.5, 2]],
  ["have it already where they stand further apart", { rule: "auto", value: 1.5 }, [10, 2]],
] as const)("lines %s", (_name, lineSpacing, [ascent, descent]) => {
  const metrics = { widthEm: 1, ascentEm: 1, descentEm: 0 };
  const layoutServices = withFormulas(createLayoutServices({}), new Map([["m", metrics]]));
  const segments = segmentsOf([{ ...math, fontSize: 10 }], {
    layoutServices,
    ...(lineSpacing && { lineSpacing }),
  });
  const [line] = breakParagraphLines(breakRequest(segments));
  expect(line?.ascent).toBeCloseTo(ascent);
  expect(line?.descent).toBeCloseTo(descent);
});

test("a formula that could not be typeset is words like those before it", () => {
  // No metrics are supplied here, so the fallback text is cut into words. They take the size
  // before them, but not the superscript.
  const [, ...words] = textSegmentsOf([
    textRun("a", { fontSize: 18, vertAlign: "superscript" }),
    math,
  ]);
  expect(words.map(({ text, style }) => [text, style.fontSize, style.vertAlign])).toEqual([
    ["x ", 18, undefined],
    ["y", 18, undefined],
  ]);
});
