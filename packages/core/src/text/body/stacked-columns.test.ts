/*
 * Checks how paragraphs are laid out as stacked columns, which form each glyph takes, and the line
 * geometry and face heights beneath. The column tests pass short paragraphs through one helper
 * that fixes the box and the glyph sizes, so expected positions can be worked out by hand. The
 * remaining tests call their functions directly with literal values.
 */
import { describe, expect, test } from "vitest";
import { alignLineStart, anchorTop, spacedLineExtent, spacedLineMetrics } from "./body-geometry.ts";
import { profileLineMetrics } from "./profile-line-metrics.ts";
import {
  placeTextBodyLines,
  type StackedParagraph,
  type StackedTextOptions,
} from "./stacked-columns.ts";
import { orientStackedGlyphs, verticalGlyphText } from "./stacked-glyphs.ts";

interface Glyph {
  readonly text: string;
  readonly advance: number;
  readonly thickness: number;
  readonly space: boolean;
}
type Paragraph = StackedParagraph<string, string>;

/**
 * Every character is 10 long and 20 thick, so a column 50 high holds five of them.
 */
const glyphs = (text: string): Glyph[] =>
  Array.from(text, (character) => ({
    text: character,
    advance: 10,
    thickness: 20,
    space: character === " ",
  }));

const paragraph = (text: string, more: Partial<Paragraph> = {}): Paragraph => ({
  runs: [{ type: "text", text, style: "" }],
  emptyThickness: 20,
  ...more,
});

/**
 * Later keys win, so a test can replace any default, such as the direction.
 */
function place(
  paragraphs: readonly Paragraph[],
  more: Partial<StackedTextOptions<string, string, Glyph>> = {},
) {
  return placeTextBodyLines<string, string, Glyph>(paragraphs, {
    direction: "wordArtVertRtl",
    rect: { left: 0, top: 0, width: 100, height: 50 },
    wrap: true,
    pxPerPt: 1,
    glyphs,
    ...more,
  });
}

describe("columns", () => {
  test("go from the side where the direction begins", () => {
    const axes = (direction: string) =>
      place([paragraph("abcdefg")], { direction }).columns.map(({ axisX }) => axisX);
    // The seven glyphs split into five and two. An axis is the middle of a column 20 thick: 100 -
    // 10 = 90, then 70; from the left it is 10, then 30.
    expect(axes("wordArtVertRtl")).toEqual([90, 70]);
    expect(axes("wordArtVert")).toEqual([10, 30]);
  });

  test("have the space after a paragraph on its left when they go to the right", () => {
    const spaceAfter = { type: "pts", val: 12 } as const;
    const paragraphs = [paragraph("a", { spaceAfter }), paragraph("b", { spaceAfter })];
    const { columns, blockWidth } = place(paragraphs, { direction: "wordArtVert" });
    // Only one of the two spaces counts: 12 + 10 = 22 for the first axis, 22 + 20 = 42 for the
    // next, and 12 + 20 + 20 = 52 for the block.
    expect(columns.map(({ axisX }) => axisX)).toEqual([22, 42]);
    expect(blockWidth).toBe(52);
  });

  // Distributing "abc" shares the 20 left over between two gaps. In "a b cd ef" the first column
  // is "a b" plus a space that does not count towards its length: the inner space takes all 20, b
  // moves to 40, and the outer space lands at 50, past the edge. The space that ends "ab " yields
  // no glyph at all.
  test.each([
    ["one distributed glyph is centred", "a", "dist", [20]],
    ["distributed glyphs fill the column", "abc", "dist", [0, 20, 40]],
    ["a paragraph's last column is not justified", "a b", "just", [0, 10, 20]],
    ["other columns are, at their spaces", "a b cd ef", "just", [0, 10, 40, 50, 0, 10, 20, 30, 40]],
    ["text at the end", "ab ", "r", [30, 40]],
  ] as const)("%s", (_name, text, alignment, tops) => {
    const { glyphs: placed } = place([paragraph(text, { alignment })]);
    expect(placed.map(({ cellTop }) => cellTop)).toEqual(tops);
  });

  test("a bullet moves the first column's text and makes room for itself", () => {
    const firstLinePrefix = { advance: 10, thickness: 30 };
    const { glyphs: placed, columns } = place([paragraph("abcdef", { firstLinePrefix })]);
    // The prefix makes its column 30 thick, so the axis is 100 - 15 = 85 and the next one 70 - 10
    // = 60. Its advance of 10 leaves room for four glyphs, which sends "ef" to the second column.
    expect(columns).toMatchObject([
      { thickness: 30, prefixTop: 0, axisX: 85 },
      { thickness: 20, axisX: 60 },
    ]);
    expect(placed.map(({ cellTop }) => cellTop)).toEqual([10, 20, 30, 40, 0, 10]);
  });

  test("hold no tabs, and objects only with somebody to draw them", () => {
    // With the tab dropped the paragraph has no glyphs, yet it keeps one column, as thick as its
    // emptyThickness.
    expect(place([paragraph("\t", { emptyThickness: 7 })])).toMatchObject({
      glyphs: [],
      columns: [{ thickness: 7 }],
    });
    const object = { type: "object", style: "", width: 9, payload: "x" } as const;
    expect(() => place([{ runs: [object], emptyThickness: 1 }])).toThrow(
      "Stacked inline objects require a host object adapter",
    );
  });
});

