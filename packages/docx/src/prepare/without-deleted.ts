// The blocks of a story as they read while tracked changes are hidden. Deleted cells, rows and
// tables are gone. A paragraph whose end was deleted goes on in the next one, which gives the
// two its look unless it is empty, and its section where the first one ended another. Deleted
// runs stay, since comments count them, but notes that only they refer to are neither numbered
// nor shown.

import { isDeletedRow, isDeletion } from "@orvane/core/models/deleted-revision";
import type { Block } from "@orvane/core/models/word-document";
import type { Table, TableCell } from "@orvane/core/models/word-tables";
import type { Paragraph, Run } from "@orvane/core/models/word-text";

/** The same list where nothing was deleted. */
export function withoutDeleted(blocks: readonly Block[]): readonly Block[] {
  if (!blocks.some(hasDeleted)) return blocks;
  const kept: Block[] = [];
  /** Their ends were deleted. */
  let open: Paragraph[] = [];
  const close = () => {
    const last = open.at(-1);
    const previous = kept.at(-1);
    if (!last) return;
    if (previous?.type !== "paragraph" || open.some(showsContent))
      kept.push(withoutDeletedNotes(withOwnLabel(joined(open, last))));
    else kept[kept.length - 1] = withoutDeletedNotes(joined([previous, ...open], previous));
    open = [];
  };
  for (const block of blocks) {
    if (block.type === "paragraph") {
      open.push(block);
      if (isDeletion(block.markRevision)) continue;
      const look = open.findLast(showsContent) ?? block;
      kept.push(withoutDeletedNotes(withOwnLabel(joined(open, look))));
      open = [];
    } else if (block.type === "table") {
      const table = withoutDeletedCells(withoutDeletedRows(block));
      if (table.rows.length === 0) continue;
      if (open.some(showsContent)) close();
      kept.push(table);
    } else if (block.type !== "sectionBreak" || open.length === 0) {
      close();
      kept.push(block);
    }
  }
  close();
  return kept;
}

/**
 * Some things are stated for each section of a body. These are those of the sections that
 * are left.
 */
export function ofKeptSections<Stated>(
  body: readonly Block[],
  stated: readonly Stated[],
): readonly Stated[] {
  const isKept = body.flatMap(({ type }, index) => {
    const last = body[index - 1];
    if (type !== "sectionBreak") return [];
    return last?.type !== "paragraph" || !isDeletion(last.markRevision);
  });
  return stated.filter((_, index) => isKept[index] ?? true);
}

function hasDeleted(block: Block): boolean {
  if (block.type === "table")
    return block.rows.some((row) => isDeletedRow(row) || row.cells.some(isDeletedCell));
  if (block.type !== "paragraph") return false;
  const { markRevision, numbering, runs } = block;
  if (isDeletion(markRevision) || numbering?.textWithoutDeleted !== undefined) return true;
  return runs.some(isDeletedNote);
}

function isDeletedNote(run: Run): boolean {
  return run.type === "text" && run.noteRef !== undefined && isDeletion(run.revision);
}

function withoutDeletedNotes(paragraph: Paragraph): Paragraph {
  const { runs } = paragraph;
  if (!runs.some(isDeletedNote)) return paragraph;
  const plain = (run: Run): Run => {
    if (run.type !== "text" || !isDeletedNote(run)) return run;
    const { noteRef: _gone, ...text } = run;
    return text;
  };
  return { ...paragraph, runs: runs.map(plain) };
}

function isDeletedCell({ revision }: TableCell): boolean {
  return isDeletion(revision);
}

function withoutDeletedRows(table: Table): Table {
  const rows = table.rows.filter((row) => !isDeletedRow(row));
  return rows.length < table.rows.length ? { ...table, rows } : table;
}

/** Those behind them move up. A column goes when no row has anything else there. */
function withoutDeletedCells(table: Table): Table {
  if (!table.rows.some(({ cells }) => cells.some(isDeletedCell))) return table;
  const [gone, kept] = [new Set<number>(), new Set<number>()];
  for (const { cells, gridBefore = 0, gridAfter = 0 } of table.rows) {
    let column = 0;
    const pass = (span: number, columns: Set<number>) => {
      for (const end = column + span; column < end; column += 1) columns.add(column);
    };
    pass(gridBefore, kept);
    for (const cell of cells) pass(cell.colSpan ?? 1, isDeletedCell(cell) ? gone : kept);
    pass(gridAfter, kept);
  }
  return {
    ...table,
    colWidths: table.colWidths.filter((_, column) => kept.has(column) || !gone.has(column)),
    rows: table.rows.map((row) => {
      const cells = row.cells.filter((cell) => !isDeletedCell(cell));
      return cells.length < row.cells.length ? { ...row, cells } : row;
    }),
  };
}

function showsContent({ runs }: Paragraph): boolean {
  return runs.some((run) => {
    if (run.type === "anchorHost" || ("revision" in run && isDeletion(run.revision))) return false;
    return run.type !== "text" || run.text !== "";
  });
}

function withOwnLabel(paragraph: Paragraph): Paragraph {
  const { numbering } = paragraph;
  const text = numbering?.textWithoutDeleted;
  return text === undefined ? paragraph : { ...paragraph, numbering: { ...numbering, text } };
}

function joined(paragraphs: readonly Paragraph[], look: Paragraph): Paragraph {
  if (paragraphs.length === 1) return look;
  const starts: number[] = [];
  let length = 0;
  for (const { runs } of paragraphs) {
    starts.push(length);
    length += runs.length;
  }
  const marksOf = <Mark extends { readonly runIndex: number }>(
    read: (paragraph: Paragraph) => readonly Mark[] | undefined,
  ): Mark[] =>
    paragraphs.flatMap((paragraph, at) =>
      (read(paragraph) ?? []).map((mark) => ({
        ...mark,
        runIndex: mark.runIndex + (starts[at] ?? 0),
      })),
    );
  const bookmarks = marksOf(({ bookmarkStarts, bookmarkRuns }) =>
    bookmarkStarts?.map((name, at) => ({ name, runIndex: bookmarkRuns?.[at] ?? 0 })),
  );
  return {
    ...look,
    runs: paragraphs.flatMap(({ runs }) => runs),
    bookmarkStarts: bookmarks.map(({ name }) => name),
    bookmarkRuns: bookmarks.map(({ runIndex }) => runIndex),
    commentMarks: marksOf(({ commentMarks }) => commentMarks),
    __complexFieldBoundaries: marksOf(({ __complexFieldBoundaries: marks }) => marks),
  };
}
