// Reads .ppt files.

import { PptParts } from "@orvane/parsers/ppt/ppt-parts";
import { PptxSource } from "@orvane/parsers/pptx/pptx-source";
import { serveSource } from "@orvane/parsers/source/serve-source";

// PptParts is given the limit scale alone, and PptxSource reads the parts it offers.
serveSource(
  "pptx",
  (bytes, limits) => new PptxSource(new PptParts(bytes, limits.internalLimitScale)),
);
