// The words of office documents, for those who can't open them. The parsers are large, and
// come only once somebody attaches such a file.

import type { SheetCell, WorkbookModel } from "@orvane/core/models/workbook";
import type { OfficePackage, OfficeParts } from "@orvane/parsers/package/office-package";
import { DOCUMENT_TYPE } from "./document.ts";
import { SLIDES_TYPE } from "./slides.ts";
import { columnName, WORKBOOK_TYPE } from "./workbook.ts";

/**
 * The older types share their branches with the newer ones, because the content decides which
 * parser opens a file.
 */
const OLDER_DOCUMENT_TYPE = "application/msword";
const OLDER_SLIDES_TYPE = "application/vnd.ms-powerpoint";
const OLDER_WORKBOOK_TYPE = "application/vnd.ms-excel";
/** Whoever waits for the core waits for this, too. */
const MOST_BYTES = 4 * 1024 * 1024;
/**
 * A small archive can unfold to much more: one entry may reach 32 MiB, and all together 64 MiB.
 */
const limits = {
  maxArchiveEntryBytes: MOST_BYTES * 8,
  maxTotalInflatedBytes: MOST_BYTES * 16,
  maxArchiveEntries: 2000,
  internalLimitScale: 1,
};

/** As Markdown; undefined for other files, and for those that can't be read. */
export async function wordsOfOffice(
  mimeType: string,
  bytes: Uint8Array,
  mostCharacters: number,
): Promise<string | undefined> {
  // Checked before a parser is loaded.
  if (bytes.length > MOST_BYTES) return undefined;
  try {
    switch (mimeType) {
      case DOCUMENT_TYPE:
      case OLDER_DOCUMENT_TYPE: {
        const { DocxSource } = await import("@orvane/parsers/docx/docx-source");
        // The text is whole here, as it is for slides; mostCharacters is heeded only for
        // workbooks.
        return [...new DocxSource(await open(bytes)).writeMarkdown()].join("\n\n");
      }
      case SLIDES_TYPE:
      case OLDER_SLIDES_TYPE: {
        const { PptxSource } = await import("@orvane/parsers/pptx/pptx-source");
        return [...new PptxSource(await open(bytes)).writeMarkdown()].join("\n\n");
      }
      case WORKBOOK_TYPE:
      case OLDER_WORKBOOK_TYPE:
        // The await matters: without it, a failure in sheetsOf would pass by the catch below and
        // reach the caller.
        return await sheetsOf(bytes, mostCharacters);
      default:
        return undefined;
    }
  } catch {
    // It may be damaged, or larger than it seems.
    return undefined;
  }
}

/** Its content tells how a file is stored: many are named wrongly. */
async function open(bytes: Uint8Array): Promise<OfficeParts> {
  const { CompoundFile } = await import("@orvane/parsers/compound/compound-file");
  const { olderFormatOf } = await import("@orvane/parsers/compound/older-format");
  const compound = CompoundFile.open(bytes);
  // Anything but an older document or presentation goes on as a package, including what is no
  // compound file at all.
  switch (compound && olderFormatOf(compound)) {
    case "doc": {
      const { DocParts } = await import("@orvane/parsers/doc/doc-parts");
      // "doc" can only come from olderFormatOf, so there is a compound file here.
      return new DocParts(compound!, limits.internalLimitScale);
    }
    case "ppt": {
      const { PptParts } = await import("@orvane/parsers/ppt/ppt-parts");
      return new PptParts(bytes, limits.internalLimitScale);
    }
    default:
      return openPackage(bytes);
  }
}

async function openPackage(bytes: Uint8Array): Promise<OfficePackage> {
  // The import at the top is of the type alone; the class itself is loaded here.
  const { OfficePackage } = await import("@orvane/parsers/package/office-package");
  return new OfficePackage(bytes, limits);
}

async function openWorkbook(bytes: Uint8Array) {
  const { CompoundFile } = await import("@orvane/parsers/compound/compound-file");
  // Each compound file is taken for an older workbook, without a look at its format.
  if (CompoundFile.open(bytes)) {
    const { XlsSource } = await import("@orvane/parsers/xls/xls-source");
    return new XlsSource(bytes, limits);
  }
  const { XlsxSource } = await import("@orvane/parsers/xlsx/xlsx-source");
  return new XlsxSource(await openPackage(bytes), limits);
}

/**
 * The limit is checked before each sheet and each piece, never within one. The text may therefore
 * end up longer than mostCharacters, but no row is cut.
 */
async function sheetsOf(bytes: Uint8Array, mostCharacters: number): Promise<string> {
  const source = await openWorkbook(bytes);
  const { workbook, sharedStrings } = source.readFrame();
  let text = "";
  for (const [index, { name }] of workbook.sheets.entries()) {
    if (text.length > mostCharacters) break;
    text += `## ${name}\n\n`;
    for (const unit of source.readPieces(index)) {
      if (text.length > mostCharacters) break;
      // Pieces of other kinds hold no rows to tell.
      if (unit.kind !== "rows") continue;
      for (const { cells } of unit.rows) text += `${lineOf(cells, sharedStrings)}\n`;
    }
    text += "\n";
  }
  return text;
}

type Strings = WorkbookModel["sharedStrings"];

/** As in "A1: Tree; B1: 3". */
function lineOf(cells: readonly SheetCell[], strings: Strings): string {
  // Empty cells are left out, so each value carries its address. Columns count from 1 in a cell
  // but from 0 in columnName: column 27 asks for 26 and gives "AA". A row of empty cells gives an
  // empty line.
  return cells
    .flatMap((cell) => {
      const value = shownIn(cell, strings);
      return value === "" ? [] : [`${columnName(cell.col - 1)}${cell.row}: ${value}`];
    })
    .join("; ");
}

/**
 * Values appear bare, without the number format of their cell. For a formula, its result is told.
 */
function shownIn({ value }: SheetCell, strings: Strings): string {
  switch (value.type) {
    case "text":
      return value.text;
    case "shared":
      // A cell of this type holds an index into the shared strings. One that points to nothing
      // counts as empty.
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
