// Reads .xls files.

import { serveSource } from "@orvane/parsers/source/serve-source";
import { XlsSource } from "@orvane/parsers/xls/xls-source";
import type { WorkbookLimits } from "@orvane/parsers/xlsx/worksheet-units";

serveSource("xlsx", (bytes, limits: WorkbookLimits) => new XlsSource(bytes, limits));
