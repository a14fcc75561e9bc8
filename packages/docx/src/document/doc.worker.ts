// Reads .doc files.

import { DocSource } from "@orvane/parsers/doc/doc-source";
import { serveSource } from "@orvane/parsers/source/serve-source";

serveSource("docx", (bytes, limits) => new DocSource(bytes, limits));
