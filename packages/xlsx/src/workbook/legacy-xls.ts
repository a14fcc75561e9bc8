// Viewers that are to show .xls files as well are given this.

import { type OlderSourceOptions, olderSource } from "@orvane/parsers/source/older-source";

export const createLegacyXls = (options?: OlderSourceOptions) =>
  olderSource(
    "xls",
    "xlsx",
    () => new Worker(new URL("./xls.worker.ts", import.meta.url), { type: "module" }),
    options,
  );

export const legacyXls = createLegacyXls();
