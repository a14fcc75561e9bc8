// How narrow and how wide the content of a cell can be.

import type { Paragraph } from "@orvane/core/models/word-text";
import type { IntrinsicWidths } from "../blocks/intrinsic-widths.ts";
import type { StorySource } from "../blocks/story-source.ts";
import { finish } from "../flow/steps.ts";
import { mostOf } from "./column-limits.ts";
import { LetterWidths } from "./letter-widths.ts";
import { type MeasureCell, tableIntrinsicWidths } from "./table-columns.ts";
import { tableGrid } from "./table-grid.ts";
import type { TableBandWidth } from "./table-place.ts";
import { verticalModeOf } from "./vertical-cells.ts";

export interface ParagraphMeasurer {
  measureParagraph(paragraph: Paragraph, source: StorySource, widthPt: number): IntrinsicWidths;
}

/** Of cells of one column with the same margins. */
interface WidestCells extends IntrinsicWidths {
  readonly count: number;
}

/** Letters are worth measuring in long tables only. */
const MEASURED_CELLS = 16;
const TOLERANCE_PT = 0.01;
/** Longer than any line. */
const ENDLESS_PT = 1e6;

const nothing: IntrinsicWidths = { minWidthPt: 0, maxWidthPt: 0 };

export function measureCells(
  source: StorySource,
  widthPt: number,
  host: ParagraphMeasurer & Omit<TableBandWidth, "widthPt">,
): MeasureCell {
  const columns = new Map<string, WidestCells>();
  const letters = new LetterWidths(
    (paragraph) => host.measureParagraph(paragraph, source, ENDLESS_PT).maxWidthPt,
  );
  return ({ cell, rowIndex, cellIndex, columnStart, columnSpan, mergedInto }, marginsPt) => {
    // Text that stands on its side is as wide as its lines are many.
    if (mergedInto || verticalModeOf(cell)) return nothing;
    const key = `${columnStart}:${columnSpan}:${marginsPt}`;
    const known = columns.get(key) ?? { count: 0, ...nothing };
    if (known.count >= MEASURED_CELLS && !cell.noWrap) {
      const rough = letters.widthsOf(cell.content);
      if (rough && isWithin(rough, known)) return nothing;
    }
    const widths = cell.content.map((block, index): IntrinsicWidths => {
      const own = { ...source, path: [...source.path, rowIndex, cellIndex, index] };
      if (block.type === "table") {
        const band = { ...host, widthPt, isNested: true };
        const measureCell = measureCells(own, widthPt, host);
        return tableIntrinsicWidths(block, finish(tableGrid(block)), band, measureCell);
      }
      if (block.type !== "paragraph") return nothing;
      const isEmpty = block.runs.length === 0 && !block.numbering;
      return isEmpty ? nothing : host.measureParagraph(block, own, widthPt);
    });
    const minWidthPt = mostOf(widths, (one) => one.minWidthPt);
    const maxWidthPt = mostOf(widths, (one) => one.maxWidthPt);
    columns.set(key, {
      count: known.count + 1,
      minWidthPt: Math.max(known.minWidthPt, minWidthPt),
      maxWidthPt: Math.max(known.maxWidthPt, maxWidthPt),
    });
    return { minWidthPt, maxWidthPt };
  };
}

function isWithin(one: IntrinsicWidths, other: IntrinsicWidths): boolean {
  return (
    one.minWidthPt <= other.minWidthPt + TOLERANCE_PT &&
    one.maxWidthPt <= other.maxWidthPt + TOLERANCE_PT
  );
}
