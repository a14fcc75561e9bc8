// Markdown as models write it: with tables, and with their habits mended.

import { parseWords } from "@orvane/protocol/prose/parse";
import { wholeTree } from "@orvane/protocol/prose/whole-tree";
import { fromHtml } from "hast-util-from-html";
import { toMdast } from "hast-util-to-mdast";
import type {
  Blockquote,
  FootnoteDefinition,
  List,
  ListItem,
  Nodes,
  Root,
  RootContent,
} from "mdast";

export function readMarkdown(markdown: string): Root {
  const tree = wholeTree(withoutHabits(unwrapped(withLines(markdown))));
  readHtmlBlocks(tree);
  return tree;
}

type HoldsBlocks = Root | Blockquote | List | ListItem | FootnoteDefinition;

const holdsBlocks = (node: Nodes): node is HoldsBlocks =>
  /^(?:root|blockquote|list|listItem|footnoteDefinition)$/.test(node.type);

/** They stand in lists and quotations, too. */
function readHtmlBlocks(tree: Root): void {
  const parents: HoldsBlocks[] = [tree];
  for (let parent = parents.pop(); parent; parent = parents.pop()) {
    const blocks: RootContent[] = parent.children;
    if (blocks.some(({ type }) => type === "html"))
      parent.children = blocks.flatMap(withoutHtml) as typeof parent.children;
    for (const child of parent.children) if (holdsBlocks(child)) parents.push(child);
  }
}

/** Some write their tables and lists in HTML. Tags that enclose nothing stay as they are. */
function withoutHtml(block: RootContent): RootContent[] {
  if (block.type !== "html") return [block];
  if (htmlText(block.value) === "" && !/<img\b/i.test(block.value)) return [block];
  try {
    const html = fromHtml(block.value, { fragment: true });
    return (toMdast(html, { document: true }) as Root).children;
  } catch (error) {
    // Thousands of tags lie in each other: their words are still there.
    if (error instanceof RangeError) return [block];
    throw error;
  }
}

/** Some write the ends of lines as signs, twice over. */
function withLines(text: string): string {
  if (text.includes("\n") || !/\\n/.test(text)) return text.replace(/\r\n?/g, "\n");
  return text.replace(
    pathOrSign,
    (found, sign?: "n" | "t" | '"') => (sign && { n: "\n", t: "  ", '"': '"' }[sign]) ?? found,
  );
}

/** In "C:\temp\new.txt" and "\\server\new" they belong to names. */
const name = String.raw`\\[^\\\s:*?"<>|]+`;
const pathOrSign = new RegExp(
  String.raw`(?<![^\s"'(])(?:[a-z]:|\.\.?|\\\\[\w.-]+)(?:(?:\\[^\\\s:*?"<>|.]+)*?${name}\.\w+|(?:${name}){2,}|(?<=\\\\[\w.-]+)(?:\\[^\\\s:"<>|]+)+)|\\([nt"])`,
  "gi",
);

/** Some put all that they write into one block of code. */
function unwrapped(text: string): string {
  const [, fence, inner] = /^\s*(`{3,}|~{3,})(?:markdown|md)[ \t]*\n([\s\S]*)$/i.exec(text) ?? [];
  if (!fence || inner === undefined) return text;
  const end = inner.trimEnd();
  return end.endsWith(`\n${fence}`) ? end.slice(0, -fence.length) : text;
}

/** Facts about the text stand above it, for programs. */
const withoutHabits = (text: string) => text.replace(/^\s*---\n(?:[\w-]+:.*\n){1,30}---\n/, "");

/** The text without its tags and remarks. */
export const htmlText = (html: string): string =>
  html
    .replace(/<!--[\s\S]*?-->/g, "")
    .replace(/<[^<>]*>/g, " ")
    .trim();

/** Titles have a look of their own, and one line. */
export const plainTitle = (title: string): string =>
  plainWords(title.replace(/^\s*#+\s+/, ""))
    .replace(/\s+/g, " ")
    .trim();

const hasMarks = /[*_~`<&[\\]/;

/** Nobody marks words in longer ones, and reading them takes long. */
const LONGEST_MARKED = 40_000;

/** What cells, titles and notes can hold: words without looks. Lines and lists stay as they are. */
export function plainWords(text: string): string {
  if (!hasMarks.test(text) || text.length > LONGEST_MARKED) return text;
  const [, before = "", words = "", behind = ""] = /^(\s*)([\s\S]*?)(\s*)$/.exec(text) ?? [];
  let raised: Readonly<Record<string, string>> | undefined;
  const read = (node: Nodes): string => {
    switch (node.type) {
      case "text":
        return raised
          ? node.value.replace(/[\d+-]/g, (sign) => raised?.[sign] ?? sign)
          : node.value;
      case "inlineCode":
      case "part":
        return node.value;
      case "html":
        raised = /^<su[pb]>$/i.test(node.value) ? smallDigits[node.value.toLowerCase()] : undefined;
        return /^<br\s*\/?>$/i.test(node.value) ? "\n" : "";
      case "link": {
        const inner = node.children.map(read).join("");
        return node.url.endsWith(inner) ? inner : `${inner} (${node.url})`;
      }
      case "image":
        return node.alt || node.url;
    }
    if ("children" in node) return node.children.map(read).join("");
    return words.slice(node.position?.start.offset, node.position?.end.offset);
  };
  return before + read(parseWords(words)) + behind;
}

const digits = (signs: string) =>
  Object.fromEntries([...signs].map((sign, at) => ["0123456789+-"[at]!, sign]));
const smallDigits: Readonly<Record<string, Readonly<Record<string, string>>>> = {
  "<sup>": digits("⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻"),
  "<sub>": digits("₀₁₂₃₄₅₆₇₈₉₊₋"),
};
