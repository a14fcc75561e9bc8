// Reads .pptx files.

import { PresentationArchive } from "@orvane/parsers/pptx/presentation-archive";
import { servePresentation } from "./serve-presentation.ts";

servePresentation((bytes, limits) => {
  const { maxArchiveEntryBytes, maxTotalInflatedBytes, maxArchiveEntries } = limits;
  return new PresentationArchive(
    bytes,
    BigInt(maxArchiveEntryBytes),
    BigInt(maxTotalInflatedBytes),
    BigInt(maxArchiveEntries),
    limits.internalLimitScale,
  );
});
