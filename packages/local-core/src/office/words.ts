// The words of office documents, for those who can't open them. The parsers are large, and
// come only once somebody attaches such a file.

import type { SheetCell, WorkbookModel, WorksheetUnit } from "@orvane/core/models/workbook";
import { archiveLimits } from "@orvane/parsers/package/parser-limits";
import { DOCUMENT_TYPE } from "./document.ts";
import { SLIDES_TYPE } from "./slides.ts";
import { columnName, WORKBOOK_TYPE } from "./workbook.ts";

/** Whoever waits for the core waits for this, too. */
const MOST_BYTES = 4 * 1024 * 1024;
const limits = archiveLimits({
  maxArchiveEntryBytes: MOST_BYTES * 8,
  maxTotalInflatedBytes: MOST_BYTES * 16,
  maxArchiveEntries: 2000,
  internalLimitScale: 1,
});

/** As Markdown; undefined for other files, and for those that can't be read. */
export async function wordsOfOffice(
  mimeType: string,
  bytes: Uint8Array,
  mostCharacters: number,
): Promise<string | undefined> {
  if (bytes.length > MOST_BYTES) return undefined;
  try {
    switch (mimeType) {
      case DOCUMENT_TYPE: {
        const { DocumentArchive } = await import("@orvane/parsers/docx/document-archive");
        return new DocumentArchive(bytes, ...limits).to_markdown();
      }
      case SLIDES_TYPE: {
        const { PresentationArchive } = await import("@orvane/parsers/pptx/presentation-archive");
        return new PresentationArchive(bytes, ...limits).to_markdown();
      }
      case WORKBOOK_TYPE:
        return await sheetsOf(bytes, mostCharacters);
      default:
        return undefined;
    }
  } catch {
    // It may be damaged, or larger than it seems.
    return undefined;
  }
}

async function sheetsOf(bytes: Uint8Array, mostCharacters: number): Promise<string> {
  const { WorkbookArchive } = await import("@orvane/parsers/xlsx/workbook-archive");
  const archive = new WorkbookArchive(bytes, ...limits);
  const read = <Record>(piece: Uint8Array) =>
    JSON.parse(Buffer.from(piece).toString("utf8")) as Record;
  const { workbook, sharedStrings } = read<WorkbookModel>(archive.parse());
  let text = "";
  for (const [index, { name }] of workbook.sheets.entries()) {
    if (text.length > mostCharacters) break;
    text += `## ${name}\n\n`;
    archive.open_sheet_cursor(index, name);
    while (!archive.sheet_cursor_pull_finished() && text.length <= mostCharacters) {
      const unit = read<WorksheetUnit>(archive.pull_sheet_cursor(128));
      if (unit.kind !== "rows") continue;
      for (const { cells } of unit.rows) text += `${lineOf(cells, sharedStrings)}\n`;
    }
    archive.close_sheet_cursor();
    text += "\n";
  }
  return text;
}

type Strings = WorkbookModel["sharedStrings"];

/** As in "A1: Tree; B1: 3". */
function lineOf(cells: readonly SheetCell[], strings: Strings): string {
  return cells
    .flatMap((cell) => {
      const value = shownIn(cell, strings);
      return value === "" ? [] : [`${columnName(cell.col - 1)}${cell.row}: ${value}`];
    })
    .join("; ");
}

function shownIn({ value }: SheetCell, strings: Strings): string {
  switch (value.type) {
    case "text":
      return value.text;
    case "shared":
      return strings[value.si]?.text ?? "";
    case "number":
      return String(value.number);
    case "boolean":
      return String(value.boolean);
    case "error":
      return value.error;
    case "empty":
      return "";
  }
}
