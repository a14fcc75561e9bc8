// The numbers of numbered paragraphs on slides. A text body keeps one count for each level. A
// paragraph ends the counts of deeper levels, and that of its own level when it does not
// belong to the same list.

import type { SlideParagraph } from "../models/slide.ts";

interface ListCount {
  readonly scheme: string;
  readonly startAt: number;
  readonly last: number;
}

/** The counters go by the level of the paragraph. */
export type AutonumberCounters = Map<number, ListCount>;

/** Whether the paragraph shows anything that a bullet could stand before. */
export function hasParagraphContent({ runs }: Pick<SlideParagraph, "runs">): boolean {
  return runs.some((run) => run.type === "math" || (run.type === "text" && run.text !== ""));
}

/** Every paragraph of a body has to come by, also those that have no number. */
export function nextAutonumber(
  paragraph: Pick<SlideParagraph, "runs" | "bullet" | "lvl">,
  counters: AutonumberCounters,
): number | undefined {
  const { bullet, lvl = 0 } = paragraph;
  // An empty paragraph neither takes a number nor ends a list.
  if (bullet.type === "autoNum" && !hasParagraphContent(paragraph)) return undefined;
  for (const level of counters.keys()) if (level > lvl) counters.delete(level);
  if (bullet.type !== "autoNum") {
    counters.delete(lvl);
    return undefined;
  }
  const { numType: scheme, startAt = 1 } = bullet;
  const count = counters.get(lvl);
  const isSameList = count?.scheme === scheme && count.startAt === startAt;
  const number = isSameList ? count.last + 1 : startAt;
  counters.set(lvl, { scheme, startAt, last: number });
  return number;
}
