// A record of a few bytes saves a whole context, and nothing in the formats bounds
// how deep they lie. A file that does nothing else would fill the memory.

import { OoxmlDecodedImageLimitError } from "../errors/coded-errors.ts";

const deepest = 131_072;

export function checkSavedContexts(depth: number): void {
  if (depth > deepest) {
    throw new OoxmlDecodedImageLimitError("metafile-record-polygons", deepest, depth);
  }
}
