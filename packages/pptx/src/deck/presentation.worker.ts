// Reads .pptx files.

import { archiveLimits } from "@orvane/parsers/package/parser-limits";
import { PresentationArchive } from "@orvane/parsers/pptx/presentation-archive";
import { servePresentation } from "./serve-presentation.ts";

servePresentation((bytes, limits) => new PresentationArchive(bytes, ...archiveLimits(limits)));
