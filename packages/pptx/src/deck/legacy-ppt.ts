// For viewers that are to show .ppt files as well.

import { olderSource } from "@orvane/parsers/source/older-source";

export const legacyPpt = olderSource(
  "ppt",
  "pptx",
  () => new Worker(new URL("./ppt.worker.ts", import.meta.url), { type: "module" }),
);
