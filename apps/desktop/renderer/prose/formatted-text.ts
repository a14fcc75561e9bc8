// What copying a whole message yields: its Markdown, and for programs that know bold words and
// lists the same text with these.

import { readProse, treeOf } from "@orvane/protocol/prose/prose-text";
import type { Element, ElementContent, Root } from "hast";
import { toHtml } from "hast-util-to-html";
import remarkRehype from "remark-rehype";
import { unified } from "unified";
import type { CopiedText } from "../design/copied.ts";
import { formulaTag, handlers, noteTag, partInHtml } from "./part-elements.ts";
import { treeSteps } from "./written-lines.ts";

/** Nobody wants to wait for the looks of a longer one. */
const MOST_FORMATTED = 200_000;

/** Other programs know no elements of ours. */
const plainTags: Readonly<Record<string, string>> = {
  [formulaTag]: "span",
  [noteTag]: "sup",
  img: "span",
};

function withPlainTags(parent: Root | Element): void {
  for (const child of parent.children as ElementContent[]) {
    if (child.type !== "element") continue;
    // Another program would fetch it from wherever it lies.
    if (child.tagName === "img")
      child.children = [{ type: "text", value: String(child.properties.alt ?? "") }];
    child.tagName = plainTags[child.tagName] ?? child.tagName;
    const { href, start, value, type, checked } = child.properties;
    child.properties = { href, start, value, type, checked };
    withPlainTags(child);
  }
}

const steps = (variant: keyof typeof treeSteps) =>
  unified()
    .use(remarkRehype, { allowDangerousHtml: true, handlers })
    .use(treeSteps[variant])
    .use(() => withPlainTags)
    .freeze();
const toPlainHtml = { human: steps("human"), agent: steps("agent") };

export function formattedText(text: string, isByAgent = false): CopiedText {
  if (text.length > MOST_FORMATTED) return { text };
  const { passages, notes } = readProse(text, false);
  const html = [...passages, ...notes.map(({ passage }) => passage)].map((passage) => {
    const tree = treeOf(passage, { isByPerson: !isByAgent, inHtml: partInHtml });
    return toHtml(toPlainHtml[isByAgent ? "agent" : "human"].runSync(tree) as Root);
  });
  return { text, html: html.join("\n") };
}
