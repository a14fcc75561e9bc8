// The text that opens a row decides where the row stands: on the page of the next one, or on a
// page that it begins.

import type { Table, TableRow } from "@orvane/core/models/word-tables";
import type { Paragraph } from "@orvane/core/models/word-text";

export function keepsWithNext(row: TableRow | undefined): boolean {
  return openingOf(row)?.keepNext === true;
}

export function startsPage(row: TableRow | undefined): boolean {
  return openingOf(row)?.pageBreakBefore === true;
}

function openingOf(row: TableRow | undefined): Paragraph | undefined {
  const opening = row?.cells[0]?.content[0];
  return opening?.type === "paragraph" ? opening : undefined;
}

/** The first of the last rows, which are kept with what follows the table. */
export function keptEndOf({ rows }: Table): number {
  return 1 + rows.findLastIndex((row) => !keepsWithNext(row));
}
