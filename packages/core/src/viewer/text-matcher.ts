// Finds a text in the runs of a unit. Runs are pieces of formatting, not of language, so
// a match may begin in one run and end in another. Blanks of any kind and number match
// each other.

export interface TextRun {
  readonly text: string;
}

export interface FindOptions {
  /** Tells capital letters from small ones; off by default. */
  readonly matchCase?: boolean | undefined;
}

/** A part of one run's text. */
export interface MatchSlice {
  readonly runIndex: number;
  readonly start: number;
  readonly end: number;
}

export interface TextMatch {
  readonly text: string;
  readonly slices: readonly MatchSlice[];
}

/** Whether a run begins something new (another box, another paragraph) that no match runs into. */
export type PassageTest<Run> = (previous: Run, run: Run) => boolean;

export function findTextMatches<Run extends TextRun>(
  runs: readonly Run[],
  query: string,
  { matchCase = false }: FindOptions = {},
  startsPassage: PassageTest<Run> = () => false,
): TextMatch[] {
  const pattern = new RegExp(queryPattern(query), matchCase ? "gu" : "giu");
  const matches: TextMatch[] = [];
  let first = 0;
  for (let index = 1; index <= runs.length; index++) {
    const isEnd = index === runs.length || startsPassage(runs[index - 1]!, runs[index]!);
    if (!isEnd) continue;
    matchPassage(runs, first, index, pattern, matches);
    first = index;
  }
  return matches;
}

function queryPattern(query: string): string {
  const pattern = query.replace(/[\\^$.*+?()[\]{}|/]/g, "\\$&").replace(/\s+/g, "\\s+");
  // Tried from each blank of a long row, a match would cost the square of its length.
  return pattern.startsWith("\\s") ? `(?<!\\s)${pattern}` : pattern;
}

function matchPassage(
  runs: readonly TextRun[],
  first: number,
  end: number,
  pattern: RegExp,
  matches: TextMatch[],
): void {
  let text = "";
  for (let index = first; index < end; index++) text += runs[index]!.text;

  let runIndex = first;
  let runStart = 0;
  for (const { 0: found, index: from } of text.matchAll(pattern)) {
    const to = from + found.length;
    const slices: MatchSlice[] = [];
    for (; runIndex < end; runIndex++) {
      const runEnd = runStart + runs[runIndex]!.text.length;
      if (runEnd > from && runEnd > runStart) {
        const start = Math.max(from, runStart) - runStart;
        slices.push({ runIndex, start, end: Math.min(to, runEnd) - runStart });
      }
      // The next match may begin in the run in which this one ends.
      if (runEnd >= to) break;
      runStart = runEnd;
    }
    matches.push({ text: found, slices });
  }
}
