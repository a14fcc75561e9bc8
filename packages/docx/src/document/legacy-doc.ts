// Viewers that are to show .doc files as well are given this.

import { olderSource } from "@orvane/parsers/source/older-source";

export const legacyDoc = olderSource(
  "doc",
  "docx",
  () => new Worker(new URL("./doc.worker.ts", import.meta.url), { type: "module" }),
);
