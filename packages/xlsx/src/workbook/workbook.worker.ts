// Reads .xlsx files.

import { WorkbookArchive } from "@orvane/parsers/xlsx/workbook-archive";
import { serveWorkbook } from "./serve-workbook.ts";

serveWorkbook((bytes, limits) => {
  const { maxArchiveEntryBytes, maxTotalInflatedBytes, maxArchiveEntries } = limits;
  return new WorkbookArchive(
    bytes,
    BigInt(maxArchiveEntryBytes),
    BigInt(maxTotalInflatedBytes),
    BigInt(maxArchiveEntries),
    limits.internalLimitScale,
  );
});
