/*
 * Fixes the rules by which a family name, a weight and a style become a font text, and which line
 * heights go with them. The functions are called directly with small hand-made contexts, so no
 * slide is painted. Metrics are read from the font tables of the core package, and the expected
 * figures are those of the tables. The last test covers the step before painting, where text
 * bodies are turned into a list of wanted faces.
 */
import { describe, expect, test } from "vitest";
import type { SlidePaintContext } from "../slide-paint-context.ts";
import { paragraph, textBody, textRun } from "../text/text-canvas.fixture.ts";
import { embeddedFaceKey, lineMetricFor, officeRouteKey, routeSlideFace } from "./face-routing.ts";
import { eastAsianFallbackFaces, prefersEastAsianFace } from "./fallback-faces.ts";
import { resolveFontFamily } from "./font-family.ts";
import { runFontString } from "./font-string.ts";
import { resolveProfileWeight, slideFaceMetrics } from "./slide-face-metrics.ts";
import { slideDemandedFaces } from "./slide-font-demand.ts";

/**
 * Without theme fonts, routes or embedded faces, the names alone decide.
 */
const plain: SlidePaintContext = { dpr: 1 };

test("the tables of a face give its share of the line and its lines through text", () => {
  const metrics = slideFaceMetrics("Calibri", false, false);
  // The share is the height above the baseline over the whole height: 1950 / (1950 + 550) = 0.78.
  // The glyph box divides the same heights by the 2048 units of the em, so the descent is about
  // 0.269.
  expect(metrics?.share).toBeCloseTo(1950 / 2500, 12);
  expect(metrics?.glyph?.descent).toBeCloseTo(550 / 2048, 12);
  expect(metrics?.decoration?.underlineTopEm).toBeCloseTo(232 / 2048, 12);
  // The name is trimmed and lowercased before the alias lookup, so this one ends at the tables of
  // Arial.
  expect(slideFaceMetrics(" Helvetica Neue ", true, true)).toEqual(
    slideFaceMetrics("Arial", true, true),
  );
  // Neither office applications nor the system's supplement have this face.
  expect(slideFaceMetrics("BIZ UDGothic", false, false)).toBeUndefined();
});

test("a family with a single weight serves all of them", () => {
  // Aptos has no italic at 700, and its italics share one weight, so 300 is returned. A family
  // without tables gets the weight that was asked for, here 700.
  expect(resolveProfileWeight("Aptos", true, true)).toBe(300);
  expect(resolveProfileWeight("Unheard Of", true, false)).toBe(700);
});

describe("lines go by the metrics of a face", () => {
  const alias = "__embedded_1__";
  // Calibri is marked as installed too, so the row that uses this context shows that the embedded
  // face takes precedence.
  const embedded: SlidePaintContext = {
    dpr: 1,
    embeddedFontAliases: new Map([["calibri", alias]]),
    embeddedFontAuthoredFamilies: new Map([[alias, "Calibri"]]),
    officeInstalledFamilies: new Set(["calibri"]),
  };
  // The key holds weight and style; it fits the rows below because they ask for bold upright.
  const officeFontRoutes = new Map([
    [officeRouteKey("Calibri", 700, false), { family: "Carlito" }],
  ]);
  test.each<[string, SlidePaintContext, boolean]>([
    ["not where the machine has no such face", plain, false],
    ["that the machine has", { dpr: 1, officeInstalledFamilies: new Set(["calibri"]) }, true],
    ["that another face stands in for", { dpr: 1, officeFontRoutes }, true],
    ["that comes along under another name", { dpr: 1, officeInstalledFamilies: new Set() }, true],
    ["not of one that the deck brings along", embedded, false],
  ])("%s", (_name, context, hasMetrics) => {
    expect(lineMetricFor("Calibri", true, false, context) !== undefined).toBe(hasMetrics);
  });

  test("a face that the deck brings along is drawn itself", () => {
    // The same bold face has both an embedded copy and an office route, and the copy has to win.
    const embeddedFontTuples = new Set([embeddedFaceKey("Calibri", 700, false)]);
    const context = { ...embedded, officeFontRoutes, embeddedFontTuples };
    expect(routeSlideFace(alias, true, false, context).officeRoute).toBeUndefined();
  });
});

// Only the three "+mj-" names lead to the heading font; another name with a plus, or none at all,
// leads to the minor font. A list is cut at its first comma.
test.each([
  ["+mj-ea", "Georgia"],
  ["+anything", "Verdana"],
  [undefined, "Verdana"],
  ["Gill Sans, Arial", "Gill Sans"],
])("the name %s stands for %s", (name, family) => {
  const fonts = { themeMajorFont: "Georgia", themeMinorFont: "Verdana" };
  expect(resolveFontFamily(name, fonts)).toBe(family);
});

