/*
 * Loads a deck with three embedded fonts through loadDeckFonts in a real page: two weights of one
 * family with usable bytes, and a third font whose nine zero bytes are no font. It checks the
 * faces, the routes that lead text to them, and the one warning.
 */
import { releaseRegisteredFaces } from "@orvane/core/fonts/face-registry";
import { buildSentinelFont, ROUTE_SENTINELS } from "@orvane/core/fonts/route-sentinels";
import { expect, test, vi } from "vitest";
import { loadDeckFonts } from "./deck-fonts.ts";

test("the faces that a deck brings along share a name, and a broken one is left out", async () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  const { advance, ascent, descent, inkUp, inkDown } = ROUTE_SENTINELS[0];
  const font = buildSentinelFont(advance, ascent, descent, inkUp, inkDown, "x");
  const face = { family: "Own Face", style: "normal" } as const;
  const { faces, routes } = await loadDeckFonts(
    {
      slideCount: 0,
      slideWidth: 1,
      slideHeight: 1,
      slides: [],
      embeddedFonts: [
        { ...face, weight: 400, id: "good" },
        { ...face, weight: 700, id: "good" },
        { ...face, family: "Broken", weight: 400, id: "bad" },
      ],
    },
    async (id) => (id === "good" ? font.slice().buffer : new ArrayBuffer(9)),
  );
  // The name is made while loading, so it is read back from the routes rather than written here.
  const [name] = routes.embeddedFontAuthoredFamilies?.keys() ?? [];
  expect(faces.map(({ family, weight }) => [family, weight])).toEqual([
    [name, "400"],
    [name, "700"],
  ]);
  // Both weights write the same entry, and Broken has none.
  expect([...(routes.embeddedFontAliases ?? [])]).toEqual([["own face", name]]);
  expect(warn).toHaveBeenCalledOnce();
  warn.mockRestore();
  releaseRegisteredFaces(faces);
  expect([...document.fonts].filter(({ family }) => family === name)).toEqual([]);
});
