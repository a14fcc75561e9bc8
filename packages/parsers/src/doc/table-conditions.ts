// What a table style says about the text of some of its cells: of the first row, of every
// second one, and so on. It stands among the other modifiers, with modifiers of its own.

import { element } from "../xml/build-element.ts";
import type { XmlElement } from "../xml/xml-element.ts";
import { readModifiers } from "./modifiers.ts";
import { readParagraph } from "./paragraph-markup.ts";
import { type NameLists, readRun } from "./run-markup.ts";

const RUN_CONDITION = 0xca85;
const PARAGRAPH_CONDITION = 0xc666;
const places = [
  ...["firstRow", "lastRow", "firstCol", "lastCol", "band1Vert", "band2Vert", "band1Horz"],
  ...["band2Horz", "neCell", "nwCell", "seCell", "swCell"],
];

/** The `w:tblStylePr` of a style. */
export function tableConditions(
  paragraph: Uint8Array | undefined,
  run: Uint8Array | undefined,
  names: NameLists,
): XmlElement[] {
  const paragraphs = conditionsIn(paragraph, PARAGRAPH_CONDITION);
  const runs = conditionsIn(run, RUN_CONDITION);
  return places.flatMap((place, index) => {
    const [ofParagraph, ofRun] = [paragraphs.get(index), runs.get(index)];
    if (!ofParagraph && !ofRun) return [];
    return element("w:tblStylePr", { "w:type": place }, [
      ofParagraph && element("w:pPr", {}, readParagraph(ofParagraph).properties),
      ofRun && readRun(ofRun, names, () => false).look,
    ]);
  });
}

function conditionsIn(
  bytes: Uint8Array | undefined,
  wanted: number,
): ReadonlyMap<number, Uint8Array> {
  const found = new Map<number, Uint8Array>();
  for (const { code, value } of readModifiers(bytes ?? new Uint8Array())) {
    if (code === wanted) found.set(Math.log2(value.word(0)), value.bytes.subarray(2));
  }
  return found;
}
