// What can be read of a document whose layout may fail before its end: the units that have
// come are there to be searched and copied all the same.

import type { DocumentFormat, FormatTypes, ShownDocument } from "./document-format.ts";

/** Whether no more units will come. */
export function hasEnded({ layoutComplete, layoutFailure }: ShownDocument): boolean {
  return layoutComplete || layoutFailure !== undefined;
}

/** A failed layout is told by the document's publications. */
export async function whenEnded(document: ShownDocument): Promise<void> {
  if (hasEnded(document)) return;
  try {
    await document.waitUntilLayoutComplete();
  } catch (error) {
    if (!document.layoutFailure) throw error;
  }
}

/** A unit that will not come has no text. */
export async function readUnitRuns<Types extends FormatTypes>(
  format: DocumentFormat<Types>,
  document: Types["document"],
  unit: number,
  width: number,
): Promise<readonly Types["run"][]> {
  if (format.contentOf(document, unit) instanceof Error) return [];
  return format.collectRuns(document, unit, width);
}
