// The document as all of its layout reads it: spaces that depend on neighbours settled,
// tables that follow each other directly joined, deleted blocks left out. Blocks keep their
// identity from here on, since what is remembered of them hangs on it.

import type { Block, DocModel, Note, Story, StorySet } from "@orvane/core/models/word-document";
import type { Table, TableCell, TableRow } from "@orvane/core/models/word-tables";
import type { Paragraph, Run, TextRun } from "@orvane/core/models/word-text";
import type { Steps } from "../flow/steps.ts";
import { standsApart } from "../tables/cell-margins.ts";
import { outerRulePt } from "../tables/table-rules.ts";
import { isHiddenParagraph, noteAnchorCarriers, visibleBlocks } from "./anchor-carriers.ts";
import { resolveAutoSpacing, type SpacingNeighbours } from "./auto-spacing.ts";
import { splitFramedRows, turnedFrame } from "./framed-rows.ts";
import { ofKeptSections, withoutDeleted } from "./without-deleted.ts";

type SpacingEdges = SpacingNeighbours["edges"];

/**
 * These tell resolveAutoSpacing which ends of a list count as edges. The body, headers and text
 * boxes pass only the start, cells both ends, footers and notes neither.
 */
const flow: SpacingEdges = { start: true, end: false };
const cell: SpacingEdges = { start: true, end: true };
const plain: SpacingEdges = { start: false, end: false };

/**
 * Counts of blocks and rows after which the work yields, so that whoever runs the steps can pause
 * in a long document.
 */
const STEP_BLOCKS = 1000;
const STEP_ROWS = 100;

export function* prepareBody(document: DocModel, showTrackedChanges: boolean): Steps<DocModel> {
  const isPlain = document.settings?.doNotUseHtmlParagraphAutoSpacing === true;
  // The order matters: deleted blocks go first, so that tables they held apart can join, and
  // spacing is settled after that, when the neighbours are final. Cells and text boxes come back
  // to this function with their own content.
  const prepareList = function* (
    blocks: readonly Block[],
    edges: SpacingEdges,
    heedsFrames = true,
  ): Steps<readonly Block[]> {
    const shown = showTrackedChanges ? blocks : withoutDeleted(blocks);
    const joined = yield* joinTables(shown, heedsFrames);
    // Asked by index below, so it must be made from the joined list and not from the blocks as
    // read.
    const visibleBehind = visibleBlocks(joined);
    const prepared: Block[] = [];
    let previous: Block | undefined;
    for (const [index, block] of joined.entries()) {
      if (index % STEP_BLOCKS === STEP_BLOCKS - 1) yield;
      switch (block.type) {
        case "paragraph": {
          const isHidden = isHiddenParagraph(block);
          // A hidden paragraph gets no neighbours and, by the continue below, does not become the
          // previous one either. In A, hidden, B the paragraph B still has A before it.
          const neighbours = isHidden
            ? { previous: undefined, next: undefined }
            : { previous, next: visibleBehind(index) };
          const spaced = resolveAutoSpacing(block, isPlain, { ...neighbours, edges });
          prepared.push(yield* prepareTextBoxes(withShortRuns(spaced)));
          if (isHidden) continue;
          break;
        }
        case "table":
          prepared.push({ ...block, rows: yield* prepareRows(block.rows) });
          break;
        case "sectionBreak":
          prepared.push({
            ...block,
            ...(block.headers && { headers: yield* prepareStories(block.headers, flow) }),
            ...(block.footers && { footers: yield* prepareStories(block.footers, plain) }),
          });
          break;
        default:
          prepared.push(block);
      }
      // The block before its spacing was settled, so the next paragraph is given authored values
      // to look at and not results.
      previous = block;
    }
    noteAnchorCarriers(prepared);
    // Measured against the list as read: once a block was deleted, joined or copied, the new list
    // is returned.
    return unlessSame(blocks, prepared);
  };
  const prepareRows = function* (rows: readonly TableRow[]): Steps<readonly TableRow[]> {
    const prepared: TableRow[] = [];
    for (const row of rows) {
      const made: TableCell[] = [];
      for (const one of row.cells) {
        // Content that comes back as the same array keeps its cell, and a row whose cells are all
        // kept is kept as well.
        const content = yield* prepareList(one.content, cell, false);
        made.push(content === one.content ? one : { ...one, content });
      }
      const cells = unlessSame(row.cells, made);
      prepared.push(cells === row.cells ? row : { ...row, cells });
      if (prepared.length % STEP_ROWS === 0) yield;
    }
    return prepared;
  };
  const prepareTextBoxes = function* (paragraph: Paragraph): Steps<Paragraph> {
    // Handing back the same paragraph matters: a needless copy would make unlessSame take the
    // whole list for a changed one.
    if (!paragraph.runs.some((run) => run.type === "shape" && run.textBoxContent)) return paragraph;
    const runs: Run[] = [];
    for (const run of paragraph.runs) {
      if (run.type === "shape" && run.textBoxContent)
        runs.push({ ...run, textBoxContent: yield* prepareList(run.textBoxContent, flow, false) });
      else runs.push(run);
    }
    return { ...paragraph, runs };
  };
  const prepareStories = function* (set: StorySet, edges: SpacingEdges): Steps<StorySet> {
    const prepare = function* (one: Story | null): Steps<Story | null> {
      return one && { body: yield* prepareList(one.body, edges) };
    };
    return {
      default: yield* prepare(set.default),
      first: yield* prepare(set.first),
      even: yield* prepare(set.even),
    };
  };
  const prepareNotes = function* (notes: readonly Note[]): Steps<readonly Note[]> {
    const prepared: Note[] = [];
    for (const note of notes) {
      prepared.push({ ...note, content: yield* prepareList(note.content, plain) });
      if (prepared.length % STEP_ROWS === 0) yield;
    }
    return prepared;
  };
  const { headers, footers, footnotes, endnotes, __noteLayoutSettings: notes } = document;
  const { sectionNoteNumbering: ofSections } = notes ?? {};
  // Parts that the document lacks are not added as empty keys. Note numbering goes by section, so
  // when deleted blocks are left out, it is cut down to the sections that stay; this needs the
  // body as read, before prepareList takes those blocks away.
  return {
    ...document,
    ...(ofSections &&
      !showTrackedChanges && {
        __noteLayoutSettings: {
          ...notes,
          sectionNoteNumbering: ofKeptSections(document.body, ofSections),
        },
      }),
    body: yield* prepareList(document.body, flow),
    ...(headers && { headers: yield* prepareStories(headers, flow) }),
    ...(footers && { footers: yield* prepareStories(footers, plain) }),
    ...(footnotes && { footnotes: yield* prepareNotes(footnotes) }),
    ...(endnotes && { endnotes: yield* prepareNotes(endnotes) }),
  };
}

