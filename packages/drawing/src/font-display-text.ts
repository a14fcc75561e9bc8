// What a run of slide text shows. Layout and the choice of fonts both go by it, so that
// no character is drawn whose face was not asked for.

import type { SlideTextRun } from "@orvane/core/models/slide";

export function slideFieldText(
  { text, fieldType, caps }: Pick<SlideTextRun, "text" | "fieldType" | "caps">,
  slideNumber: number | undefined,
): string {
  const isNumber = fieldType === "slidenum" && slideNumber !== undefined;
  const shown = isNumber ? String(slideNumber) : text;
  return caps === "all" || caps === "small" ? shown.toUpperCase() : shown;
}
