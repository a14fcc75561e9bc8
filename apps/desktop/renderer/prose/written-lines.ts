// People end a line where they want it to end. Markdown makes a space of that. Agents know, and
// yet many end the lines of a verse, an address or a list of their own as people do.

import { FULL_LINE } from "@orvane/protocol/prose/meaning";
import type { Element, ElementContent, Root } from "hast";
import { defaultRehypePlugins } from "streamdown";
import type { PluggableList, Plugin } from "unified";
import { findDirections } from "./directions.ts";
import { lastSteps } from "./last-steps.ts";
import { nodeText } from "./node-text.ts";
import { checkMentions, formulaTag, sanitizer } from "./part-elements.ts";
import { drawCells } from "./pasted-cells.ts";

const ofWords = new Set(["p", "li", "strong", "em", "del", "a"]);
const standApart = new Set(["p", "ul", "ol", "blockquote", "pre", "table", "br"]);

function isBesideWords(node: ElementContent | undefined): boolean {
  return node !== undefined && !(node.type === "element" && standApart.has(node.tagName));
}

/** Loud words before a colon or alone in their line. */
function isLabel(node: ElementContent | undefined, behind: ElementContent | undefined): boolean {
  const isLoud = node?.type === "element" && node.tagName === "strong";
  return isLoud && (/[:：]$/.test(nodeText(node)) || /^\s*(?:[:：\n]|$)/.test(nodeText(behind)));
}

/** Behind a formula on lines of its own, the page begins a new one by itself. */
const isDisplay = (node: ElementContent | undefined) =>
  node?.type === "element" && node.tagName === formulaTag && node.properties.dataKind === "display";

const hidesAddress = (node: ElementContent) =>
  node.type === "element" && node.tagName === "a" && !/^(?:https?:|www\.)/.test(nodeText(node));

/** Whether a line ends before the next one, or was only wrapped there. */
type IsEnd = (line: string, next: string, hasLink: boolean) => boolean;

const itemMark =
  /^(?:[•‣◦▪●○■□◆◎✓✔✗✘☐☑→・※①-⑳]|\p{Emoji_Presentation}|[^\w\s]\ufe0f|\d\ufe0f?\u20e3|(?:\(?[a-zA-Z]\)|\[\d{1,3}\])[ \t])/u;
/** Nobody wraps a text in which words have no spaces between them: pages would show one there. */
const spaceless = /[\u0e00-\u0e7f\u3000-\u9fff\uff00-\uffef]\s*$/;
const isAgentsEnd: IsEnd = (line, next, hasLink) => {
  // The address of a link, which nobody sees, filled the line as well.
  const isShort = line.length < FULL_LINE && !(hasLink && /^\p{Ll}/u.test(next));
  return (line.trim() !== "" && isShort) || spaceless.test(line) || itemMark.test(next);
};

function endLines(parent: Root | Element, isEnd: IsEnd): void {
  for (const child of parent.children) if (child.type === "element") endLines(child, isEnd);
  if (parent.type !== "element" || !ofWords.has(parent.tagName)) return;
  const { children } = parent;
  let line = "";
  let hasLink = false;
  parent.children = children.flatMap((child, index): ElementContent[] => {
    if (child.type !== "text" || !child.value.includes("\n")) {
      line = isBesideWords(child) ? line + nodeText(child) : "";
      hasLink ||= hidesAddress(child);
      return [child];
    }
    let text = child.value;
    if (!isBesideWords(children[index - 1])) text = text.replace(/^\s*\n/, "");
    if (!isBesideWords(children[index + 1])) text = text.replace(/\n\s*$/, "");
    const [first = "", ...others] = text.split("\n");
    line += first;
    const ended = others.flatMap((value, at): ElementContent[] => {
      const next = at === others.length - 1 ? value + nodeText(children[index + 1]) : value;
      const isLabelNext = value === "" && isLabel(children[index + 1], children[index + 2]);
      const isEnded =
        !(at === 0 && isDisplay(children[index - 1])) &&
        (isLabelNext || isEnd(line, next, hasLink && value !== ""));
      line = value;
      hasLink = false;
      if (!isEnded) return [{ type: "text", value: `\n${value}` }];
      const end: Element = { type: "element", tagName: "br", properties: {}, children: [] };
      return [end, { type: "text", value }];
    });
    return [{ type: "text", value: first }, ...ended];
  });
}

type StepWithOptions = readonly [step: (options: object) => unknown, options: object];

const { harden, ...otherSteps }: Record<string, unknown> = {
  ...defaultRehypePlugins,
  sanitize: sanitizer,
};
const [hardenLinks, options] = harden as StepWithOptions;
/** A link that leads nowhere is its words, and an English remark beside them says too much. */
const hardened: StepWithOptions = [
  hardenLinks,
  { ...options, linkBlockPolicy: "text-only", imageBlockPolicy: "text-only" },
];
/** To know the steps again, the renderer writes out their options for each block: these show none. */
const usualSteps = [...Object.values(otherSteps), hardened, checkMentions].map((known) => {
  if (!Array.isArray(known)) return known;
  const [step, itsOptions] = known as unknown as StepWithOptions;
  return () => step(itsOptions);
}) as PluggableList;

export const endAgentsLines: Plugin<[], Root> = () => (tree) => endLines(tree, isAgentsEnd);
const endPeoplesLines: Plugin<[], Root> = () => (tree) => endLines(tree, () => true);

/** Both kinds of text end with the same steps. */
export const treeSteps = {
  agent: [...usualSteps, endAgentsLines, lastSteps, findDirections],
  human: [...usualSteps, () => drawCells, endPeoplesLines, lastSteps, findDirections],
};
