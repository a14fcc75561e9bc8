// Which fonts the text of a document asks for, as long as someone wants to know: the walk
// stops where its reader does. One font may come up many times.

import type { DocModel } from "@orvane/core/models/word-document";
import {
  type FontDemandEntry,
  noteSeparatorFontDemand,
  paragraphFontDemand,
} from "../text/font-demand.ts";
import { walkParagraphs } from "./walk-document.ts";

export function* documentFontDemand(document: DocModel): Generator<FontDemandEntry, void> {
  for (const [paragraph] of walkParagraphs(document)) {
    yield* paragraphFontDemand(paragraph);
    for (const run of paragraph.runs) {
      if (run.type !== "shape" || !run.textPath) continue;
      const { string: text, fontFamily, bold = false, italic = false } = run.textPath;
      yield { text, fontFamilies: [fontFamily], bold, italic };
    }
  }
  yield* noteSeparatorFontDemand(document.__noteLayoutSettings ?? {});
}
