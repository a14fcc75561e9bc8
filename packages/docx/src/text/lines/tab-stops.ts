// Where a tab leads: the nearest stop that the paragraph sets, else the next multiple of
// the default interval. Points from the tab origin. Stops stand in their order here, without
// bars: a line may hold thousands of tabs, and as many stops.

import { countFirst } from "@orvane/core/count-first";
import type { TabStop } from "@orvane/core/models/word-text";
import type { BreakRequest } from "./line-records.ts";

const LEAST_ADVANCE = 1e-6;

export function textStops(stops: readonly TabStop[]): readonly TabStop[] {
  const withText = stops.filter(({ alignment }) => alignment !== "bar");
  return withText.sort((one, other) => one.pos - other.pos);
}

/** Default stops go on behind the last one of the paragraph's own, and stand before the margin too. */
export function nextTabStop(
  position: number,
  stops: readonly TabStop[],
  interval: number,
): TabStop | undefined {
  const own = stops[countFirst(stops, ({ pos }) => pos <= position)];
  if (own || interval <= 0) return own;
  const pos = Math.ceil((position + LEAST_ADVANCE) / interval) * interval;
  return { pos, alignment: "left" };
}

/**
 * Beside a float, the paragraph's own stops move along with the line. One that would leave the
 * column stays: a letterhead has its telephone number at the margin, beside a picture.
 */
export function movedTabStop(
  position: number,
  { tabStops, defaultTab, tabOrigin, marginRight }: BreakRequest,
  shift: number,
): TabStop | undefined {
  const stop = nextTabStop(position, tabStops, defaultTab);
  const last = tabStops.at(-1);
  const isOwn = stop && last && stop.pos <= last.pos;
  if (!isOwn || shift <= 0 || stop.pos + shift > tabOrigin + marginRight) return stop;
  return { ...stop, pos: stop.pos + shift };
}

export type TabAlignmentClass = "leading" | "center" | "trailing" | "decimal";

export function tabAlignmentClass(alignment: string | undefined): TabAlignmentClass {
  switch (alignment) {
    case "center":
    case "decimal":
      return alignment;
    case "right":
    case "end":
      return "trailing";
    default:
      return "leading";
  }
}

/** A tab puts a text of that width to the left, the middle or the right of a band. */
export function absoluteTabPosition(
  alignment: "left" | "center" | "right",
  start: number,
  end: number,
  width: number,
): number {
  if (alignment === "left") return start;
  return alignment === "right" ? end - width : (start + end - width) / 2;
}
