// Reads .xls files.

import { serveSource } from "@orvane/parsers/source/serve-source";
import { XlsSource } from "@orvane/parsers/xls/xls-source";
import type { WorkbookLimits } from "@orvane/parsers/xlsx/worksheet-units";
import { packedSource } from "./packed-source.ts";

// Served as "xlsx" too, since the page gets the same workbook model and packed units from both.
serveSource("xlsx", (bytes, limits: WorkbookLimits) => packedSource(new XlsSource(bytes, limits)));
