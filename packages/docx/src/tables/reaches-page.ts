import type { Block } from "@orvane/core/models/word-document";
import type { Table } from "@orvane/core/models/word-tables";

const known = new WeakMap<Table, boolean>();

/** Something in its cells may ask for a place on the page: the cells hang on where that is. */
export function reachesPage(table: Table): boolean {
  const before = known.get(table);
  if (before !== undefined) return before;
  const found = table.rows.some(({ cells }) =>
    cells.some(({ content }) => content.some(mayStandOnPage)),
  );
  known.set(table, found);
  return found;
}

function mayStandOnPage(block: Block): boolean {
  if (block.type === "table") return block.tblpPr !== undefined || reachesPage(block);
  return (
    block.type === "paragraph" &&
    block.runs.some((run) => "__anchorAcquisition" in run && run.__anchorAcquisition !== undefined)
  );
}
