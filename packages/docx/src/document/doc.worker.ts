// This worker opens .doc files.

import { DocSource } from "@orvane/parsers/doc/doc-source";
import { prepareReaders } from "@orvane/parsers/docx/late-readers";
import { loadShapes } from "../anchors/late-shapes.ts";
import { serveWordDocument } from "./serve-word-document.ts";

// The readers are awaited before the source is made, so no document is opened without them.
serveWordDocument(async (bytes, limits) => {
  await prepareReaders(loadShapes);
  return new DocSource(bytes, limits);
});
