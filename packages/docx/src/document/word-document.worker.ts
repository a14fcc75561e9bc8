// Reads .docx files.

import { DocumentArchive } from "@orvane/parsers/docx/document-archive";
import { archiveLimits } from "@orvane/parsers/package/parser-limits";
import { serveWordDocument } from "./serve-word-document.ts";

serveWordDocument((bytes, limits) => new DocumentArchive(bytes, ...archiveLimits(limits)));