/** Most cells are ready as they were read: a long table is not kept twice. */
function unlessSame<T>(before: readonly T[], made: readonly T[]): readonly T[] {
  const isSame = made.length === before.length && made.every((one, at) => one === before[at]);
  return isSame ? before : made;
}

/** Up to a space behind which a new word begins. */
const shortText = /.{2000,}?[!-~] (?=[A-Za-z0-9])|.+/gs;
/**
 * A run of 4000 characters stays whole. A longer one is cut into pieces of at least 2002
 * characters that end with a space, and a rest. Text without such a space, as in Chinese, falls to
 * the second half of the pattern and stays one piece.
 */
const LONG_TEXT = 4000;

/** Long paragraphs are laid out run by run, so none of these may hold a whole chapter. */
function withShortRuns(paragraph: Paragraph): Paragraph {
  // Pieces copy all other fields of their run, so a run with ruby or hyphen offsets is not cut:
  // each piece would repeat them.
  const isLong = (run: Run): run is TextRun =>
    run.type === "text" && run.text.length > LONG_TEXT && !run.__noBreakHyphenOffsets && !run.ruby;
  if (!paragraph.runs.some(isLong)) return paragraph;
  const runs: Run[] = [];
  // Where each old run begins among the new ones. If the second of three runs is cut into three,
  // this is 0, 1, 4.
  const places = paragraph.runs.map((run) => {
    const place = runs.length;
    if (isLong(run)) for (const text of run.text.match(shortText)!) runs.push({ ...run, text });
    else runs.push(run);
    return place;
  });
  // Marks name runs by index, so they have to move along: from 2 to 4 in that case. An index
  // behind the last run has no place and becomes the new end, 5.
  const moved = <Mark extends { readonly runIndex: number }>(mark: Mark): Mark => ({
    ...mark,
    runIndex: places[mark.runIndex] ?? runs.length,
  });
  const { bookmarkRuns, commentMarks, __complexFieldBoundaries: fieldMarks } = paragraph;
  return {
    ...paragraph,
    runs,
    ...(bookmarkRuns && { bookmarkRuns: bookmarkRuns.map((at) => places[at] ?? runs.length) }),
    ...(commentMarks && { commentMarks: commentMarks.map(moved) }),
    ...(fieldMarks && { __complexFieldBoundaries: fieldMarks.map(moved) }),
  };
}

