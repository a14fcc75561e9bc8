// Reads .docx files.

import { DocumentArchive } from "@orvane/parsers/docx/document-archive";
import { serveWordDocument } from "./serve-word-document.ts";

serveWordDocument((bytes, limits) => {
  const { maxArchiveEntryBytes, maxTotalInflatedBytes, maxArchiveEntries } = limits;
  return new DocumentArchive(
    bytes,
    BigInt(maxArchiveEntryBytes),
    BigInt(maxTotalInflatedBytes),
    BigInt(maxArchiveEntries),
    limits.internalLimitScale,
  );
});
