// The bullets of paragraphs as texts.

import type { SlideParagraph } from "@orvane/core/models/slide";
import {
  type AutonumberCounters,
  hasParagraphContent,
  nextAutonumber,
} from "@orvane/core/numerals/autonumber-count";
import { autonumberLabel } from "@orvane/core/numerals/autonumber-label";

/** The text of a paragraph's bullet; nothing for pictures and for paragraphs without one. */
export function paragraphBulletLabel(
  paragraph: Pick<SlideParagraph, "runs" | "bullet" | "lvl">,
  counters: AutonumberCounters,
): string {
  const { bullet } = paragraph;
  const number = nextAutonumber(paragraph, counters);
  if (bullet.type === "autoNum")
    return number === undefined ? "" : autonumberLabel(number, bullet.numType);
  return bullet.type === "char" && hasParagraphContent(paragraph) ? bullet.char : "";
}
