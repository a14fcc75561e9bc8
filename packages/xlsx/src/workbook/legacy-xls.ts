// Viewers that are to show .xls files as well are given this.

import { olderSource } from "@orvane/parsers/source/older-source";

export const legacyXls = olderSource(
  "xls",
  "xlsx",
  () => new Worker(new URL("./xls.worker.ts", import.meta.url), { type: "module" }),
);
