// What stands behind a tab, up to the next one: how wide it is, and which part of it stands
// before the tab's stop.

import { decimalPlace } from "../segments/decimal-place.ts";
import { autoSpaceLeading } from "../segments/segment-advance.ts";
import type { MeasuredSegment, TextSegment } from "../segments/segment-records.ts";
import type { Breaker } from "./breaker-records.ts";
import type { TabAlignmentClass } from "./tab-stops.ts";

export interface TabCell {
  readonly width: number;
  /** The width up to the decimal sign of a number, or to the end of its digits. */
  readonly decimal?: number;
  readonly hasSign: boolean;
  readonly endsAtTab: boolean;
}

export function measureTabCell(
  { measurer }: Breaker,
  items: Iterable<MeasuredSegment>,
  widthOf: (item: MeasuredSegment) => number,
): TabCell {
  let width = 0;
  let endsAtTab = false;
  const texts: TextSegment[] = [];
  const starts: number[] = [];
  for (const item of items) {
    endsAtTab = item.kind === "tab";
    if (endsAtTab || item.kind === "break") break;
    if (item.kind === "text") {
      texts.push(item);
      starts.push(width);
    }
    width += widthOf(item);
  }
  const place = decimalPlace(texts);
  if (!place) return { width, hasSign: false, endsAtTab };
  let { offset } = place;
  let at = 0;
  while (offset > texts[at]!.text.length) offset -= texts[at++]!.text.length;
  const number = texts[at]!;
  const decimal = starts[at]! + autoSpaceLeading(number) + measurer.advance(number, 0, offset);
  return { width, decimal, hasSign: place.isSign, endsAtTab };
}

/** How much of the cell stands before the tab's stop. */
export function widthBeforeStop(
  alignment: TabAlignmentClass,
  { width, decimal }: Pick<TabCell, "width" | "decimal">,
): number {
  switch (alignment) {
    case "leading":
      return 0;
    case "center":
      return width / 2;
    case "trailing":
      return width;
    case "decimal":
      return decimal ?? width;
  }
}
