// The document as all of its layout reads it: spaces that depend on neighbours settled,
// tables that follow each other directly joined. Blocks keep their identity from here on,
// since what is remembered of them hangs on it.

import type { Block, DocModel, Note, Story, StorySet } from "@orvane/core/models/word-document";
import type { Table, TableRow } from "@orvane/core/models/word-tables";
import type { Paragraph, Run, TextRun } from "@orvane/core/models/word-text";
import { standsApart } from "../tables/cell-margins.ts";
import { outerRulePt } from "../tables/table-rules.ts";
import { isHiddenParagraph, noteAnchorCarriers } from "./anchor-carriers.ts";
import { resolveAutoSpacing, type SpacingNeighbours } from "./auto-spacing.ts";
import { splitFramedRows } from "./framed-rows.ts";

type SpacingEdges = SpacingNeighbours["edges"];

/**
 * These say which ends of a list resolveAutoSpacing is to treat as edges: the start alone in the
 * body, headers and text boxes, both ends in table cells, neither in footers and notes.
 */
const flow: SpacingEdges = { start: true, end: false };
const cell: SpacingEdges = { start: true, end: true };
const plain: SpacingEdges = { start: false, end: false };

/**
 * Each list of blocks goes through prepareList, which calls itself for cells and text boxes, so
 * nested content is settled by the same steps. The document passed in stays as it is; changed
 * blocks are copies.
 */
export function prepareBody(document: DocModel): DocModel {
  const isPlain = document.settings?.doNotUseHtmlParagraphAutoSpacing === true;
  const prepareList = (blocks: readonly Block[], edges: SpacingEdges): readonly Block[] => {
    // Splitting can make several blocks of one, so it comes before joining, which has to see the
    // final neighbours.
    const joined = joinTables(blocks.flatMap(splitFramedRows));
    // Hidden paragraphs stay in the result but are nobody's neighbour: with one between A and B,
    // A's next is B. They have no place in the map themselves and are resolved without neighbours.
    const visible = joined.filter((block) => !isHiddenParagraph(block));
    const places = new Map(visible.map((block, index) => [block, index]));
    const prepared = joined.map((block): Block => {
      const at = places.get(block);
      switch (block.type) {
        case "paragraph": {
          const [previous, next] = at === undefined ? [] : [visible[at - 1], visible[at + 1]];
          const spaced = resolveAutoSpacing(block, isPlain, { previous, next, edges });
          return prepareTextBoxes(withShortRuns(spaced));
        }
        case "table":
          return {
            ...block,
            rows: block.rows.map((row) => ({
              ...row,
              cells: row.cells.map((one) => ({
                ...one,
                content: prepareList(one.content, cell) as typeof one.content,
              })),
            })),
          };
        case "sectionBreak":
          return {
            ...block,
            ...(block.headers && { headers: prepareStories(block.headers, flow) }),
            ...(block.footers && { footers: prepareStories(block.footers, plain) }),
          };
        default:
          return block;
      }
    });
    // This comes last and gets the new blocks, since the steps above make copies and layout meets
    // only those.
    noteAnchorCarriers(prepared);
    return prepared;
  };
  const prepareTextBoxes = (paragraph: Extract<Block, { type: "paragraph" }>) => {
    if (!paragraph.runs.some((run) => run.type === "shape" && run.textBoxContent)) return paragraph;
    const runs = paragraph.runs.map((run) =>
      run.type === "shape" && run.textBoxContent
        ? { ...run, textBoxContent: prepareList(run.textBoxContent, flow) }
        : run,
    );
    return { ...paragraph, runs };
  };
  const prepareStories = (set: StorySet, edges: SpacingEdges): StorySet => {
    // A story that is null stays null.
    const prepare = (one: Story | null) => one && { body: prepareList(one.body, edges) };
    return {
      default: prepare(set.default),
      first: prepare(set.first),
      even: prepare(set.even),
    };
  };
  const prepareNotes = (notes: readonly Note[]) =>
    notes.map((note) => ({ ...note, content: prepareList(note.content, plain) }));
  const { headers, footers, footnotes, endnotes } = document;
  return {
    ...document,
    body: prepareList(document.body, flow),
    ...(headers && { headers: prepareStories(headers, flow) }),
    ...(footers && { footers: prepareStories(footers, plain) }),
    ...(footnotes && { footnotes: prepareNotes(footnotes) }),
    ...(endnotes && { endnotes: prepareNotes(endnotes) }),
  };
}

/** Up to a space behind which a new word begins. */
const shortText = /.{2000,}?[!-~] (?=[A-Za-z0-9])|.+/gs;
/**
 * Runs up to this length stay whole. Longer ones are cut at the first fitting space after some
 * 2000 characters, so the pieces are about half as long.
 */
const LONG_TEXT = 4000;

