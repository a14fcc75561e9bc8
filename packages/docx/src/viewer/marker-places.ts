// The numbered mark of a comment stands behind the text that it is about. Where the line goes
// on there, it stands behind the line instead: nobody could read the words below it.

import type { CommentRect } from "@orvane/core/viewer/comments/comment-geometry";
import type { PageRun } from "../paint/page-runs.ts";
import { type RectPt, transformedBounds } from "../text/rects.ts";

/** Of a page with more marks than this, the others stand where they are. */
const MOST_MOVED = 200;

export class MarkerPlaces {
  readonly #taken: CommentRect[];
  #left = MOST_MOVED;

  constructor(runs: readonly PageRun[], pixelsPerPt: number) {
    // There is room in the gaps of tabs.
    const written = runs.filter(({ text }) => text !== "\t");
    this.#taken = written.map(({ textBounds, pointToPage }) =>
      rectInPixels(transformedBounds(textBounds, pointToPage), pixelsPerPt),
    );
  }

  /** The middle of a mark, which takes its place. Lengths are CSS pixels. */
  take(
    line: CommentRect,
    isRightToLeft: boolean,
    { radius, gap, pageWidth }: Readonly<Record<"radius" | "gap" | "pageWidth", number>>,
  ): number {
    const away = gap + radius;
    const behind = ({ x, width }: CommentRect) => (isRightToLeft ? x - away : x + width + away);
    const usual = behind(line);
    if (this.#left === 0) return usual;
    this.#left -= 1;
    const middle = line.y + line.height / 2;
    const beside = this.#taken.filter(({ y, height }) => y < middle && y + height > middle);
    beside.sort((one, other) => (isRightToLeft ? other.x - one.x : one.x - other.x));
    let place = usual;
    for (const one of beside) {
      if (one.x < place + radius && one.x + one.width > place - radius) place = behind(one);
    }
    if (place < radius || place > pageWidth - radius) place = usual;
    const size = 2 * radius;
    this.#taken.push({ x: place - radius, y: middle - radius, width: size, height: size });
    return place;
  }
}

export function rectInPixels(
  { xPt, yPt, widthPt, heightPt }: RectPt,
  pixelsPerPt: number,
): CommentRect {
  return {
    x: xPt * pixelsPerPt,
    y: yPt * pixelsPerPt,
    width: widthPt * pixelsPerPt,
    height: heightPt * pixelsPerPt,
  };
}
