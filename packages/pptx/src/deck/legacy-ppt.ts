// Viewers that are to show .ppt files as well are given this.

import { olderSource } from "@orvane/parsers/source/older-source";

export const legacyPpt = olderSource(
  "ppt",
  "pptx",
  () => new Worker(new URL("./ppt.worker.ts", import.meta.url), { type: "module" }),
);
