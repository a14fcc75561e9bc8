// A text with tracked changes is searched as it was, and as it is to be: a word that somebody
// has edited is found by its old letters, and by its new ones.

import type { TextChange } from "../models/deleted-revision.ts";
import type { TextMatch, TextRun } from "./text-matcher.ts";

export function findInBothTexts<Run extends TextRun>(
  runs: readonly Run[],
  changeOf: (run: Run) => TextChange | undefined,
  find: (runs: readonly Run[]) => readonly TextMatch[],
): readonly TextMatch[] {
  if (!runs.some(changeOf)) return find(runs);
  /** What stands outside of the changes is found twice. */
  const found = new Map<string, TextMatch>();
  for (const left of ["insertion", "deletion"] as const) {
    const places = [...runs.keys()].filter((at) => changeOf(runs[at]!) !== left);
    for (const { text, slices } of find(places.map((at) => runs[at]!))) {
      const own = slices.map((slice) => ({ ...slice, runIndex: places[slice.runIndex]! }));
      found.set(JSON.stringify(own), { text, slices: own });
    }
  }
  return [...found.values()].sort(inOrder);
}

function inOrder({ slices: [one] }: TextMatch, { slices: [other] }: TextMatch): number {
  if (!one || !other) return 0;
  return one.runIndex - other.runIndex || one.start - other.start;
}
