/*
 * Measures on a real canvas with a font built here, whose advance, ascent and ink height are known
 * in font units, so that the expected points follow by plain arithmetic.
 */
import { buildSentinelFont } from "@orvane/core/fonts/route-sentinels";
import { expect, test } from "vitest";
import { createLayoutServices } from "./create-layout-services.ts";

const noFonts = {
  ascii: undefined,
  highAnsi: undefined,
  eastAsia: undefined,
  complexScript: undefined,
};

test("text in a face of the document is measured with that face, and not rounded", async () => {
  const family = "__measured_face__";
  const face = new FontFace(family, buildSentinelFont(500, 800, 200, 700, 100, "measured"));
  document.fonts.add(await face.load());
  try {
    const context = new OffscreenCanvas(1, 1).getContext("2d")!;
    const { text } = createLayoutServices(
      {},
      {
        context,
        faces: [
          {
            requestedFamily: "Corporate",
            resolvedFamily: family,
            source: "embedded",
            weight: 400,
            style: "normal",
          },
        ],
      },
    );
    // The family is in lower case here but not in the face above, so finding it must not depend on
    // case.
    const word = {
      text: "word",
      fontSizePt: 11,
      fonts: { ...noFonts, ascii: "corporate" },
      weight: 400,
      style: "normal",
    } as const;
    const em = 11 / 1024;
    const shaped = text.shape(word);
    expect(shaped.advancePt).toBeCloseTo(4 * 500 * em, 3);
    expect(shaped.ascentPt).toBeCloseTo(800 * em, 1);
    expect(shaped.inkBounds?.ascentPt).toBeCloseTo(700 * em, 1);
    // Spacing counts behind the last letter too: 4 × 1.5 = 6.
    expect(text.shape({ ...word, letterSpacingPt: 1.5 }).advancePt).toBeCloseTo(2000 * em + 6, 3);
    // The third letter begins behind two advances, 1000 units or about 10.74 pt.
    expect(text.clusters(word)[2]?.offsetPt).toBeCloseTo(2 * 500 * em, 3);
  } finally {
    document.fonts.delete(face);
  }
});
