// What lies over the cells of a sheet takes much code to read. It is fetched before a sheet is read
// that may have some, so that readers needn't wait for it.

import { createLazyLoader, loadedModule } from "@orvane/core/lazy-module";
import type { OfficeParts } from "../package/office-package.ts";
import { unlessUnreadable } from "../source/coded-failure.ts";

const reader = createLazyLoader(() => import("./sheet-objects.ts"));

/** Other parts that belong to a sheet are drawn, or say something of what is. */
const undrawn: ReadonlySet<string> = new Set([
  "comments",
  "customProperty",
  "hyperlink",
  "printerSettings",
  "table",
]);

function mayHaveObjects(file: OfficeParts, sheetPart: string): boolean {
  const { all } = file.relationshipsOf(sheetPart);
  return all.some(({ kind, part }) => part !== undefined && !undrawn.has(kind));
}

/** Without a sheet, all is made ready that any may need. */
export async function prepareObjects(file?: OfficeParts, sheetPart = ""): Promise<void> {
  // What is damaged is told of when the sheet is read, which then stands among the others.
  const [isNeeded] = file ? unlessUnreadable(() => [mayHaveObjects(file, sheetPart)]) : [];
  if (isNeeded !== false) await reader.load();
}

export const readObjects: typeof import("./sheet-objects.ts").readObjects = (
  workbook,
  sheetPart,
  ...markup
) =>
  mayHaveObjects(workbook.file, sheetPart)
    ? loadedModule(reader).readObjects(workbook, sheetPart, ...markup)
    : { objects: [] };
