/*
 * Checks the arithmetic that picks decode sizes: halving a raster, widening for a crop, and
 * sharing a byte budget. Only sizes go in, so no picture is decoded.
 */
import { expect, test } from "vitest";
import {
  imageTargetSize,
  normalizeImageResources,
  planImageTargets,
  retainedSize,
} from "./image-targets.ts";

const photo = { width: 8000, height: 6000 };

test.each([
  ["whole when a half would not do", [4001, 10], 2 ** 26, [8000, 6000]],
  ["at an eighth for a stamp", [900, 700], 2 ** 26, [1000, 750]],
  ["below the limit, however large it is shown", [8000, 6000], 2 ** 25, [4000, 3000]],
])("a picture is kept %s", (_name, [targetWidthPx, targetHeightPx], limit, kept) => {
  // 8000 × 6000 is 48,000,000 pixels: within 2 ** 26, but above 2 ** 25, which forces a halving
  // even below the shown size.
  const { width, height } = retainedSize(photo, { targetWidthPx, targetHeightPx }, limit);
  expect([width, height]).toEqual(kept);
});

test("a cropped picture is decoded large enough for what is left of it", () => {
  // A quarter of the width is left, so 100 / 0.25 = 400; the negative edge doubles the height, so
  // 100 / 2 = 50.
  const crop = { l: 0.5, t: 0, r: 0.25, b: -1 };
  expect(imageTargetSize(100, 100, crop)).toEqual({ targetWidthPx: 400, targetHeightPx: 50 });
  expect(imageTargetSize(100, 100, { ...crop, l: 0.75 })).toBeUndefined();
});

test.each([
  ["whole within the budget", 20, 1024, 2048],
  ["with less detail beyond it", 19, 512, 1024],
])("a page's pictures are decoded %s", (_name, mebibytes, ...sides) => {
  const place = (key: string, side: number) => {
    const target = { targetWidthPx: side, targetHeightPx: side };
    return { key, ...target, sourceWidthPx: 4096, sourceHeightPx: 4096 };
  };
  // Both places of "a" merge into 1024. At four bytes a pixel that makes 4 + 16 = 20 MiB; one MiB
  // less halves every side.
  const places = [place("a", 100), place("a", 1024), place("b", 2048)];
  const policy = normalizeImageResources({ decodedByteBudget: mebibytes * 2 ** 20 });
  const targets = planImageTargets(places, policy);
  expect([targets.get("a"), targets.get("b")]).toMatchObject(
    sides.map((targetWidthPx) => ({ targetWidthPx })),
  );
});
