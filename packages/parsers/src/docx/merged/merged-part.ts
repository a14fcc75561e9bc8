// Text that a document takes in from another part of its file: a whole document with styles
// and lists of its own, or the words of a web page or of plain text.

import type { Block } from "@orvane/core/models/word-document";
import { unlessUnreadable } from "../../source/coded-failure.ts";
import { element } from "../../xml/build-element.ts";
import { attribute, child, type XmlElement } from "../../xml/xml-element.ts";
import type { Story } from "../story.ts";
import type { TextCascade } from "../styles/text-cascade.ts";
import { type BodySetting, readBlocks, sectionElements } from "../text/blocks.ts";
import { propertyValue } from "../word-values.ts";
import { mergedLines } from "./merged-lines.ts";

/** A small file may refer to one part thousands of times. */
const BYTES_OF_REFERENCE = 16 * 1024;
/** What a paragraph takes in markup. */
const BYTES_OF_LINE = 64;

const unreadable = "[A part of this document can\u2019t be shown]";

export function* readMergedPart(
  reference: XmlElement,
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
  const [lines = [unreadable]] = unlessUnreadable(() => {
    if (merged || name === undefined || !hasRoom) return [];
    const bytes = document.file.read(name);
    // Looking for its lines takes long enough to be counted before.
    if (!document.takesMerged(bytes.length)) return [];
    const found = mergedLines(bytes) ?? [unreadable];
    return document.takesMerged(found.length * BYTES_OF_LINE) ? [found] : [];
  });
  yield* readBlocks({ children: plainParagraphs(lines) }, story, cascade, body);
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
    return { type: "pageBreak", origin: "authored" };
  };
}

function* plainParagraphs(lines: readonly string[]): Generator<XmlElement> {
  for (const line of lines) {
    const text = element("w:t", { "xml:space": "preserve" }, line);
    yield element("w:p", {}, [element("w:r", {}, [text])]);
  }
}
