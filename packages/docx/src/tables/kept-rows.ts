import type { Table, TableRow } from "@orvane/core/models/word-tables";

/** The text that opens a row decides whether the row stays with the next one. */
export function keepsWithNext(row: TableRow | undefined): boolean {
  const opening = row?.cells[0]?.content[0];
  return opening?.type === "paragraph" && opening.keepNext === true;
}

/** The first of the last rows, which are kept with what follows the table. */
export function keptEndOf({ rows }: Table): number {
  return 1 + rows.findLastIndex((row) => !keepsWithNext(row));
}
