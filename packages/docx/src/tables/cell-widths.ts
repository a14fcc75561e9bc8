// How narrow and how wide the content of a cell can be.

import type { Paragraph } from "@orvane/core/models/word-text";
import type { IntrinsicWidths } from "../blocks/intrinsic-widths.ts";
import type { StorySource } from "../blocks/story-source.ts";
import { mostOf } from "./column-limits.ts";
import { type MeasureCell, tableIntrinsicWidths } from "./table-columns.ts";
import { tableGrid } from "./table-grid.ts";
import type { TableBandWidth } from "./table-place.ts";
import { verticalModeOf } from "./vertical-cells.ts";

export interface ParagraphMeasurer {
  measureParagraph(paragraph: Paragraph, source: StorySource, widthPt: number): IntrinsicWidths;
}

const nothing: IntrinsicWidths = { minWidthPt: 0, maxWidthPt: 0 };

export function measureCells(
  source: StorySource,
  widthPt: number,
  host: ParagraphMeasurer & Omit<TableBandWidth, "widthPt">,
): MeasureCell {
  return ({ cell, rowIndex, cellIndex, mergedInto }) => {
    // Text that stands on its side is as wide as its lines are many.
    if (mergedInto || verticalModeOf(cell)) return nothing;
    const widths = cell.content.map((block, index): IntrinsicWidths => {
      const own = { ...source, path: [...source.path, rowIndex, cellIndex, index] };
      if (block.type === "table") {
        const band = { ...host, widthPt, isNested: true };
        const measureCell = measureCells(own, widthPt, host);
        return tableIntrinsicWidths(block, tableGrid(block), band, measureCell);
      }
      if (block.type !== "paragraph") return nothing;
      const isEmpty = block.runs.length === 0 && !block.numbering;
      return isEmpty ? nothing : host.measureParagraph(block, own, widthPt);
    });
    return {
      minWidthPt: mostOf(widths, ({ minWidthPt }) => minWidthPt),
      maxWidthPt: mostOf(widths, ({ maxWidthPt }) => maxWidthPt),
    };
  };
}
