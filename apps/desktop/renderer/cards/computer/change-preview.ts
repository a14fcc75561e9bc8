// A change to a file, small enough to be judged in a message: the first lines of a new
// file, or the lines that differ with what stands around them. Where comparing lines
// would mislead or take too long, the old text stands above the new.

import { diffArrays } from "diff";
import {
  isProseFile,
  isWhitespaceOnlyChange,
  showLeadingWhitespace,
  showLineEnds,
  showTrailingWhitespace,
  splitDisplayPath,
  splitLines,
} from "./path-text.ts";

const WRITE_PREVIEW_LINES = 6;
const FALLBACK_PREVIEW_LINES = 6;
/**
 * Counts the lines of both texts together when it picks the method, and the removed and added
 * lines when a long file is searched.
 */
const DIFF_LINE_LIMIT = 400;
/**
 * Includes the closing "more" item, so a longer diff shows seven items and that one.
 */
const DIFF_COLLAPSED_ITEMS = 8;

interface DiffLine {
  readonly type: "context" | "remove" | "add";
  readonly text: string;
}

export type DiffItem =
  | DiffLine
  /** Lines that didn't change, or everything after the last shown item. */
  | { readonly type: "fold" | "more"; readonly count: number };

interface Common {
  readonly useMonospace: boolean;
  readonly hasMoreToExpand: boolean;
}

export type ApprovalPreviewModel = Common &
  (
    | { readonly mode: "write"; readonly lines: readonly string[]; readonly shownLines: number }
    | {
        readonly mode: "fallback";
        readonly reason: "whitespace" | "too_long";
        readonly oldLines: readonly string[];
        readonly newLines: readonly string[];
        readonly shownLines: number;
      }
    | {
        readonly mode: "diff";
        readonly addedCount: number;
        readonly removedCount: number;
        readonly collapsedItems: readonly DiffItem[];
        readonly fullItems: readonly DiffItem[];
      }
  );

interface Change {
  readonly tool: string;
  readonly path: string;
  readonly oldText: string;
  readonly newText: string;
  readonly content: string;
}

/**
 * Picks the mode in a fixed order. A write shows its first lines; a change of blanks alone is
 * listed old above new if it is short or only line ends differ; anything else is compared, and
 * falls back to the two texts if the comparison gives up.
 */
export function computerApprovalPreview(change: Change): ApprovalPreviewModel {
  const { fullPath, shortenedPath } = splitDisplayPath(change.path);
  // The full path can be seen only when expanded, so a shortened one counts as something to
  // expand.
  const hidesPath = fullPath !== "" && fullPath !== shortenedPath;
  const useMonospace = !isProseFile(change.path);
  if (change.tool === "write") {
    const lines = splitLines(change.content);
    const hasMoreToExpand = lines.length > WRITE_PREVIEW_LINES || hidesPath;
    return { mode: "write", lines, shownLines: WRITE_PREVIEW_LINES, useMonospace, hasMoreToExpand };
  }

  const [oldLines, newLines] = [splitLines(change.oldText), splitLines(change.newText)];
  const isIndentation = isWhitespaceOnlyChange(change.oldText, change.newText);
  const shown = isIndentation
    ? (line: string) => showLeadingWhitespace(showTrailingWhitespace(line))
    : (line: string) => line;
  // Splitting removes the line ends, so "a\n" and "a" both become ["a"] and a diff would show no
  // change. Such texts are listed with their line ends made visible.
  const onlyEndsDiffer = isIndentation && oldLines.join("\n") === newLines.join("\n");
  // Of a long file, the first lines may be the same.
  const isListed =
    isIndentation && (onlyEndsDiffer || oldLines.length + newLines.length <= DIFF_LINE_LIMIT);
  // Undefined has two sources, a change that is to be listed and a comparison that hit its limits.
  // Lines are compared as they are and only then get their visible blanks.
  const fullItems = isListed
    ? undefined
    : compareLines(oldLines, newLines)?.map(({ type, text }) => ({ type, text: shown(text) }));
  if (!fullItems) {
    const longer = Math.max(oldLines.length, newLines.length);
    return {
      mode: "fallback",
      reason: isIndentation ? "whitespace" : "too_long",
      oldLines: onlyEndsDiffer ? showLineEnds(change.oldText) : oldLines.map(shown),
      newLines: onlyEndsDiffer ? showLineEnds(change.newText) : newLines.map(shown),
      shownLines: FALLBACK_PREVIEW_LINES,
      useMonospace: useMonospace || isIndentation,
      hasMoreToExpand: longer > FALLBACK_PREVIEW_LINES || hidesPath,
    };
  }
  const { collapsed, foldedAny } = foldDiffContext(fullItems);
  // Counted in the full list, as folded and cut items no longer tell what they were.
  const count = (type: DiffLine["type"]) => fullItems.filter((item) => item.type === type).length;
  return {
    mode: "diff",
    addedCount: count("add"),
    removedCount: count("remove"),
    collapsedItems: collapsed,
    fullItems,
    useMonospace: useMonospace || isIndentation,
    hasMoreToExpand: foldedAny || hidesPath,
  };
}

