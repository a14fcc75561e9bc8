// How narrow and how wide the content of a cell can be.

import type { Block } from "@orvane/core/models/word-document";
import type { Paragraph } from "@orvane/core/models/word-text";
import { finish } from "../flow/steps.ts";
import type { IntrinsicWidths } from "../paragraph/intrinsic-widths.ts";
import type { StorySource } from "../paragraph/story-source.ts";
import { mostOf, sumOf } from "./column-limits.ts";
import { LetterWidths, mostWidths } from "./letter-widths.ts";
import { type MeasureCell, tableIntrinsicWidths } from "./table-columns.ts";
import { tableGrid } from "./table-grid.ts";
import type { TableBandWidth } from "./table-place.ts";
import { verticalModeOf } from "./vertical-cells.ts";

export interface ParagraphMeasurer {
  measureParagraph(paragraph: Paragraph, source: StorySource, widthPt: number): IntrinsicWidths;
}

/** The widest text in the cells of one column that have the same margins. */
interface WidestText extends IntrinsicWidths {
  /**
   * How many blocks were measured in full for this column; it decides when estimates by letters
   * begin.
   */
  readonly count: number;
}

/** Letters are worth measuring where there are many. */
const MEASURED_BLOCKS = 16;
const TOLERANCE_PT = 0.01;
/** Longer than any line. */
const ENDLESS_PT = 1e6;

const nothing: IntrinsicWidths = { minWidthPt: 0, maxWidthPt: 0 };

/**
 * The returned function remembers the widest text of each column between calls, so it should serve
 * one table only. A block that cannot widen its column is skipped, and a cell may thus report less
 * than its own width, even 0. Results hold once the maximum over the cells of a column is taken,
 * not for a cell by itself.
 */
export function measureCells(
  source: StorySource,
  widthPt: number,
  host: ParagraphMeasurer & Omit<TableBandWidth, "widthPt">,
): MeasureCell {
  const columns = new Map<string, WidestText>();
  const letters = new LetterWidths(
    (paragraph) => host.measureParagraph(paragraph, source, ENDLESS_PT).maxWidthPt,
  );
  const widthsOf = (block: Block, own: StorySource): IntrinsicWidths => {
    if (block.type === "table") {
      const band = { ...host, widthPt, isNested: true };
      // A nested table gets a memory of its own, because its column numbers would collide with
      // those of the outer table.
      const measureCell = measureCells(own, widthPt, host);
      return tableIntrinsicWidths(block, finish(tableGrid(block)), band, measureCell);
    }
    if (block.type !== "paragraph") return nothing;
    const isEmpty = block.runs.length === 0 && !block.numbering;
    return isEmpty ? nothing : host.measureParagraph(block, own, widthPt);
  };
  return ({ cell, rowIndex, cellIndex, columnStart, columnSpan, mergedInto }, marginsPt) => {
    if (mergedInto) return nothing;
    // Text that stands on its side is as wide as its lines are many.
    if (verticalModeOf(cell)) {
      // A stated width makes the estimate needless, so the cell then asks for nothing.
      const ownPt = cell.widthPt === undefined ? stackedPt(cell.content) : 0;
      return { minWidthPt: ownPt, maxWidthPt: ownPt };
    }
    const key = `${columnStart}:${columnSpan}:${marginsPt}`;
    let known = columns.get(key) ?? { count: 0, ...nothing };
    let widest = nothing;
    for (const [index, block] of cell.content.entries()) {
      // Cells that shall not wrap are measured in full, so what they report is their own width.
      if (!cell.noWrap) {
        // The cheaper bound comes first; estimates by letters are tried after 16 measured blocks.
        // Either may skip a block only if both its widths fit within what is known.
        if (isWithin(mostWidths([block]), known)) continue;
        const rough = known.count >= MEASURED_BLOCKS && letters.widthsOf(block);
        if (rough && isWithin(rough, known)) continue;
      }
      // The path names row, cell and block, so that the same paragraph is identified alike
      // wherever it is measured.
      const own = { ...source, path: [...source.path, rowIndex, cellIndex, index] };
      const widths = widthsOf(block, own);
      widest = widerOf(widest, widths);
      known = { count: known.count + 1, ...widerOf(known, widths) };
    }
    columns.set(key, known);
    return widest;
  };
}

/** No usual font has higher lines, for a size of 1. */
const HIGHEST_LINE = 1.25;

/** Of as few lines as its paragraphs can have. */
function stackedPt(blocks: readonly Block[]): number {
  // Each paragraph counts as one line: at 12 points, with 6 before it, that is 12 * 1.25 + 6 = 21.
  // A nested table adds up the highest cell of each row.
  return sumOf(blocks, (block) => {
    if (block.type === "table")
      return sumOf(block.rows, ({ cells }) => mostOf(cells, ({ content }) => stackedPt(content)));
    if (block.type !== "paragraph") return 0;
    const { runs, defaultFontSize = 0, spaceBefore = 0, spaceAfter = 0 } = block;
    // The largest text run sets the line. Without a size on any run this is 0, and the paragraph's
    // default is used.
    const sizePt = mostOf(runs, (run) => (run.type === "text" ? (run.fontSize ?? 0) : 0));
    return (sizePt || defaultFontSize) * HIGHEST_LINE + spaceBefore + spaceAfter;
  });
}

function widerOf(one: IntrinsicWidths, other: IntrinsicWidths): IntrinsicWidths {
  return {
    minWidthPt: Math.max(one.minWidthPt, other.minWidthPt),
    maxWidthPt: Math.max(one.maxWidthPt, other.maxWidthPt),
  };
}

function isWithin(one: IntrinsicWidths, other: IntrinsicWidths): boolean {
  return (
    one.minWidthPt <= other.minWidthPt + TOLERANCE_PT &&
    one.maxWidthPt <= other.maxWidthPt + TOLERANCE_PT
  );
}
