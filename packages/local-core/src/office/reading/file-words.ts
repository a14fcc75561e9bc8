// The words of documents, piece by piece, for those who can't open them. The parsers are
// large: each comes only for a file of its kind.

import { errorCode } from "@orvane/core/errors/coded-errors";
import type { OfficeParts } from "@orvane/parsers/package/office-package";
import { type OfficeFormat, officeFormatOfEnding } from "@orvane/protocol/office-endings";
import { DOCUMENT_TYPE, SLIDES_TYPE, WORKBOOK_TYPE } from "../office-types.ts";

export type DocumentKind = "text" | "slides" | "sheets" | "pdf";

/**
 * Older and newer types share a kind, since the type only picks the family. How the bytes are
 * really stored is found out when they are opened.
 */
const kinds: Readonly<Record<string, DocumentKind>> = {
  [DOCUMENT_TYPE]: "text",
  "application/msword": "text",
  [SLIDES_TYPE]: "slides",
  "application/vnd.ms-powerpoint": "slides",
  [WORKBOOK_TYPE]: "sheets",
  "application/vnd.ms-excel": "sheets",
  "application/pdf": "pdf",
};

/**
 * `satisfies` makes the compiler complain when OfficeFormat gains a member that has no kind here.
 */
const kindsOfFormats = {
  docx: "text",
  xlsx: "sheets",
  pptx: "slides",
} as const satisfies Readonly<Record<OfficeFormat, DocumentKind>>;

/** Where the type says nothing, the name does. */
export function documentKindOf(mimeType: string, name: string): DocumentKind | undefined {
  // "Report.DOCX" gives "docx"; a name without an ending gives an empty string, which matches none
  // of the endings tested here.
  const ending = /\.(\w+)$/.exec(name)?.[1]?.toLowerCase() ?? "";
  // Where a spreadsheet program is installed, tables of plain text go by its type.
  if (/^(?:csv|tsv|txt)$/.test(ending)) return undefined;
  // Asks for own keys only, so that a type such as "constructor" doesn't find what every object
  // inherits.
  if (Object.hasOwn(kinds, mimeType)) return kinds[mimeType];
  if (ending === "pdf") return "pdf";
  const format = officeFormatOfEnding(ending);
  return format && kindsOfFormats[format];
}

/** Nobody here knows the file's password. */
export class ProtectedFile extends Error {}

const MEBIBYTE = 1024 * 1024;
/**
 * The sizes count bytes after unpacking, because a small archive can grow enormously. Packages and
 * both kinds of workbook get the whole set; DocParts and PptParts get only the scale.
 */
const limits = {
  maxArchiveEntryBytes: 64 * MEBIBYTE,
  maxTotalInflatedBytes: 128 * MEBIBYTE,
  maxArchiveEntries: 4000,
  internalLimitScale: 1,
};

/** The words come as Markdown. */
export async function* fileWords(kind: DocumentKind, file: Uint8Array): AsyncGenerator<string> {
  // PDFs leave here, before the steps that concern Office files: neither the check for the oldest
  // formats nor the unlocking below is run on them.
  if (kind === "pdf") {
    const { pdfWords } = await import("./pdf-words.ts");
    yield* pdfWords(file);
    return;
  }
  const { refuseOldest } = await import("@orvane/parsers/compound/oldest-formats");
  // Comes before the unlocking and opening, so a file refused here is never handed to the parsers
  // further down.
  refuseOldest(file);
  const bytes = await withoutProtection(file);
  switch (kind) {
    case "text": {
      const { writeMarkdown } = await import("@orvane/parsers/docx/markdown");
      const { prepareReaders } = await import("@orvane/parsers/docx/late-readers");
      await prepareReaders(() => import("@orvane/parsers/docx/drawings/drawing-runs"));
      // The file is opened as a whole before the first piece comes, but pieces are passed on one
      // at a time. A caller that leaves its loop early, as `read` in office-program.ts does, ends
      // the writer too.
      yield* writeMarkdown(await openParts(bytes));
      return;
    }
    case "slides": {
      const { PptxSource } = await import("@orvane/parsers/pptx/pptx-source");
      const { writeMarkdown } = await import("@orvane/parsers/pptx/markdown");
      yield* writeMarkdown(new PptxSource(await openParts(bytes)));
      return;
    }
    case "sheets": {
      const { sheetWords } = await import("./sheet-words.ts");
      yield* sheetWords(await openWorkbook(bytes));
    }
  }
}

/** Many protected files open for everybody: only their structure must stay as it is. */
async function withoutProtection(file: Uint8Array): Promise<Uint8Array> {
  const { CompoundFile } = await import("@orvane/parsers/compound/compound-file");
  const compound = CompoundFile.open(file);
  // Packages that are plain zips aren't compound files and go on unchanged. Those encrypted with a
  // password are wrapped in a compound file, as are the older binary formats, so only these need
  // the question below.
  if (!compound) return file;
  const { isProtected } = await import("@orvane/parsers/protection/is-protected");
  if (!isProtected(compound)) return file;
  const { unlock } = await import("@orvane/parsers/protection/unlock");
  try {
    return unlock(file, undefined);
  } catch (cause) {
    // Only this code means that a password is missing. Other errors go on as they are, because
    // ProtectedFile makes `causeOf` in office-program.ts answer "protected", and the user is then
    // told to save the file without a password.
    if (errorCode(cause) !== "encrypted") throw cause;
    throw new ProtectedFile("The file has a password", { cause });
  }
}

/** Its content tells how a file is stored: many are named wrongly. */
async function openParts(bytes: Uint8Array): Promise<OfficeParts> {
  // Charts are prepared from the opened parts, and before these are returned, so no writer starts
  // without them.
  const parts = await openStored(bytes);
  const { prepareCharts } = await import("@orvane/parsers/chart/late-charts");
  await prepareCharts(parts);
  return parts;
}

async function openStored(bytes: Uint8Array): Promise<OfficeParts> {
  const { CompoundFile } = await import("@orvane/parsers/compound/compound-file");
  const { olderFormatOf } = await import("@orvane/parsers/compound/older-format");
  const compound = CompoundFile.open(bytes);
  // Without a compound file the value is falsy and matches no case, so zips reach the default.
  // That is also why `compound!` holds under "doc". A compound file of some other format ends up
  // at the default as well.
  switch (compound && olderFormatOf(compound)) {
    case "doc": {
      const { DocParts } = await import("@orvane/parsers/doc/doc-parts");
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

async function openPackage(bytes: Uint8Array) {
  const { OfficePackage } = await import("@orvane/parsers/package/office-package");
  return new OfficePackage(bytes, limits);
}

async function openWorkbook(bytes: Uint8Array) {
  const { CompoundFile } = await import("@orvane/parsers/compound/compound-file");
  const { prepareCharts } = await import("@orvane/parsers/chart/late-charts");
  // Any compound file counts as an older workbook here, without asking for its exact format. It
  // has no package of parts, so the charts are prepared with an empty object.
  if (CompoundFile.open(bytes)) {
    await prepareCharts({});
    const { XlsSource } = await import("@orvane/parsers/xls/xls-source");
    return new XlsSource(bytes, limits, true);
  }
  const { XlsxSource } = await import("@orvane/parsers/xlsx/xlsx-source");
  const { prepareObjects } = await import("@orvane/parsers/xlsx/late-objects");
  const file = await openPackage(bytes);
  // Neither preparation depends on the other, so they load side by side; both have to be finished
  // before the source is made.
  await Promise.all([prepareCharts(file), prepareObjects()]);
  return new XlsxSource(file, limits);
}