describe("font texts", () => {
  test("begin with the family and end in a generic one", () => {
    const font = runFontString(false, true, 12, "Segoe UI Light", plain);
    // Nothing asks for a weight here; 300 is read from "Light" in the name. Style, weight and size
    // stand in the order that the CSS font shorthand needs.
    expect(font).toMatch(/^italic 300 12px "Segoe UI Light", .*, sans-serif, "Noto Sans Tamil"$/);
    expect(runFontString(true, false, 12, "Consolas", plain)).toBe(
      'bold 12px "Consolas", "Narrow Mono", "Courier New", "Liberation Mono", "Noto Sans Symbols 2", monospace, "Noto Sans Tamil"',
    );
  });

  test("know the faces of the text's country", () => {
    // Georgia tells nothing about a language, so SimSun as the theme's font decides. Without such
    // a hint the Japanese faces would come first, as "jp" leads the list of regions.
    const chinese = { ...plain, themeMinorFont: "SimSun" };
    const font = runFontString(false, false, 12, "Georgia", chinese, { text: "汉字" });
    expect(font.indexOf("Songti SC")).toBeGreaterThan(0);
    expect(font.indexOf("Songti SC")).toBeLessThan(font.indexOf("Yu Mincho"));
  });

  test("take the face that stands in for an office font, where they may", () => {
    const officeFontRoutes = new Map([
      [officeRouteKey("Calibri", 400, false), { family: "Carlito" }],
    ]);
    const context = { ...plain, officeFontRoutes };
    expect(runFontString(false, false, 9, "Calibri", context)).toContain('9px "Carlito"');
    // The route is still in the context; the option alone keeps the authored name in front.
    expect(runFontString(false, false, 9, "Calibri", context, { officeRoutes: false })).toContain(
      '9px "Calibri"',
    );
  });
});

// The characters decide which country's face leads, and the other countries follow. A serif Latin
// family brings serif faces, and a family that is East Asian itself stays first.
test.each([
  ["Japanese", "Arial", "日本語かな", ["MS Gothic", "Microsoft JhengHei", "Malgun Gothic"]],
  ["Chinese", "Arial", "们", ["Microsoft JhengHei", "MS Gothic", "Malgun Gothic"]],
  ["Korean", "Arial", "한국어", ["Malgun Gothic", "MS Gothic", "Microsoft JhengHei"]],
  ["text beside serifs", "Times New Roman", "日本", ["MS Mincho", "PMingLiU", "Batang"]],
  [
    "text in an East Asian face",
    "MS Mincho",
    "日本",
    ["MS Mincho", "Microsoft JhengHei", "Malgun Gothic"],
  ],
])("faces for %s", (_name, latinFamily, text, faces) => {
  expect(eastAsianFallbackFaces(latinFamily, text)).toEqual(faces);
});

// Signs that both kinds of fonts contain, such as × and “, go by the language. ① takes the East
// Asian face even without one, while é does not even in Japanese.
test.each([
  ["×", "ar-SA", false],
  ["×", "ja-JP", true],
  ["“", "en-US", false],
  ["“", "zh", true],
  ["①", undefined, true],
  ["é", "ja", false],
])("%s in %s takes the East Asian face: %s", (character, language, prefers) => {
  expect(prefersEastAsianFace(character.codePointAt(0)!, language)).toBe(prefers);
});

test("a slide asks for each face with the text that it is to draw", () => {
  const look = { fontFamilyEa: "Own EA", bold: true, caps: "all" } as const;
  const body = textBody([
    paragraph("", { runs: [textRun("word", look)], defFontFamily: "Default" }),
    paragraph("", {
      runs: [textRun("9", { fieldType: "slidenum" })],
      bullet: { type: "autoNum", numType: "alphaUcPeriod", fontFamily: "Numbers" },
      endRunProperties: { fontFamily: "End", italic: true },
    }),
  ]);
  // The 4 is the slide's number, which replaces the stored "9" of the field.
  const asked = Array.from(slideDemandedFaces([body], 4), ({ family, bold, italic, text }) => [
    family,
    bold,
    italic,
    text,
  ]);
  // Runs come first, then the end of the paragraph, then the bullet. A run gives one entry for
  // each family, all with its full text in capitals. The bullet is neither bold nor italic, and
  // counting from 1 gives "A.".
  expect(asked).toEqual([
    ["Default", true, false, "WORD"],
    ["Own EA", true, false, "WORD"],
    [undefined, false, false, "4"],
    ["End", false, true, ""],
    ["Numbers", false, false, "A."],
  ]);
});
