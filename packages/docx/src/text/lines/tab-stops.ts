// Where a tab leads: the nearest stop that the paragraph sets, else the next multiple of
// the default interval. Points from the tab origin.

import type { TabStop } from "@orvane/core/models/word-text";

const LEAST_ADVANCE = 1e-6;

/** Default stops go on behind the last one of the paragraph's own, and stand before the margin too. */
export function nextTabStop(
  position: number,
  stops: readonly TabStop[],
  interval: number,
): TabStop | undefined {
  let own: TabStop | undefined;
  let last = position;
  for (const stop of stops) {
    if (stop.alignment === "bar") continue;
    last = Math.max(last, stop.pos);
    if (stop.pos > position && (!own || stop.pos < own.pos)) own = stop;
  }
  if (interval <= 0) return own;
  const pos = Math.ceil((last + LEAST_ADVANCE) / interval) * interval;
  return own && own.pos <= pos ? own : { pos, alignment: "left" };
}

/** Beside a float, the paragraph's own stops move along with the line. */
export function movedTabStop(
  position: number,
  stops: readonly TabStop[],
  interval: number,
  shift: number,
): TabStop | undefined {
  const stop = nextTabStop(position, stops, interval);
  const isOwn = stops.some(({ pos, alignment }) => pos === stop?.pos && alignment !== "bar");
  return stop && shift > 0 && isOwn ? { ...stop, pos: stop.pos + shift } : stop;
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
