/*
 * Asks the probe about one loaded face whose range ends at U+7F, so that each answer depends on
 * which named family holds the text. The sentinels have to be probed before the first question,
 * because the probe settles once whether they are there and keeps that answer. They and the face
 * are given up at the end, even after a failed expectation.
 */
import { releaseRegisteredFaces } from "@orvane/core/fonts/face-registry";
import { buildSentinelFont, probeNativeRouteSentinels } from "@orvane/core/fonts/route-sentinels";
import { heapOfMarks, longestShaped } from "@orvane/core/text/letter-runs.fixture";
import { expect, test } from "vitest";
import { makeFontRoute } from "./font-routes.ts";
import { createGlyphDrawProbe } from "./glyph-draw-probe.ts";

test("a text counts as drawn only by fonts that are there and hold all of it", async () => {
  const source = buildSentinelFont(300, 800, 200, 700, 100, "drawing");
  const face = new FontFace("__drawing_face__", source, { unicodeRange: "U+0-7F" });
  document.fonts.add(await face.load());
  const sentinels = await probeNativeRouteSentinels(document.fonts);
  try {
    const probe = createGlyphDrawProbe(new OffscreenCanvas(1, 1).getContext("2d")!);
    const draws = (text: string, families: string) =>
      probe({ text, fontRoute: makeFontRoute(families, "native"), weight: 400, style: "normal" });
    expect(draws("some words", '"No such font", "__drawing_face__", serif')).toBe(true);
    // The ellipsis is U+2026, outside the face's range, and one such character is enough to refuse
    // the whole text.
    expect(draws("some words…", '"__drawing_face__", serif')).toBe(false);
    expect(draws("some words", '"No such font", serif')).toBe(false);
    // No family is named before the generic one, so this is refused without measuring.
    expect(draws("some words", "serif")).toBe(false);
    // A letter with thousands of accents would take a minute.
    const longest = longestShaped(() => draws(heapOfMarks, '"__drawing_face__", serif'));
    expect(longest).toBeGreaterThan(3);
    expect(longest).toBeLessThan(200);
  } finally {
    releaseRegisteredFaces(sentinels ?? []);
    document.fonts.delete(face);
  }
});
