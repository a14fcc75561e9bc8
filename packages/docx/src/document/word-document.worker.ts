// Reads .docx files.

import { DocxSource } from "@orvane/parsers/docx/docx-source";
import { OfficePackage } from "@orvane/parsers/package/office-package";
import { serveSource } from "@orvane/parsers/source/serve-source";

serveSource("docx", (bytes, limits) => new DocxSource(new OfficePackage(bytes, limits)));
