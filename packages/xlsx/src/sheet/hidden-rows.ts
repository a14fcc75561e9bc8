import type { OpenSheet } from "./open-sheet.ts";

export interface HiddenRows {
  /** The rows below the headings that a filter is for. */
  readonly filtered?: { readonly shown: number; readonly count: number };
  /** All others that are hidden, among them those of closed groups. */
  readonly hidden: number;
}

/** As far as the sheet has content. */
export function countHiddenRows({ worksheet, rows, firstRow }: OpenSheet): HiddenRows {
  const last = worksheet.rows.at(-1)?.index ?? 0;
  let [shown, count] = [0, 0];
  for (const { startRow, endRow } of worksheet.filteredRanges) {
    const end = Math.min(endRow, last);
    count += Math.max(0, end - startRow);
    shown += rows.countShown(startRow + 1, end);
  }
  const all = Math.max(0, last - firstRow + 1);
  const hidden = all - rows.countShown(firstRow, last) - (count - shown);
  return { ...(count > shown && { filtered: { shown, count } }), hidden };
}
