// Text that a document takes in from another part of its file: a whole document with styles
// and lists of its own, or the words of a web page or of plain text.

import type { Block } from "@orvane/core/models/word-document";
import { unlessUnreadable } from "../../source/coded-failure.ts";
import { element } from "../../xml/build-element.ts";
import { attribute, child, type XmlElement } from "../../xml/xml-element.ts";
import type { Story } from "../story.ts";
import type { TextCascade } from "../styles/text-cascade.ts";
import { type BodySetting, readBlocks } from "../text/blocks.ts";
import { mergedLines } from "./merged-lines.ts";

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
  if (merged && document.takesMerged(merged.file.usage.distinctInflatedBytes)) {
    const content = child(merged.main.root, "w:body") ?? merged.main.root;
    // Its text stands on the pages of the text around it.
    const setting = body && { ...body, endSection: () => undefined };
    yield* readBlocks(content, story.storyOf(merged), merged.cascade, setting);
    return;
  }
  const [lines = [unreadable]] = unlessUnreadable(() => {
    if (merged || name === undefined) return [];
    const bytes = document.file.read(name);
    return document.takesMerged(bytes.length) ? [mergedLines(bytes)] : [];
  });
  const children = lines.map(plainParagraph);
  yield* readBlocks({ children }, story, cascade, body);
}

function plainParagraph(line: string): XmlElement {
  const text = element("w:t", { "xml:space": "preserve" }, line);
  return element("w:p", {}, [element("w:r", {}, [text])]);
}
