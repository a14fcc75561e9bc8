// A page or column break inside a paragraph: the text before it, the break, and the text
// behind it as a paragraph that goes on without a label or a first line of its own.

import { definedOnly } from "@orvane/core/defined-only";
import { isDeletion } from "@orvane/core/models/deleted-revision";
import type { Block } from "@orvane/core/models/word-document";
import type { BreakRun, Paragraph, Run } from "@orvane/core/models/word-text";
import { bookmarkFields } from "./paragraph-content.ts";

/** `keepsEmptyEnd`: the paragraph's mark alone makes a line behind a last page break. */
export function* splitAtBreaks(paragraph: Paragraph, keepsEmptyEnd: boolean): Generator<Block> {
  if (!paragraph.runs.some(breaksFlow)) {
    yield paragraph;
    return;
  }
  const pieceUpTo = piecesOf(paragraph);
  const { runs } = paragraph;
  let start = 0;
  let pageBreaks = 0;
  let isBehindPageBreak = false;
  for (const [index, run] of runs.entries()) {
    if (!breaksFlow(run)) continue;
    const piece = pieceUpTo(start, index);
    start = index + 1;
    isBehindPageBreak = run.breakType !== "column";
    if (isBehindPageBreak) {
      yield piece;
      yield {
        type: "pageBreak",
        origin: "authored",
        ...(pageBreaks++ > 0 && { sameSourceParagraphAsPrevious: true }),
      };
    } else if (piece.runs.length > 0) {
      yield piece;
      yield { type: "columnBreak" };
    } else yield { type: "columnBreak", __leadingLine: piece };
  }
  const end = pieceUpTo(start, runs.length);
  if (end.runs.length > 0 || !isBehindPageBreak || keepsEmptyEnd) yield end;
}

/** Gives the pieces of one paragraph, from the first on. There may be hundreds of thousands. */
function piecesOf(paragraph: Paragraph): (start: number, end: number) => Paragraph {
  const { runs, bookmarkStarts = [], bookmarkRuns = [], ...own } = paragraph;
  const { commentMarks, __complexFieldBoundaries: boundaries, ...look } = own;
  const takeBookmarks = marksInOrder(
    bookmarkStarts.map((name, index) => ({ name, runIndex: bookmarkRuns[index] ?? 0 })),
  );
  const takeComments = marksInOrder(commentMarks);
  const takeBoundaries = marksInOrder(boundaries);
  const first = definedOnly({ ...look, ...withoutEnd });
  const middle = definedOnly({ ...look, ...withoutBeginning, ...withoutEnd });
  const last = definedOnly({ ...look, ...withoutBeginning });
  return (start, end) => ({
    type: "paragraph",
    ...(end === runs.length ? last : start === 0 ? first : middle),
    runs: runs.slice(start, end),
    commentMarks: takeComments(start, end),
    __complexFieldBoundaries: takeBoundaries(start, end),
    ...bookmarkFields(takeBookmarks(start, end)),
  });
}

const withoutBeginning = {
  paragraphId: undefined,
  numbering: undefined,
  pageBreakBefore: undefined,
  indentFirst: undefined,
  spaceBefore: undefined,
  beforeAutospacing: undefined,
} satisfies Partial<Paragraph>;

const withoutEnd = {
  spaceAfter: undefined,
  afterAutospacing: undefined,
  markRevision: undefined,
  endsAtHardBreak: true,
} satisfies Partial<Paragraph>;

function breaksFlow(run: Run): run is BreakRun {
  if (run.type !== "break" || run.breakType === "line") return false;
  return !isDeletion(run.revision);
}

/** Marks lie in the order of their runs, so each piece takes those that are next. */
function marksInOrder<Mark extends { readonly runIndex: number }>(
  marks: readonly Mark[] | undefined,
): (start: number, end: number) => Mark[] | undefined {
  let next = 0;
  return (start, end) => {
    if (!marks) return undefined;
    const taken: Mark[] = [];
    for (; next < marks.length; next++) {
      const mark = marks[next];
      if (!mark || mark.runIndex > end) break;
      taken.push({ ...mark, runIndex: mark.runIndex - start });
    }
    return taken.length > 0 ? taken : undefined;
  };
}
