/*
 * Sets hidden lines in a real page and compares their height per font size, mostly as ratios of
 * one family list to another, because the heights themselves depend on the fonts at hand. The last
 * two tests look only at which sample character is chosen.
 */
import carlito from "@fontsource/carlito/files/carlito-latin-400-normal.woff2?url";
import { cssFamilyList } from "@orvane/core/fonts/css-family";
import { probeNativeRouteSentinels, ROUTE_SENTINELS } from "@orvane/core/fonts/route-sentinels";
import { expect, test } from "vitest";
import { createLineHeightProbe, sampleCharacter, sampleLine } from "./face-line-probes.ts";
import { makeFontRoute } from "./font-routes.ts";

test("lines of an East Asian font that the machine has stand further apart", async () => {
  const face = new FontFace("Own Latin", `url(${carlito})`);
  document.fonts.add(await face.load());
  // A font that has a glyph for every character.
  await probeNativeRouteSentinels(document.fonts);
  const own = ROUTE_SENTINELS[0]!.family;
  const probe = createLineHeightProbe(document);
  const ratio = (text: string, ...families: string[]) => {
    const fontRoute = makeFontRoute(`${cssFamilyList(families)}, sans-serif`, "native");
    return probe({ text, weight: 400, style: "normal", fontRoute })!;
  };
  // With a missing family in front, the list no longer begins with an installed one, so the extra
  // for East Asian fonts is left out; the glyphs drawn are the same.
  expect(ratio("国", own)).toBeCloseTo(1.27 * ratio("国", "Not here", own), 3);
  expect(ratio("x", own)).toBe(ratio("x", "Not here", own));
  // This font is installed but has no ideograph, so it gets no extra either.
  expect(ratio("国", "Own Latin")).toBe(ratio("国", "Not here", "Own Latin"));
  // The font behind it keeps its lines closer together.
  expect(ratio("国", "Own Latin", own)).toBe(ratio("x", "Own Latin"));
  document.fonts.delete(face);
});

// These heights come from a fixed table, which is asked only where the machine lacks the family.
test.each([
  ["Palatino Linotype", "x", 1.35],
  ["Cambria", "x", 1.17],
])("a missing %s keeps the height of its lines", (family, text, height) => {
  const fontRoute = makeFontRoute(`${cssFamilyList([family])}, serif`, "native");
  const ratio = createLineHeightProbe(document)({ text, weight: 400, style: "normal", fontRoute });
  expect(ratio).toBeCloseTo(height, 2);
});

test("Arabic text is as high as the rest of its font, unless that was made for it", () => {
  const sampleIn = (family: string) => {
    const fontRoute = makeFontRoute(cssFamilyList([family]), "native");
    return sampleLine({ text: "نص", weight: 400, style: "normal", fontRoute })?.line.text;
  };
  // The first letter, "ن", would be sampled as "ب", but Arial is not counted as made for Arabic
  // and falls back to "x".
  expect(["Arial", "Traditional Arabic"].map(sampleIn)).toEqual(["x", "ب"]);
});

test("a text asks for one line in each alphabet", () => {
  const samples = (text: string) => new Set(Array.from(text, sampleCharacter)).size;
  // The blanks have none.
  expect(["Über 1999 Étuden", "Ёжик и Объём", "Αλφα και Ωμέγα"].map(samples)).toEqual([2, 2, 2]);
});