/**
 * Tables of the same make are one table, if no paragraph stands between them. Styles of floating
 * tables keep a frame that means nothing for the tables inside of cells and boxes.
 */
function* joinTables(blocks: readonly Block[], heedsFrames: boolean): Steps<readonly Block[]> {
  const joined: Block[] = [];
  /** The rows of the last table, once others have joined it. */
  let rows: TableRow[] | undefined;
  const add = (block: Block) => {
    const previous = joined.at(-1);
    if (block.type !== "table" || previous?.type !== "table") {
      joined.push(block);
      rows = undefined;
    } else if (isSameMake(previous, block)) {
      const added = rowsInside(previous, block);
      // The first join copies the rows, so the table as read is not written to. Later joins push
      // into that same array, which the joined table already holds, so a long chain of tables is
      // not copied again each time.
      if (!rows) {
        rows = [...previous.rows];
        joined[joined.length - 1] = { ...previous, rows };
      }
      for (const row of added) rows.push(row);
    } else {
      joined.push(belowTable(previous, block));
      rows = undefined;
    }
  };
  let frameEnd = 0;
  for (const [index, block] of blocks.entries()) {
    // These blocks already stand in the turned table. With a frame found at 3 that ends at 6,
    // blocks 4 and 5 are passed over.
    if (index < frameEnd) continue;
    const turned = heedsFrames ? turnedFrame(blocks, index) : undefined;
    if (turned) {
      add(turned.table);
      frameEnd = turned.end;
    } else if (block.type === "table" && heedsFrames)
      for (const part of splitFramedRows(block)) add(part);
    else add(block);
    if (index % STEP_BLOCKS === STEP_BLOCKS - 1) yield;
  }
  return joined;
}

/** Where they meet, tables share a line as cells do. */
function belowTable(above: Table, table: Table): Table {
  if (above.tblpPr || table.tblpPr || standsApart(above) || standsApart(table)) return table;
  // The thinner rule is what both have: 1 and 0.5 points share 0.5. If either table has none
  // there, nothing is shared.
  const sharedRulePt = Math.min(outerRulePt(above, "bottom"), outerRulePt(table, "top"));
  return sharedRulePt > 0 ? { ...table, sharedRulePt } : table;
}

/** They keep the borders and margins of the table that they were written for. */
function rowsInside(host: Table, { rows, borders = {}, ...own }: Table): readonly TableRow[] {
  const { cellMarginTop, cellMarginRight, cellMarginBottom, cellMarginLeft } = own;
  const above = host.rows.at(-1)?.borders ?? host.borders;
  // Borders that are alike take over the record from above, since the next check tells by
  // identity, not by content, whether they are those of the host.
  const around = isAlike(borders, above ?? {}) ? above : borders;
  const hasOwnMargins = !isAlike(marginsOf(own), marginsOf(host));
  if (around === host.borders && !hasOwnMargins) return rows;
  // A margin set on the cell wins, even when it is 0; the table's value only fills gaps.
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

function isSameMake(one: Table, other: Table): boolean {
  const make = (table: Table) => {
    const { colWidths, layout, widthPt, widthPct, jc, tblInd, bidiVisual } = table;
    const { cellSpacingPt, tblpPr, styleId } = table;
    // Borders and cell margins are left out, so tables may differ in them and still join:
    // rowsInside writes them into the rows that move.
    return [
      ...[colWidths, layout, widthPt, widthPct, jc, tblInd, bidiVisual],
      ...[cellSpacingPt, tblpPr, styleId],
    ];
  };
  return isAlike(make(one), make(other));
}

function isAlike(one: unknown, other: unknown): boolean {
  // The order of keys counts, and inside the lists compared here undefined equals null, as both
  // are written as null.
  return JSON.stringify(one) === JSON.stringify(other);
}
