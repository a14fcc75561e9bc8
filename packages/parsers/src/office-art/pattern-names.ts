// Patterns are pictures of eight by eight dots here, white on black, and go by name in newer
// files. Where a pattern begins makes no difference.

import { presetPatterns } from "@orvane/core/drawingml/preset-patterns";
import { once } from "@orvane/core/once";
import { viewOf } from "../compound/byte-view.ts";
import type { ArtPicture } from "./art-pictures.ts";

const SIDE = 8;
const BITMAP_BYTES = 62 + SIDE * 4;
const MOST_STORED_BYTES = 256;

/** Undefined for a picture that is none of them. */
export function patternNameOf({ mimeType, storedBytes, read }: ArtPicture): string | undefined {
  // Large pictures would be read anew for each shape that they fill.
  if (mimeType !== "image/bmp" || storedBytes > MOST_STORED_BYTES) return undefined;
  const bytes = read();
  if (bytes.length < BITMAP_BYTES) return undefined;
  const view = viewOf(bytes);
  const [width, height, bits] = [view.getInt32(18, true), view.getInt32(22, true), bytes[28]];
  if (width !== SIDE || Math.abs(height) !== SIDE || bits !== 1) return undefined;
  // The first of both colours, and then the second.
  const isInverted = bytes[54]! > bytes[58]!;
  const rows = Array.from({ length: SIDE }, (_, row) => {
    const dots = bytes[62 + row * 4]!;
    return isInverted ? ~dots & 0xff : dots;
  });
  return names().get(keyOf(height > 0 ? rows.toReversed() : rows));
}

const names = once(
  (): ReadonlyMap<string, string> =>
    new Map(
      Array.from(presetPatterns(), ([name, { foreground }]) => [keyOf([...foreground]), name]),
    ),
);

/** The same for a pattern wherever it begins: the least of its 64 forms. */
function keyOf(rows: readonly number[]): string {
  const forms = rows.flatMap((_, down) => {
    const moved = [...rows.slice(down), ...rows.slice(0, down)];
    return rows.map((_, across) =>
      String.fromCharCode(
        ...moved.map((row) => ((row << across) | (row >> (SIDE - across))) & 0xff),
      ),
    );
  });
  return forms.toSorted()[0]!;
}
