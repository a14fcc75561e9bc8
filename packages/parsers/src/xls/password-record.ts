// Whether a workbook is protected can be told from its first records.

import type { CompoundFile } from "../compound/compound-file.ts";
import { recordType, type XlsRecord, xlsRecords } from "./xls-records.ts";

/** The newer edition, and the older one, which may stand beside it. */
export const workbookStreams = ["Workbook", "Book"] as const;

const START_BYTES = 65_536;

export function isWorkbookProtected(file: CompoundFile): boolean {
  return workbookStreams.some((name) => {
    const start = file.read(name, START_BYTES);
    return start !== undefined && passwordRecord(start) !== undefined;
  });
}

export function passwordRecord(stream: Uint8Array): XlsRecord | undefined {
  for (const record of xlsRecords(stream)) {
    if (record.type === recordType.filePassword) return record;
    if (record.type === recordType.end || record.type === recordType.font) return undefined;
  }
  return undefined;
}
