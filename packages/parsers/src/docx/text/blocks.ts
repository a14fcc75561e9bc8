// The blocks of a story in their order. Wrappers without a meaning for the page vanish.
// In the body, breaks of pages and columns cut their paragraph in two.

import type { Block } from "@orvane/core/models/word-document";
import type { SectionBreak } from "@orvane/core/models/word-section";
import { child, type XmlElement } from "../../xml/xml-element.ts";
import type { Story } from "../story.ts";
import type { TextCascade } from "../styles/text-cascade.ts";
import { readTables } from "../tables/table.ts";
import { type CarriedContent, hasInk, readParagraph } from "./paragraph.ts";
import { splitAtBreaks } from "./paragraph-breaks.ts";

export interface BodySetting {
  /** The record of a section that ends with a paragraph. */
  readonly endSection: (properties: XmlElement) => SectionBreak;
  /** Whether a paragraph that ends in a page break goes on behind it. */
  readonly keepsMarkBehindBreak: boolean;
}

const wrappers: ReadonlySet<string> = new Set([
  "w:sdt",
  "w:sdtContent",
  "w:customXml",
  "w:smartTag",
  "w:ins",
  "w:del",
  "w:moveFrom",
  "w:moveTo",
]);

/** Paragraphs and tables, and the marks between them. */
export function blockElements(parent: XmlElement): XmlElement[] {
  const found: XmlElement[] = [];
  const collect = (elements: readonly XmlElement[]) => {
    for (const element of elements) {
      if (wrappers.has(element.name)) collect(element.children);
      else found.push(element);
    }
  };
  collect(parent.children);
  return found;
}

const marks: ReadonlySet<string> = new Set([
  "w:bookmarkStart",
  "w:commentRangeStart",
  "w:commentRangeEnd",
]);

/** `body` only for the body itself: nowhere else are there sections and pages to break. */
export function* readBlocks(
  parent: XmlElement,
  story: Story,
  cascade: TextCascade,
  body?: BodySetting,
): Generator<Block> {
  const elements = blockElements(parent);
  let carried: CarriedContent | undefined;
  for (let index = 0; index < elements.length; index++) {
    const element = elements[index];
    if (!element) continue;
    if (marks.has(element.name)) story.marksBetween.push(element);
    if (element.name === "w:tbl") {
      const start = index;
      while (elements[index + 1]?.name === "w:tbl") index++;
      yield* readTables(elements.slice(start, index + 1), story, cascade);
    }
    if (element.name !== "w:p") continue;
    const paragraph = readParagraph(element, story, cascade, carried);
    const section = body && child(child(element, "w:pPr"), "w:sectPr");
    const goesOn = paragraph.isMarkHidden && elements[index + 1]?.name === "w:p" && !section;
    carried = goesOn && hasInk(paragraph.record.runs) ? paragraph : undefined;
    if (carried) continue;
    if (!body) yield paragraph.record;
    else {
      const isLast = index === elements.length - 1 || elements[index + 1]?.name === "w:sectPr";
      yield* splitAtBreaks(paragraph.record, body.keepsMarkBehindBreak || isLast);
    }
    if (section) yield body.endSection(section);
  }
}
