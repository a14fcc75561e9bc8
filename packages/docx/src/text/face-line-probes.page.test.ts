/*
 * Loads a font built in memory into the page's document and asks the probe how far apart its lines
 * stand, which needs a real browser page.
 */
import { buildSentinelFont } from "@orvane/core/fonts/route-sentinels";
import { expect, test } from "vitest";
import { createLineHeightProbe } from "./face-line-probes.ts";
import { makeFontRoute } from "./font-routes.ts";

test("a font's lines stand as far apart as the page sets them", async () => {
  const bytes = buildSentinelFont(512, 1024, 512, 700, 0, "Tall");
  const face = new FontFace("Tall probe", bytes);
  document.fonts.add(face);
  // Waits for the face, so that the probe does not measure a fallback font.
  await face.load();
  const probe = createLineHeightProbe(document);
  const format = { weight: 400, style: "normal" } as const;
  const ratioOf = (family: string, text: string) =>
    probe({ text, fontRoute: makeFontRoute(family, "native"), ...format });
  expect(ratioOf('"Tall probe"', "word")).toBeCloseTo(1.5, 2);
  // Blank text gets no ratio.
  expect(ratioOf('"Tall probe"', " ")).toBeUndefined();
  document.fonts.delete(face);
});