/** Long paragraphs are laid out run by run, so none of these may hold a whole chapter. */
function withShortRuns(paragraph: Paragraph): Paragraph {
  // Each piece gets a copy of all else that the run holds, so runs with hyphen offsets or ruby are
  // left whole, whatever their length.
  const isLong = (run: Run): run is TextRun =>
    run.type === "text" && run.text.length > LONG_TEXT && !run.__noBreakHyphenOffsets && !run.ruby;
  if (!paragraph.runs.some(isLong)) return paragraph;
  const runs: Run[] = [];
  // For each old run, the index of its first piece. If the second of three runs falls into three
  // pieces, the places are 0, 1 and 4.
  const places = paragraph.runs.map((run) => {
    const place = runs.length;
    // The pieces put together give the whole text again. Where no fitting space is left, the
    // second half of the pattern takes all the rest, so there is at least one match, but a text
    // without such spaces stays in one piece.
    if (isLong(run)) for (const text of run.text.match(shortText)!) runs.push({ ...run, text });
    else runs.push(run);
    return place;
  });
  const moved = <Mark extends { readonly runIndex: number }>(mark: Mark): Mark => ({
    ...mark,
    runIndex: places[mark.runIndex] ?? runs.length,
  });
  const { commentMarks, __complexFieldBoundaries: fieldMarks } = paragraph;
  return {
    ...{ ...paragraph, runs },
    ...(commentMarks && { commentMarks: commentMarks.map(moved) }),
    ...(fieldMarks && { __complexFieldBoundaries: fieldMarks.map(moved) }),
  };
}

/** Without a paragraph between them, tables of the same make are one. */
function joinTables(blocks: readonly Block[]): readonly Block[] {
  const joined: Block[] = [];
  /** Of the last table, once others have joined it. */
  let rows: TableRow[] | undefined;
  // Only the last block joined so far matters: a table either goes into it or starts anew, and any
  // other block between two tables keeps them apart.
  for (const block of blocks) {
    const previous = joined.at(-1);
    if (block.type !== "table" || previous?.type !== "table") {
      joined.push(block);
      rows = undefined;
    } else if (isSameMake(previous, block)) {
      const added = rowsInside(previous, block);
      // The first table to join makes a copy of the rows, so the source table is not changed.
      // Further ones are added to that same array, which spares copying all rows for each table.
      if (!rows) {
        rows = [...previous.rows];
        joined[joined.length - 1] = { ...previous, rows };
      }
      for (const row of added) rows.push(row);
    } else {
      joined.push(belowTable(previous, block));
      rows = undefined;
    }
  }
  return joined;
}

/** Where they meet, tables share a line as cells do. */
function belowTable(above: Table, table: Table): Table {
  // Tables with a position of their own, or with cells that stand apart, have no line in common
  // with a neighbour.
  if (above.tblpPr || table.tblpPr || standsApart(above) || standsApart(table)) return table;
  // The thinner of the two rules counts as shared: 1.5 below and 0.5 above give 0.5. If either is
  // 0, nothing is shared.
  const sharedRulePt = Math.min(outerRulePt(above, "bottom"), outerRulePt(table, "top"));
  return sharedRulePt > 0 ? { ...table, sharedRulePt } : table;
}

/** They keep the borders and margins of the table that they were written for. */
function rowsInside(host: Table, { rows, borders = {}, ...own }: Table): readonly TableRow[] {
  const { cellMarginTop, cellMarginRight, cellMarginBottom, cellMarginLeft } = own;
  // Compared with the last row rather than the host alone, since an earlier joined table may have
  // left its borders there.
  const above = host.rows.at(-1)?.borders ?? host.borders;
  // Equal borders are replaced by the very object found above, so that the checks for identity
  // with host.borders below can tell that nothing has to be written into the rows.
  const around = isAlike(borders, above ?? {}) ? above : borders;
  const hasOwnMargins = !isAlike(marginsOf(own), marginsOf(host));
  if (around === host.borders && !hasOwnMargins) return rows;
  return rows.map((row) => ({
    ...row,
    ...(around && around !== host.borders && { borders: around }),
    cells: row.cells.map((one) => ({
      ...one,
      marginTop: one.marginTop ?? cellMarginTop,
      marginRight: one.marginRight ?? cellMarginRight,
      marginBottom: one.marginBottom ?? cellMarginBottom,
      marginLeft: one.marginLeft ?? cellMarginLeft,
    })),
  }));
}

type Margins = Pick<
  Table,
  "cellMarginTop" | "cellMarginRight" | "cellMarginBottom" | "cellMarginLeft"
>;

function marginsOf({ cellMarginTop, cellMarginRight, cellMarginBottom, cellMarginLeft }: Margins) {
  return [cellMarginTop, cellMarginRight, cellMarginBottom, cellMarginLeft];
}

/**
 * Borders and margins are left out of the comparison, because rowsInside carries them over into
 * the rows.
 */
function isSameMake(one: Table, other: Table): boolean {
  const make = (table: Table) => {
    const { colWidths, layout, widthPt, widthPct, jc, tblInd, bidiVisual } = table;
    const { cellSpacingPt, tblpPr, styleId } = table;
    return [
      ...[colWidths, layout, widthPt, widthPct, jc, tblInd, bidiVisual],
      ...[cellSpacingPt, tblpPr, styleId],
    ];
  };
  return isAlike(make(one), make(other));
}

function isAlike(one: unknown, other: unknown): boolean {
  // The order of keys counts here, and in a list undefined equals null, as both are written as
  // null.
  return JSON.stringify(one) === JSON.stringify(other);
}
