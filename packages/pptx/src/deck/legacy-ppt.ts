// Viewers that are to show .ppt files as well are given this.

import { type OlderSourceOptions, olderSource } from "@orvane/parsers/source/older-source";

export const createLegacyPpt = (options?: OlderSourceOptions) =>
  olderSource(
    "ppt",
    "pptx",
    () => new Worker(new URL("./ppt.worker.ts", import.meta.url), { type: "module" }),
    options,
  );

export const legacyPpt = createLegacyPpt();
