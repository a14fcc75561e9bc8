// A page or column break inside a paragraph: the text before it, the break, and the text
// behind it as a paragraph that goes on without a label or a first line of its own.

import type { Block, PageBreak } from "@orvane/core/models/word-document";
import type { Paragraph, Run } from "@orvane/core/models/word-text";
import { bookmarkFields } from "./paragraph-content.ts";

/** `keepsEmptyEnd`: the paragraph's mark alone makes a line behind a last page break. */
export function splitAtBreaks(paragraph: Paragraph, keepsEmptyEnd: boolean): readonly Block[] {
  const { runs } = paragraph;
  const breaks = runs.flatMap((run, index) => (breaksFlow(run) ? [index] : []));
  if (breaks.length === 0) return [paragraph];

  const { bookmarkStarts = [], bookmarkRuns = [] } = paragraph;
  const takeBookmarks = marksInOrder(
    bookmarkStarts.map((name, index) => ({ name, runIndex: bookmarkRuns[index] ?? 0 })),
  );
  const takeComments = marksInOrder(paragraph.commentMarks);
  const takeBoundaries = marksInOrder(paragraph.__complexFieldBoundaries);
  const pieceUpTo = (start: number, end: number): Paragraph => ({
    ...paragraph,
    runs: runs.slice(start, end),
    commentMarks: takeComments(start, end),
    __complexFieldBoundaries: takeBoundaries(start, end),
    ...(start > 0 && withoutBeginning),
    ...(end < runs.length && withoutEnd),
    bookmarkStarts: undefined,
    bookmarkRuns: undefined,
    ...bookmarkFields(takeBookmarks(start, end)),
  });

  const blocks: Block[] = [];
  let start = 0;
  let pageBreaks = 0;
  for (const index of breaks) {
    const piece = pieceUpTo(start, index);
    const run = runs[index];
    start = index + 1;
    if (run?.type === "break" && run.breakType === "column") {
      if (piece.runs.length > 0) blocks.push(piece, { type: "columnBreak" });
      else blocks.push({ type: "columnBreak", __leadingLine: piece });
      continue;
    }
    const pageBreak: PageBreak = {
      type: "pageBreak",
      origin: "authored",
      ...(pageBreaks++ > 0 && { sameSourceParagraphAsPrevious: true }),
    };
    blocks.push(piece, pageBreak);
  }
  const end = pieceUpTo(start, runs.length);
  const isBehindPageBreak = blocks.at(-1)?.type === "pageBreak";
  if (end.runs.length > 0 || !isBehindPageBreak || keepsEmptyEnd) blocks.push(end);
  return blocks;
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
  endsAtHardBreak: true,
} satisfies Partial<Paragraph>;

function breaksFlow(run: Run): boolean {
  if (run.type !== "break" || run.breakType === "line") return false;
  return run.revision?.kind !== "deletion" && run.revision?.kind !== "moveFrom";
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