const LONGEST_SEARCH_MS = 500;

/**
 * Agents write whole files to change a few lines. These are found in texts of any length;
 * undefined where there are too many.
 */
function compareLines(
  oldLines: readonly string[],
  newLines: readonly string[],
): readonly DiffLine[] | undefined {
  // Up to this size the exact table is small, at most 201 × 201 cells.
  if (oldLines.length + newLines.length <= DIFF_LINE_LIMIT) return diffLines(oldLines, newLines);
  // The library returns undefined when either limit is passed, and that is what leads to
  // "too_long" for a change of more than blanks.
  const limits = { maxEditLength: DIFF_LINE_LIMIT, timeout: LONGEST_SEARCH_MS };
  return diffArrays([...oldLines], [...newLines], limits)?.flatMap(({ value, added, removed }) => {
    const type = removed ? "remove" : added ? "add" : "context";
    return value.map((text) => ({ type, text }) as const);
  });
}

/**
 * Lines that are in both texts are found by the longest common run. What goes stands before
 * what comes.
 */
export function diffLines(oldLines: readonly string[], newLines: readonly string[]): DiffLine[] {
  // One extra row and column stay zero and stand for "nothing left", so the loops need no special
  // case at the ends. Each cell holds the longest common run of lines from old line i and new line
  // j onward; filling from the end lets the walk below go forward.
  const width = newLines.length + 1;
  const common = new Uint16Array((oldLines.length + 1) * width);
  const at = (i: number, j: number) => common[i * width + j] ?? 0;
  for (let i = oldLines.length - 1; i >= 0; i -= 1) {
    for (let j = newLines.length - 1; j >= 0; j -= 1) {
      common[i * width + j] =
        oldLines[i] === newLines[j] ? at(i + 1, j + 1) + 1 : Math.max(at(i + 1, j), at(i, j + 1));
    }
  }
  const items: DiffLine[] = [];
  let [i, j] = [0, 0];
  while (i < oldLines.length || j < newLines.length) {
    const [before, after] = [oldLines[i], newLines[j]];
    if (before !== undefined && before === after) {
      items.push({ type: "context", text: before });
      i += 1;
      j += 1;
    } else if (before !== undefined && (after === undefined || at(i + 1, j) >= at(i, j + 1))) {
      // A tie removes first: after "a", turning "b" into "c" scores 0 either way, so "b" goes
      // before "c" comes.
      items.push({ type: "remove", text: before });
      i += 1;
    } else {
      // `after` is defined whenever this branch is reached; the empty string only satisfies the
      // type.
      items.push({ type: "add", text: after ?? "" });
      j += 1;
    }
  }
  return items;
}

export function foldDiffContext(items: readonly DiffLine[]): {
  readonly collapsed: readonly DiffItem[];
  readonly foldedAny: boolean;
} {
  const folded: DiffItem[] = [];
  let foldedAny = false;
  // Each round takes a run of context, which may be empty, and the one change after it. `end + 1`
  // steps over that change.
  for (let start = 0; start < items.length; ) {
    let end = start;
    while (items[end]?.type === "context") end += 1;
    const run = items.slice(start, end);
    // Inside means a change on both sides; a run at the start or end of the list has at most one.
    const isInside = start > 0 && end < items.length;
    if (run.length > 2) foldedAny = true;
    folded.push(...foldRun(run, isInside));
    const changed = items[end];
    if (changed) folded.push(changed);
    start = end + 1;
  }
  if (folded.length <= DIFF_COLLAPSED_ITEMS) return { collapsed: folded, foldedAny };
  const shown = folded.slice(0, DIFF_COLLAPSED_ITEMS - 1);
  const rest = folded.slice(DIFF_COLLAPSED_ITEMS - 1);
  // A fold counts as the lines it hides: an added line and a fold of 4 left over give "more 5".
  const count = rest.reduce((sum, item) => sum + ("count" in item ? item.count : 1), 0);
  return { collapsed: [...shown, { type: "more", count }], foldedAny: true };
}

function foldRun(run: readonly DiffLine[], isInside: boolean): readonly DiffItem[] {
  const [first, last] = [run[0], run.at(-1)];
  if (run.length < 3 || !first || !last) return run;
  if (!isInside) return [first, { type: "fold", count: run.length - 1 }];
  // Three lines with both ends kept would take three rows to hide one line, so they become a
  // single fold. Four give first, fold of 2, last.
  return run.length === 3
    ? [{ type: "fold", count: 3 }]
    : [first, { type: "fold", count: run.length - 2 }, last];
}
