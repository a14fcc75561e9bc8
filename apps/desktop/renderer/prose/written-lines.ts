// People end a line where they want it to end. Markdown makes a space of that, which agents
// know; in what people write the line ends.

import type { Element, ElementContent, Root } from "hast";
import { defaultRehypePlugins } from "streamdown";
import type { PluggableList, Plugin } from "unified";
import { findDirections } from "./directions.ts";
import { putBack } from "./put-back.ts";

const ofWords = new Set(["p", "li", "strong", "em", "del", "a"]);
const standApart = new Set(["p", "ul", "ol", "blockquote", "pre", "table", "br"]);

function isBesideWords(node: ElementContent | undefined): boolean {
  return node !== undefined && !(node.type === "element" && standApart.has(node.tagName));
}

function endLines(parent: Root | Element): void {
  for (const child of parent.children) if (child.type === "element") endLines(child);
  if (parent.type !== "element" || !ofWords.has(parent.tagName)) return;
  const { children } = parent;
  parent.children = children.flatMap((child, index): ElementContent[] => {
    if (child.type !== "text" || !child.value.includes("\n")) return [child];
    let text = child.value;
    if (!isBesideWords(children[index - 1])) text = text.trimStart();
    if (!isBesideWords(children[index + 1])) text = text.trimEnd();
    return text.split("\n").flatMap((value, line): ElementContent[] => {
      const end: Element = { type: "element", tagName: "br", properties: {}, children: [] };
      return line > 0 ? [end, { type: "text", value }] : [{ type: "text", value }];
    });
  });
}

/** A link that leads nowhere is its words, and an English remark beside them says too much. */
const { harden, ...otherSteps } = defaultRehypePlugins;
const [hardenLinks, options] = harden as [Plugin<[object]>, object];
const usualSteps = [
  ...Object.values(otherSteps),
  [hardenLinks, { ...options, linkBlockPolicy: "text-only", imageBlockPolicy: "text-only" }],
] as PluggableList;

/** Both kinds of text end with the same steps. */
export const treeSteps = {
  agent: [...usualSteps, putBack, findDirections],
  human: [...usualSteps, () => endLines, putBack, findDirections],
};
