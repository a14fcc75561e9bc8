// Reads .pptx files.

import { OfficePackage } from "@orvane/parsers/package/office-package";
import { PptxSource } from "@orvane/parsers/pptx/pptx-source";
import { serveSource } from "@orvane/parsers/source/serve-source";

// OfficePackage takes the whole limits object, and PptxSource reads the deck from that package.
serveSource("pptx", (bytes, limits) => new PptxSource(new OfficePackage(bytes, limits)));
