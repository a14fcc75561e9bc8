// Reads .xlsx files.

import { OfficePackage } from "@orvane/parsers/package/office-package";
import { serveSource } from "@orvane/parsers/source/serve-source";
import { prepareObjects } from "@orvane/parsers/xlsx/late-objects";
import type { WorkbookLimits } from "@orvane/parsers/xlsx/worksheet-units";
import { XlsxSource } from "@orvane/parsers/xlsx/xlsx-source";
import { packedSource } from "./packed-source.ts";

/** A worker without a file after so long was started ahead, and has time for what few files need. */
const WAITING_MS = 1000;

const waiting = setTimeout(() => {
  prepareObjects().catch((error) => console.warn("[ooxml] a worker is not made ready:", error));
}, WAITING_MS);

serveSource("xlsx", async (bytes, limits: WorkbookLimits) => {
  clearTimeout(waiting);
  const file = await OfficePackage.open(bytes, limits);
  return packedSource(new XlsxSource(file, limits));
});
