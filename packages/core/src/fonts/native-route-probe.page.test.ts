/*
 * Runs both probes on real canvases in a page. The first test is one sequence over
 * `document.fonts`: no sentinels, sentinels loaded, a symbol face added, then both removed, and
 * its steps depend on that order.
 */
import { expect, test, vi } from "vitest";
import { releaseRegisteredFaces } from "./face-registry.ts";
import { createMonochromeProbe } from "./monochrome-probe.ts";
import { createNativeRouteProbe } from "./native-route-probe.ts";
import {
  buildSentinelFont,
  measureRouteSentinels,
  probeNativeRouteSentinels,
} from "./route-sentinels.ts";

function createContext(): CanvasRenderingContext2D {
  return document.createElement("canvas").getContext("2d")!;
}

test("answers begin with the sentinels and tell drawn characters from borrowed ones", async () => {
  const context = createContext();
  const probe = createNativeRouteProbe(context);
  const font = "12px Wingdings, serif";
  // An undefined answer is not remembered, so the same question can get a real one once the
  // sentinels are loaded.
  expect(probe.draws("\uf041", font)).toBeUndefined();

  const sentinels = await probeNativeRouteSentinels(document.fonts);
  expect(measureRouteSentinels(context)).toBe(true);
  // A font unlike the probe's own shows that the caller's setting is put back.
  context.font = "italic 17px serif";
  expect(probe.draws("\uf041", font)).toBe(false);
  expect(context.font).toBe("italic 17px serif");

  // A face that has every character stands for an installed symbol font.
  const bytes = buildSentinelFont(600, 800, 200, 700, 0, "symbols");
  const symbols = await new FontFace("Probed Symbols", bytes).load();
  document.fonts.add(symbols);
  expect(probe.draws("\uf041", "bold 12px 'Probed Symbols', serif")).toBe(true);
  // A plain letter counts as drawn only if it measures the same as its shifted twin, here U+F041.
  expect(probe.draws("A", "12px 'Probed Symbols'")).toBe(true);
  // Without a pixel size the font string cannot be split into prefix and families.
  expect(probe.draws("A", "bold 'Probed Symbols'")).toBeUndefined();
  // None has a symbol code: two lie past the ranges and the emoji is two units long, so the font
  // is not consulted.
  expect(["\u0100", "\uf100", "😀"].map((text) => probe.draws(text, font))).toEqual([
    false,
    false,
    false,
  ]);

  // This question was answered above, so the kept answer must do without measuring.
  const measure = vi.spyOn(context, "measureText");
  probe.draws("\uf041", font);
  expect(measure).not.toHaveBeenCalled();

  document.fonts.delete(symbols);
  releaseRegisteredFaces(sentinels!);
  expect(measureRouteSentinels(context)).toBe(false);
  expect(createNativeRouteProbe(undefined).draws("\uf041", font)).toBeUndefined();
});

test("letters take the text's colour, pictures do not, and blanks say nothing", () => {
  const isMonochrome = createMonochromeProbe(createContext());
  expect(isMonochrome("M")).toBe(true);
  expect(isMonochrome(" ")).toBeUndefined();
  // A colour font may be missing on the machine; then the picture is a plain box.
  const context = createContext();
  context.font = "32px sans-serif";
  context.fillStyle = "#f00";
  context.fillText("😀", 0, 32);
  const pixels = context.getImageData(0, 0, 48, 48).data;
  // Index 1 of each pixel is green, which a pure red fill leaves low; a high value means that the
  // picture brings its own colours.
  const hasColours = pixels.some((byte, at) => at % 4 === 1 && byte > 100);
  expect(isMonochrome("😀")).toBe(!hasColours);
});
