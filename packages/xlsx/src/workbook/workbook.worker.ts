// Reads .xlsx files.

import { archiveLimits } from "@orvane/parsers/package/parser-limits";
import { WorkbookArchive } from "@orvane/parsers/xlsx/workbook-archive";
import { serveWorkbook } from "./serve-workbook.ts";

serveWorkbook((bytes, limits) => new WorkbookArchive(bytes, ...archiveLimits(limits)));
