/*
 * Checks the loader on both sides of loading: calls that need the renderer throw until it has been
 * awaited, and work afterwards. The renderer stays loaded for the whole module, so the early
 * expectations must come first.
 */
import { expect, test } from "vitest";
import {
  assertChartFillRenderedSizeCount,
  chartImageFillKey,
  chartImageFillStoreLookup,
  collectChartImageFillUsagesForCharts,
  ensureClassicChartRenderer,
  preloadClassicChartRenderer,
} from "./classic-chart-loader.ts";

test("only what documents without charts ask for is answered before the renderer is there", async () => {
  const fill = { fillType: "image", imagePath: "a.png", mimeType: "image/png" } as const;
  // Made before loading and called again after it, which shows that the lookup finds its renderer
  // when called.
  const lookup = chartImageFillStoreLookup(new Map());
  expect(collectChartImageFillUsagesForCharts([], () => true)).toEqual([]);
  assertChartFillRenderedSizeCount(0);
  const tooEarly = "used before ensureClassicChartRenderer() resolved";
  expect(() => assertChartFillRenderedSizeCount(1)).toThrow(tooEarly);
  expect(() => chartImageFillKey(fill)).toThrow(tooEarly);
  expect(() => lookup(fill)).toThrow(tooEarly);

  preloadClassicChartRenderer();
  await ensureClassicChartRenderer();
  expect(ensureClassicChartRenderer()).toBeUndefined();
  expect(chartImageFillKey(fill)).toContain("a.png");
  expect(lookup(fill)).toBeUndefined();
});
