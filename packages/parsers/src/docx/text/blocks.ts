// The blocks of a story in their order. Wrappers without a meaning for the page vanish.
// In the body, breaks of pages and columns cut their paragraph in two.

import { isDeletedRow } from "@orvane/core/models/deleted-revision";
import type { Block, PageBreak } from "@orvane/core/models/word-document";
import type { SectionBreak } from "@orvane/core/models/word-section";
import { child, type XmlElement } from "../../xml/xml-element.ts";
import type { DocumentFile } from "../document-file.ts";
import type { OpenText } from "../lists/open-text.ts";
// biome-ignore lint/suspicious/noImportCycles: a block can be another document, which has blocks
import { readMergedPart } from "../merged/merged-part.ts";
import type { Story } from "../story.ts";
import type { TextCascade } from "../styles/text-cascade.ts";
// biome-ignore lint/suspicious/noImportCycles: blocks can be tables, whose cells hold blocks
import { readTable } from "../tables/table.ts";
import { contentOf } from "./bound-controls.ts";
import { type CarriedContent, hasInk, readParagraph } from "./paragraph.ts";
import { splitAtBreaks } from "./paragraph-breaks.ts";

export interface BodySetting {
  /** The record of a section that ends with a paragraph. */
  readonly endSection: (properties: XmlElement) => SectionBreak | PageBreak | undefined;
  /** Whether a paragraph that ends in a page break goes on behind it. */
  readonly keepsMarkBehindBreak: boolean;
}

/** They only enclose blocks. */
export const wrappers: ReadonlySet<string> = new Set([
  "w:sdt",
  "w:sdtContent",
  "w:customXml",
  "w:smartTag",
  "w:ins",
  "w:del",
  "w:moveFrom",
  "w:moveTo",
]);

/** Paragraphs and tables, and the marks between them. Without the document, as they were saved. */
export function blockElements(
  parent: Pick<XmlElement, "children">,
  document?: DocumentFile,
): XmlElement[] {
  const found: XmlElement[] = [];
  const collect = (elements: readonly XmlElement[]) => {
    for (const element of elements) {
      if (wrappers.has(element.name))
        collect(document ? contentOf(element, document) : element.children);
      else found.push(element);
    }
  };
  collect(parent.children);
  return found;
}

/** The sections that end with a paragraph, and the last one, which need not be stated. */
export function sectionElements(body: XmlElement | undefined): {
  readonly breaks: readonly XmlElement[];
  readonly final: XmlElement | undefined;
} {
  const elements = body ? blockElements(body) : [];
  return {
    breaks: elements.flatMap((element) => child(child(element, "w:pPr"), "w:sectPr") ?? []),
    final: elements.findLast(({ name }) => name === "w:sectPr"),
  };
}

const markNames: ReadonlySet<string> = new Set([
  "w:bookmarkStart",
  "w:commentRangeStart",
  "w:commentRangeEnd",
]);

const blockNames: ReadonlySet<string> = new Set(["w:p", "w:tbl", "w:altChunk"]);

export interface BlockElement {
  readonly element: XmlElement;
  /** The marks that stand before the element. */
  readonly marks: readonly XmlElement[];
  readonly next?: XmlElement;
}

/** An element, or one whose children are read as they are asked for. */
export interface BlockParent {
  readonly children: Iterable<XmlElement>;
}

/** Looks no further ahead than to the next one: a long text may be left before its end. */
function* withMarks(parent: BlockParent, document: DocumentFile): Generator<BlockElement> {
  let block: BlockElement | undefined;
  let marks: XmlElement[] = [];
  for (const outer of parent.children) {
    for (const element of blockElements({ children: [outer] }, document)) {
      if (markNames.has(element.name)) marks.push(element);
      if (!blockNames.has(element.name)) continue;
      if (block) yield { ...block, next: element };
      block = { element, marks };
      marks = [];
    }
  }
  if (block) yield block;
}

/** `body` only for the body itself: nowhere else are there sections and pages to break. */
export function* readBlocks(
  parent: BlockParent,
  story: Story,
  cascade: TextCascade,
  body?: BodySetting,
): Generator<Block> {
  let carried: CarriedContent | undefined;
  let openText: OpenText | undefined;
  for (const block of withMarks(parent, story.document)) {
    const { element, marks, next } = block;
    for (const mark of marks) story.marksBetween.push(mark);
    if (element.name === "w:tbl") {
      const field = story.fieldInCode;
      const table = readTable(element, story, cascade);
      if (field && story.fieldInCode === field) continue;
      if (!table.rows.every(isDeletedRow)) openText = undefined;
      yield table;
      continue;
    }
    if (element.name === "w:altChunk") {
      openText = undefined;
      yield* readMergedPart(block, story, cascade, body);
      continue;
    }
    const section = body && child(child(element, "w:pPr"), "w:sectPr");
    const paragraph = readParagraph(element, story, cascade, { carried, openText, next });
    openText = paragraph.openText;
    const { record, isMarkHidden } = paragraph;
    const isCarried = isMarkHidden && next?.name === "w:p" && !section && hasInk(record.runs);
    carried = isCarried ? paragraph : undefined;
    if (isCarried) continue;
    if (body) yield* splitAtBreaks(record, body.keepsMarkBehindBreak || !next);
    else yield record;
    const end = section && body.endSection(section);
    if (end) yield end;
  }
}
