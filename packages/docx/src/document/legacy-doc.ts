// Viewers that are to show .doc files as well are given this.

import { type OlderSourceOptions, olderSource } from "@orvane/parsers/source/older-source";

export const createLegacyDoc = (options?: OlderSourceOptions) =>
  olderSource(
    "doc",
    "docx",
    () => new Worker(new URL("./doc.worker.ts", import.meta.url), { type: "module" }),
    options,
  );

export const legacyDoc = createLegacyDoc();