describe("glyphs", () => {
  const face = { family: "MS Mincho", bold: false, italic: false };
  const advances = { upright: 14, verticalGlyph: 12, rotated: () => 5 };

  test("take the vertical form that the face has, or turn", () => {
    const kinds = (text: string, forceUpright?: boolean) =>
      orientStackedGlyphs(text, face, advances, forceUpright).map(({ kind }) => kind);
    expect(kinds("（あ(")).toEqual(["verticalGlyph", "upright", "rotated"]);
    // Forcing upright overrides the vertical form that the same bracket takes above.
    expect(kinds("（あ", true)).toEqual(["upright", "upright"]);
  });

  test("have their vertical forms as characters, but for those that the face supplies", () => {
    expect(["（", "。", "「", "…"].map((text) => verticalGlyphText({ text }))).toEqual([
      "︵",
      "︒",
      "﹁",
      "︙",
    ]);
    // A nominal glyph keeps its own character; one without a vertical form gives undefined.
    expect(verticalGlyphText({ text: "∥", nominal: true })).toBe("∥");
    expect(verticalGlyphText({ text: "→" })).toBeUndefined();
  });
});

describe("geometry", () => {
  // Percentages are passed in thousandths, so 200 becomes 200000.
  const percent = (val: number) => ({ type: "pct", val: val * 1000 }) as const;

  test("spacing keeps a quarter of the line below the baseline", () => {
    const box = { ascent: 8, descent: 2 };
    // Doubling 10 gives 20, of which a quarter, 5, lies below. At 100 percent the box keeps its
    // own 8 and 2 instead of being split again.
    expect(spacedLineMetrics(box, percent(200), 1)).toEqual({ ascent: 15, descent: 5 });
    expect(spacedLineMetrics(box, percent(50), 1)).toEqual({ ascent: 3.75, descent: 1.25 });
    expect(spacedLineMetrics(box, percent(100), 1)).toEqual(box);
    // 10 × 1.5 × 0.8 = 12, compared loosely because of rounding. Spacing in points ignores the
    // line's own extent: 9 × 2 = 18.
    expect(spacedLineExtent(10, percent(150), 1, 0.2)).toBeCloseTo(12);
    expect(spacedLineExtent(10, { type: "pts", val: 9 }, 2, 0.2)).toBe(18);
  });

  test("text that is too large sticks out where its anchor lets it", () => {
    const rect = { top: 10, height: 50 };
    // Centred text sticks out equally at both ends: 10 + (50 - 70) / 2 = 0. Bottom anchoring would
    // give -10 but is held at the box's top.
    expect(["t", "ctr", "b"].map((anchor) => anchorTop(anchor, rect, 70))).toEqual([10, 0, 10]);
    expect(alignLineStart("l", 0, 100, 40, true)).toBe(60);
    expect(alignLineStart("l", 0, 100, 40)).toBe(0);
    // With the last flag set, a centred line wider than its room starts before it: (100 - 140) / 2
    // = -20.
    expect(alignLineStart("ctr", 0, 100, 140, false, true)).toBe(-20);
  });

  test("known faces have their heights, at the nearest weight and style there is", () => {
    expect(profileLineMetrics("Calibri", true, false)?.ascent).toBe(1950 / 2048);
    expect(profileLineMetrics("Aptos", false, false)).toEqual({
      ascent: 1923 / 2048,
      descent: 577 / 2048,
    });
    expect(profileLineMetrics("No Such Family", false, false)).toBeUndefined();
  });
});
