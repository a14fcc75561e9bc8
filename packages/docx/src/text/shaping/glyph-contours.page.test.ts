/*
 * Traces two letters of a font built for the test and compares the corners of their outlines. The
 * font has to be loaded and in the page's font set before the canvas draws with it.
 */
import { buildSentinelFont } from "@orvane/core/fonts/route-sentinels";
import { expect, test } from "vitest";
import { makeFontRoute } from "./font-routes.ts";
import { traceGlyphContours } from "./glyph-contours.ts";

test("letters become outlines of their size, even where more ink shows than was measured", async () => {
  const face = new FontFace(
    "__traced_face__",
    buildSentinelFont(512, 800, 200, 768, 256, "traced"),
  );
  document.fonts.add(await face.load());
  try {
    const route = makeFontRoute('"__traced_face__"', "registered");
    const font = {
      requestedFamily: "",
      resolvedFamily: "",
      genericFamily: "",
      route,
      source: "embedded",
      weight: 400,
      style: "normal",
    } as const;
    const letter = { text: "x", font, fontRoute: route };
    // The second block starts at 20 and ends at 30, beyond the measured 28. Its ink touches the
    // right edge, so the width of 28 grows by half to 42 and the text is drawn again.
    const contours = traceGlyphContours({
      // Each letter is a block of half an em; the second stands apart from the first.
      spans: [
        { ...letter, advancePt: 20 },
        { ...letter, advancePt: 10 },
      ],
      fontSizePt: 20,
      ink: { xMinPt: 0, xMaxPt: 28, ascentPt: 15, descentPt: 5 },
      maximumScale: 1,
      maximumWork: Infinity,
    });
    const corners = contours?.map((contour) =>
      contour.map(({ x, y }) => [Math.round(x), Math.round(y)]),
    );
    const block = (left: number) => [
      [left, -15],
      [left + 10, -15],
      [left + 10, 5],
      [left, 5],
      [left, -15],
    ];
    expect(corners).toEqual([block(0), block(20)]);
  } finally {
    // The font set belongs to the whole page, so the face is taken out even when an expectation
    // fails.
    document.fonts.delete(face);
  }
});
