// Reads .xlsx files.

import { OfficePackage } from "@orvane/parsers/package/office-package";
import { serveSource } from "@orvane/parsers/source/serve-source";
import type { WorkbookLimits } from "@orvane/parsers/xlsx/worksheet-units";
import { XlsxSource } from "@orvane/parsers/xlsx/xlsx-source";
import { packedSource } from "./packed-source.ts";

serveSource("xlsx", async (bytes, limits: WorkbookLimits) => {
  const file = new OfficePackage(bytes, limits);
  await file.inflateMarkup();
  return packedSource(new XlsxSource(file, limits));
});
