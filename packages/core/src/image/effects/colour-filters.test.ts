/*
 * Runs single pixels through `filterColours` and compares all four channels exactly. Each row of
 * the table gives a title, an effect, the pixel before and the pixel after. The rows sit mostly at
 * edges: thresholds, full and no contrast, hues beyond a full turn, and results that must be
 * clamped. Alpha differs from 255 where a row shows whether it is kept or replaced.
 */
import { expect, test } from "vitest";
import type { PictureEffect } from "../../drawingml/effect-records.ts";
import { filterColours } from "./colour-filters.ts";

type Rgba = readonly [number, number, number, number];

/**
 * Shared by the two `colorChange` rows, which add the alpha settings. In decimal `from` is 16, 32,
 * 48, the very pixel both rows start with.
 */
const change = { type: "colorChange", from: "102030", to: "FF0000" } as const;

// The expected numbers are rounded and clamped. At brightness 0.5, for example, 51 is 0.2 of full,
// becomes 0.7 and so 178.5, rounded to 179, while 204 would reach 1.3 and stops at 255.
test.each<[string, PictureEffect, Rgba, Rgba]>([
  ["white stays white", { type: "grayscale" }, [255, 255, 255, 9], [255, 255, 255, 9]],
  ["green is lighter than blue", { type: "grayscale" }, [0, 255, 0, 255], [182, 182, 182, 255]],
  ["light turns white", { type: "biLevel", thresh: 0.5 }, [0, 200, 0, 255], [255, 255, 255, 255]],
  [
    "a colour, not its alpha",
    { type: "colorReplace", color: "0A0b0C" },
    [1, 2, 3, 4],
    [10, 11, 12, 4],
  ],
  [
    "the very same colour",
    { ...change, useAlpha: false, fromAlpha: 1, toAlpha: 0 },
    [16, 32, 48, 7],
    [255, 0, 0, 0],
  ],
  [
    "only where it is as opaque",
    { ...change, useAlpha: true, fromAlpha: 1, toAlpha: 0 },
    [16, 32, 48, 7],
    [16, 32, 48, 7],
  ],
  [
    "half as bright again",
    { type: "luminance", bright: 0.5, contrast: 0 },
    [0, 51, 204, 255],
    [128, 179, 255, 255],
  ],
  [
    "full contrast",
    { type: "luminance", bright: 0, contrast: 1 },
    [127, 128, 0, 255],
    [0, 255, 0, 255],
  ],
  [
    "no contrast",
    { type: "luminance", bright: 0, contrast: -1 },
    [0, 51, 255, 255],
    [128, 128, 128, 255],
  ],
  [
    "red a third around is green",
    { type: "hsl", hue: 120, sat: 0, lum: 0 },
    [200, 0, 0, 255],
    [0, 200, 0, 255],
  ],
  [
    "and backwards blue",
    { type: "hsl", hue: -480, sat: 0, lum: 0 },
    [200, 0, 0, 255],
    [0, 0, 200, 255],
  ],
  [
    "no saturation",
    { type: "hsl", hue: 0, sat: -1, lum: 0 },
    [200, 0, 100, 255],
    [100, 100, 100, 255],
  ],
  [
    "halfway to blue",
    { type: "tint", hue: 240, amt: 0.5 },
    [100, 100, 100, 255],
    [50, 50, 178, 255],
  ],
  [
    "halfway from blue",
    { type: "tint", hue: 240, amt: -0.5 },
    [100, 100, 100, 255],
    [150, 150, 23, 255],
  ],
  ["a trace is all", { type: "alphaCeiling" }, [1, 2, 3, 1], [1, 2, 3, 255]],
  ["almost all is nothing", { type: "alphaFloor" }, [1, 2, 3, 254], [1, 2, 3, 0]],
  ["above the threshold", { type: "alphaBiLevel", thresh: 0.5 }, [1, 2, 3, 128], [1, 2, 3, 255]],
  [
    "what was opaque is gone",
    { type: "alphaInv", color: "0A0B0C80" },
    [1, 2, 3, 250],
    [10, 11, 12, 5],
  ],
  ["no more than opaque", { type: "alphaModFix", amt: 3 }, [1, 2, 3, 100], [1, 2, 3, 255]],
  ["one alpha for all", { type: "alphaRepl", alpha: 0.5 }, [1, 2, 3, 4], [1, 2, 3, 128]],
])("%s", (_name, effect, pixel, expected) => {
  // A new array for each row, since the filter writes into what it is given.
  const data = Uint8ClampedArray.from(pixel);
  filterColours(data, effect);
  // Spread into a plain array, to be compared with the plain tuple of the row.
  expect([...data]).toEqual(expected);
});
