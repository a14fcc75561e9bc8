// What a run of slide text shows. Layout and the choice of fonts both go by it, so that
// no character is drawn whose face was not asked for.

import type { SlideTextRun } from "@orvane/core/models/slide";
import { capitalLetters } from "@orvane/core/text/capital-letters";

export function slideFieldText(
  { text, fieldType, caps, lang }: Pick<SlideTextRun, "text" | "fieldType" | "caps" | "lang">,
  slideNumber: number | undefined,
): string {
  const isNumber = fieldType === "slidenum" && slideNumber !== undefined;
  const shown = isNumber ? String(slideNumber) : text;
  return caps === "all" || caps === "small" ? capitalLetters(shown, lang) : shown;
}
