// Which fonts the text of a document asks for. One font may come up many times.

import type { DocModel } from "@orvane/core/models/word-document";
import {
  type FontDemandEntry,
  noteSeparatorFontDemand,
  paragraphFontDemand,
} from "../text/segments/font-demand.ts";
import { visitParagraphs } from "./walk-document.ts";

export function documentFontDemand(document: DocModel): readonly FontDemandEntry[] {
  const demand: FontDemandEntry[] = [];
  // Paragraph text comes first; a run with a text path then adds its string with its single font
  // family.
  visitParagraphs(document, (paragraph) => {
    for (const entry of paragraphFontDemand(paragraph)) demand.push(entry);
    for (const run of paragraph.runs) {
      if (run.type !== "shape" || !run.textPath) continue;
      const { string: text, fontFamily, bold = false, italic = false } = run.textPath;
      demand.push({ text, fontFamilies: [fontFamily], bold, italic });
    }
  });
  // The fonts of note separators are asked for whether or not the body has notes, and missing
  // settings count as an empty object.
  return [...demand, ...noteSeparatorFontDemand(document.__noteLayoutSettings ?? {})];
}
