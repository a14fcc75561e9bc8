// Text that a document takes in from another part of its file: a whole document with styles
// and lists of its own, a web page, rich text, or plain text.

import { POINTS_PER_PIXEL } from "@orvane/core/drawingml/emu";
import type { Block, PageBreak } from "@orvane/core/models/word-document";
import { unlessUnreadable } from "../../source/coded-failure.ts";
import { element } from "../../xml/build-element.ts";
import { attribute, child, type XmlElement } from "../../xml/xml-element.ts";
import { readMergedText } from "../late-readers.ts";
import type { Story } from "../story.ts";
import type { TextCascade } from "../styles/text-cascade.ts";
import {
  type BlockElement,
  type BodySetting,
  readBlocks,
  sectionElements,
  // biome-ignore lint/suspicious/noImportCycles: another document has blocks, and can be one
} from "../text/blocks.ts";
import { propertyValue } from "../word-values.ts";

/** A small file may refer to one part thousands of times. */
const BYTES_OF_REFERENCE = 16 * 1024;
/** What a run or its like takes in markup. */
const BYTES_OF_ELEMENT = 64;

const pageBreak: PageBreak = { type: "pageBreak", origin: "authored" };

const unreadable = "[A part of this document can\u2019t be shown]";

export function* readMergedPart(
  { element: reference, next }: BlockElement,
  story: Story,
  cascade: TextCascade,
  body: BodySetting | undefined,
): Generator<Block> {
  const { document, part } = story;
  const name = part.relationships.partOf(attribute(reference, "r:id"));
  const merged = name === undefined ? undefined : document.mergedDocument(name);
  const hasRoom = document.takesMerged(BYTES_OF_REFERENCE);
  if (merged && document.takesMerged(merged.file.usage.distinctInflatedBytes)) {
    const content = child(merged.main.root, "w:body") ?? merged.main.root;
    const setting = body && { ...body, endSection: sectionStarts(content) };
    yield* readBlocks(content, story.storyOf(merged), merged.cascade, setting);
    return;
  }
  const [text] = unlessUnreadable(() => {
    if (merged || name === undefined || !hasRoom) return [];
    const bytes = document.file.read(name);
    // Looking for its text takes long enough to be counted before.
    if (!document.takesMerged(bytes.length)) return [];
    const found = readMergedText(name, bytes, {
      headingStyle: (level) => document.styles.paragraphStyleNamed(`heading ${level}`),
      widestPx: document.textWidth / POINTS_PER_PIXEL,
    });
    return found && document.takesMerged(found.elementCount * BYTES_OF_ELEMENT) ? [found] : [];
  });
  const blocks = [...(text?.blocks ?? [])];
  if (!text || text.isCutShort) blocks.push(paragraph(unreadable));
  yield* readBlocks({ children: blocks }, story.withPicturesByName(), cascade, body);
  if (body && next && text?.beginsPage) yield pageBreak;
}

/** Its sections have the pages of the text around it, but begin where they would. */
function sectionStarts(content: XmlElement): BodySetting["endSection"] {
  const { breaks, final } = sectionElements(content);
  const starts = [...breaks, final].map((section) => propertyValue(section, "w:type"));
  let index = 0;
  return () => {
    index += 1;
    const start = starts[index];
    if (start === "continuous") return undefined;
    return pageBreak;
  };
}

function paragraph(text: string): XmlElement {
  return element("w:p", {}, [element("w:r", {}, [element("w:t", {}, text)])]);
}
