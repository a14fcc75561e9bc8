import type { TableRow } from "./word-tables.ts";
import type { Revision } from "./word-text.ts";

/** What a change does to text. Moved text is deleted in one place and inserted in another. */
export type TextChange = "insertion" | "deletion";

/** What such a change took away is there only while changes are shown. */
export function isDeletion(revision: Pick<Revision, "kind"> | undefined): boolean {
  return revision?.kind === "deletion" || revision?.kind === "moveFrom";
}

/** Either as a whole, or cell by cell. */
export function isDeletedRow({ revision, cells }: TableRow): boolean {
  return (
    isDeletion(revision) || (cells.length > 0 && cells.every((cell) => isDeletion(cell.revision)))
  );
}
