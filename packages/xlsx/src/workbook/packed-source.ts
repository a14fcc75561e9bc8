// Sheets on their way to the page. Most of a large one are numbers and shared texts, which are
// packed before they leave: as they are, they would take the page's memory and time several times.

import type { WorkbookModel, WorksheetUnit } from "@orvane/core/models/workbook";
import type { DocumentSource } from "@orvane/parsers/source/document-source";
import { type PackedRecord, recordOf } from "../sheet/packed-rows.ts";

/** Readers of other formats may send their rows as they are. */
export type SentUnit = WorksheetUnit | { readonly kind: "packed"; readonly packed: PackedRecord };

export function packedSource(
  source: DocumentSource<WorkbookModel, number, WorksheetUnit>,
): DocumentSource<WorkbookModel, number, SentUnit> {
  return {
    file: source.file,
    readFrame: () => source.readFrame(),
    prepareReading: (sheet) => source.prepareReading?.(sheet),
    *readPieces(sheet) {
      for (const unit of source.readPieces(sheet))
        yield unit.kind === "rows" ? { kind: "packed", packed: recordOf(unit.rows) } : unit;
    },
  };
}
