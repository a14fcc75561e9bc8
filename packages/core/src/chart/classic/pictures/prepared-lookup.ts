// Finds a chart's pictures among those that were made ready. A size that differs by a
// hundredth at most counts as the same.

import { OoxmlError } from "../../../errors/coded-errors.ts";
import type { ChartHost, ChartPictureStore } from "../../chart-pictures.ts";
import type { ChartFillOccurrence, ChartImageFillLookup } from "./fill-lookup.ts";
import {
  chartFillRenderedSizeKey,
  chartImageFillHostKey,
  chartImageFillNeedsRenderedSize,
} from "./picture-keys.ts";

/** A strict lookup fails for a size that was not made ready. */
export function chartImageFillStoreLookup(
  store: ChartPictureStore,
  host?: ChartHost,
  isStrict = true,
): ChartImageFillLookup {
  // Tries the exact key first and only then compares sizes, since that means going through the
  // whole store.
  return (fill, occurrence) => {
    // Such a fill is stored once for its chart, so the size is left out of the key.
    if (!chartImageFillNeedsRenderedSize(fill)) {
      return store.get(chartFillRenderedSizeKey(fill, host));
    }
    if (occurrence) {
      const key = chartFillRenderedSizeKey(fill, host, occurrence);
      // Asks whether the key is there, not whether it has an image, so that an entry without one
      // still counts as the answer.
      if (store.has(key)) return store.get(key);
      if (!isStrict) return undefined;
    }
    // A key with a size reads `["name",100,50]`, so everything up to the first comma after the
    // name is shared by all sizes of one fill in one host.
    const prefix = `[${JSON.stringify(chartImageFillHostKey(fill, host))},`;
    const entries = [...store].filter(([key]) => key.startsWith(prefix));
    // Without a size to compare, the first entry that holds an image will do.
    const match = entries.find(([key, image]) =>
      occurrence ? isSameSize(sizeOfKey(key, prefix), occurrence) : image,
    );
    if (match) return match[1];
    // Throws only if the fill was made ready for other sizes. A fill with no entry at all is
    // merely unknown.
    if (isStrict && occurrence && entries.length > 0) {
      throw new OoxmlError("unsupported-image-effect", "Chart picture occurrence was not prepared");
    }
    return undefined;
  };
}

function sizeOfKey(key: string, prefix: string): ChartFillOccurrence {
  // Cuts off the prefix and the closing bracket, which leaves "100,50" to be split.
  const [widthPt = 0, heightPt = 0] = key.slice(prefix.length, -1).split(",").map(Number);
  return { widthPt, heightPt };
}

function isSameSize(one: ChartFillOccurrence, other: ChartFillOccurrence): boolean {
  return isClose(one.widthPt, other.widthPt) && isClose(one.heightPt, other.heightPt);
}

function isClose(one: number, other: number): boolean {
  // The fixed 0.01 takes over below a size of 1, where a hundredth of the size would be less: 0.5
  // and 0.509 still count as the same.
  return Math.abs(one - other) <= Math.max(0.01, 0.01 * Math.max(one, other));
}
