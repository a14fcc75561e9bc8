// The pictures that fill the charts of a slide. Those with effects look different at each
// size, and only painting a chart tells the sizes: it is painted out of sight until it
// asks for no picture that is not there.

import type { ChartPictureStore } from "@orvane/core/chart/chart-pictures";
import {
  assertChartFillRenderedSizeCount,
  chartFillRenderedSizeKey,
  chartImageFillHostKey,
  chartImageFillNeedsRenderedSize,
  chartImageFillPixelTransform,
  chartImageFillStoreLookup,
  chartImageFillUsageSize,
  collectChartFillRenderedSizes,
  collectChartImageFillUsages,
} from "@orvane/core/chart/classic-chart-loader";
import type { ChartElement } from "@orvane/core/models/slide";
import { emuPerPoint } from "../text/text-setting.ts";
import type { ChartRenderers } from "./paint-chart.ts";
import { type PictureLoaders, sourceOf } from "./picture-places.ts";
import { frameOf } from "./slide-painting.ts";
import {
  decodePictures,
  type PictureDecoding,
  type PicturePlace,
  type SlidePictures,
  shownImage,
} from "./slide-pictures.ts";

/** Of the pictures that are the same at every size. */
export function chartPicturePlaces(
  element: ChartElement,
  pixelsPerEmu: number,
  { fetchImage }: PictureLoaders,
): PicturePlace[] {
  const { chart, width, height } = element;
  // The same box in two units: points for the chart's layout, and pixels for the size to decode
  // at.
  const frame = {
    widthPt: width / emuPerPoint,
    heightPt: height / emuPerPoint,
    targetWidthPx: width * pixelsPerEmu,
    targetHeightPx: height * pixelsPerEmu,
  };
  return collectChartImageFillUsages(chart).flatMap((usage): PicturePlace[] => {
    const { fill, preserveNaturalSize } = usage;
    const size = chartImageFillUsageSize(usage, frame);
    // Fills that depend on their painted size are left out here, since that size is not known
    // before painting; decodeSizedChartPictures finds them.
    if (!size || chartImageFillNeedsRenderedSize(fill)) return [];
    const { widthPt, heightPt, targetWidthPx, targetHeightPx } = size;
    return [
      {
        ...sourceOf(fill),
        shownBy: chartImageFillHostKey(fill, element),
        change: chartImageFillPixelTransform(fill, element),
        load: fetchImage,
        shown: preserveNaturalSize ? undefined : { widthPt, heightPt },
        target: targetWidthPx && targetHeightPx ? { targetWidthPx, targetHeightPx } : undefined,
      },
    ];
  });
}

/** `pictures` are those that are there already. */
export async function decodeSizedChartPictures(
  charts: readonly ChartElement[],
  pictures: SlidePictures,
  scale: number,
  { threeD, regionMap, chartEx, regionalFormat, fetchImage }: ChartRenderers & PictureLoaders,
  decoding: PictureDecoding,
  failures: unknown[],
): Promise<ChartPictureStore> {
  // A null means that the picture was asked for and there is none. The key still counts as
  // present, so it is not asked for again.
  const store = new Map<string, ImageBitmap | null>();
  for (const key of pictures.keys()) {
    if (typeof key === "string") store.set(key, shownImage(pictures, key) ?? null);
  }
  // Each round paints with all that earlier rounds stored. Say the first finds 3 new keys and the
  // second those 3 and 1 more: `sized` goes from 3 to 4, and a third round that finds nothing new
  // returns the store.
  for (let sized = 0; ; ) {
    const places = new Map<string, PicturePlace>();
    for (const element of charts) {
      const found = collectChartFillRenderedSizes(
        element.chart,
        frameOf(element, scale),
        emuPerPoint * scale,
        element.rotation,
        threeD,
        regionMap,
        chartEx,
        chartImageFillStoreLookup(store, element, false),
        regionalFormat,
      );
      for (const { fill, occurrence } of found) {
        const key = chartFillRenderedSizeKey(fill, element, occurrence);
        if (store.has(key)) continue;
        // Fills with the same key in one round share one place, so they are decoded and counted
        // once.
        places.set(key, {
          ...sourceOf(fill),
          shownBy: key,
          change: chartImageFillPixelTransform(fill, element, occurrence),
          load: fetchImage,
          shown: occurrence,
        });
      }
    }
    if (places.size === 0) return store;
    sized += places.size;
    // The count runs over all rounds and is checked before decoding, so a chart that keeps asking
    // for new sizes is stopped before the work for them begins.
    assertChartFillRenderedSizeCount(sized);
    const decoded = await decodePictures([...places.values()], new Map(), decoding, failures);
    // Goes through the keys asked for, not those decoded: a picture that failed gets its null
    // here. Without it the next round would find the key missing and ask for it again.
    for (const key of places.keys()) store.set(key, shownImage(decoded, key) ?? null);
  }
}
