// The last step behind the parser: sentences are texts of their own, and links say where they lead
// if their words say otherwise.

import { unsaidAddress } from "@orvane/protocol/unsaid-address";
import type { Element, ElementContent, Root, Text } from "hast";
import { nodeText } from "./node-text.ts";
import { formulaTag } from "./part-elements.ts";
import { keepOrder } from "./turning-signs.ts";

/**
 * Each sentence is a text of its own. A text that grows is another one to the browser, and
 * whoever has selected something in it would lose that with the next word.
 */
function sentencesOf(text: string): ElementContent[] {
  const sentences = text.match(/[^.!?。！？]+[.!?。！？]*|[.!?。！？]+/g) ?? [];
  return sentences.flatMap((value) => keepOrder({ type: "text", value }, false));
}

/** Notes where a link leads, if its words name another place. */
function sayAddress(link: Element): void {
  const { href } = link.properties;
  const address = typeof href === "string" ? unsaidAddress(nodeText(link), href) : undefined;
  if (address !== undefined) link.properties.dataAddress = address;
}

/** A terminal runs a line that is pasted with its end, before anybody has read it there. */
const withoutLineEnd = (code: Text): Text => ({ ...code, value: code.value.replace(/\n$/, "") });

function finish(parent: Root | Element, isCode: boolean, isBlock = false): void {
  for (const child of parent.children) {
    if (child.type !== "element" || child.tagName === formulaTag) continue;
    const { tagName } = child;
    const isPre = isBlock || tagName === "pre";
    finish(child, isCode || isPre || tagName === "code", isPre);
    if (tagName === "a") sayAddress(child);
  }
  const isWholeCode = "tagName" in parent && parent.tagName === "code" && !parent.children[1];
  parent.children = parent.children.flatMap((child): ElementContent[] => {
    if (child.type !== "text") return [child as ElementContent];
    if (!isCode) return sentencesOf(child.value);
    // What begins below its marks begins there nevertheless.
    if (isBlock) return [isWholeCode ? withoutLineEnd(child) : child];
    return keepOrder({ ...child, value: child.value.replace(/^\n/, "") }, true);
  });
}

export const lastSteps = () => (tree: Root) => finish(tree, false);
