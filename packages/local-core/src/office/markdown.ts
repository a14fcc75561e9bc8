// Markdown as models write it: with tables, and with their habits mended.

import { withRemarkTitles } from "@orvane/protocol/remark-titles";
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
import { fromMarkdown } from "mdast-util-from-markdown";
import { gfmFromMarkdown } from "mdast-util-gfm";
import { cjkFriendlyExtension } from "micromark-extension-cjk-friendly";
import { gfm } from "micromark-extension-gfm";
import { isHtml, withWordsForTags, writeOutOtherTags } from "./html-tags.ts";
import { withInnerLists } from "./markdown-lists.ts";

export interface ReadMarkdown {
  readonly tree: Root;
  /** A part of the tree, as it was written. */
  source(node: Nodes): string;
  /** The marks that stand around a part of the tree. */
  around(node: Nodes): readonly [before: string, after: string];
  /** Some links and pictures have their addresses written apart from their words. */
  addressOf(reference: { readonly identifier: string }): string | undefined;
}

export function readMarkdown(markdown: string): ReadMarkdown {
  const text = withoutHabits(unwrapped(withLines(markdown)));
  const tree = treeOf(text);
  readHtmlBlocks(tree);
  writeOutOtherTags(tree);
  const addresses = new Map<string, string>();
  // The first of two addresses by the same name counts.
  for (const block of tree.children)
    if (block.type === "definition" && !addresses.has(block.identifier))
      addresses.set(block.identifier, block.url);
  const placeOf = ({ position }: Nodes) =>
    [position?.start.offset ?? 0, position?.end.offset ?? 0] as const;
  return {
    tree,
    source: (node) => text.slice(...placeOf(node)),
    around(node) {
      const [start, end] = placeOf(node);
      return [text.slice(Math.max(0, start - 1), start), text.slice(end, end + 1)];
    },
    addressOf: ({ identifier }) => addresses.get(identifier),
  };
}

const treeOf = (text: string) =>
  fromMarkdown(text, {
    extensions: [gfm({ singleTilde: false }), cjkFriendlyExtension()],
    mdastExtensions: [gfmFromMarkdown()],
  });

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
  // What begins with "<name>" is a paragraph.
  if (!isHtml(block.value))
    return withoutPlaces(treeOf(`\\${block.value}`)).children.flatMap(withoutHtml);
  if (htmlText(block.value) === "" && !/<img\b/i.test(block.value)) return [block];
  try {
    const html = fromHtml(withWordsForTags(block.value), { fragment: true });
    return withoutPlaces(toMdast(html, { document: true }) as Root).children;
  } catch (error) {
    // Thousands of tags lie in each other: their words are still there.
    if (error instanceof RangeError) return [block];
    throw error;
  }
}

/** Its places are those within a block, and not in the text. */
const withoutPlaces = (tree: Root): Root =>
  JSON.parse(JSON.stringify(tree, (key, value) => (key === "position" ? undefined : value)));

/** Some write the ends of lines as signs, twice over. */
function withLines(text: string): string {
  if (text.includes("\n") || !/\\n/.test(text)) return text.replaceAll("\r\n", "\n");
  return text.replaceAll("\\n", "\n").replaceAll("\\t", "  ").replaceAll('\\"', '"');
}

/** Some put all that they write into one block of code. */
function unwrapped(text: string): string {
  const [, fence, inner] = /^\s*(`{3,}|~{3,})(?:markdown|md)[ \t]*\n([\s\S]*)$/i.exec(text) ?? [];
  if (!fence || inner === undefined) return text;
  const end = inner.trimEnd();
  return end.endsWith(`\n${fence}`) ? end.slice(0, -fence.length) : text;
}

/** Facts about the text stand above it, for programs. */
const withoutHabits = (text: string) =>
  withInnerLists(withRemarkTitles(text.replace(/^\s*---\n(?:[\w-]+:.*\n){1,30}---\n/, "")));

/** Stars between letters and digits are a calculation, as in "2**3" and "5*3*2". */
export function isCalculation(read: ReadMarkdown, node: Nodes): boolean {
  const [before, after] = read.around(node);
  const source = read.source(node);
  return (
    /[a-z\d)]/i.test(before) &&
    /[a-z\d(]/i.test(after) &&
    (/^\*+\d/.test(source) || /\d/.test(after))
  );
}

/** The text without its tags and remarks. */
export const htmlText = (html: string): string =>
  html
    .replace(/<!--[\s\S]*?-->/g, "")
    .replace(/<[^<>]*>/g, (tag) => (isHtml(tag) ? " " : tag))
    .trim();

/** Titles have a look of their own, and one line. */
export const plainTitle = (title: string): string =>
  plainWords(title.replace(/^\s*#+\s+/, ""))
    .replace(/\s+/g, " ")
    .trim();

const hasMarks = /[*_`~<&[\\]/;

/** What cells, titles and notes can hold: words without looks. Lines and lists stay as they are. */
export const plainWords = (text: string): string =>
  text
    .split("\n")
    .map((line) => (hasMarks.test(line) && line.length < LONGEST_LINE ? wordsOfLine(line) : line))
    .join("\n");

/** Nobody marks words in longer ones, and reading them takes long. */
const LONGEST_LINE = 10_000;

function wordsOfLine(line: string): string {
  const [before = "", words = ""] = /^(\s*)(.*)$/s.exec(line)?.slice(1) ?? [];
  const tree = fromMarkdown(words, {
    extensions: [
      gfm({ singleTilde: false }),
      cjkFriendlyExtension(),
      {
        disable: {
          null: [
            ...["list", "blockQuote", "headingAtx", "thematicBreak", "codeIndented", "codeFenced"],
            ...["definition", "htmlFlow", "table", "gfmFootnoteDefinition", "gfmFootnoteCall"],
          ],
        },
      },
    ],
    mdastExtensions: [gfmFromMarkdown()],
  });
  writeOutOtherTags(tree);
  const source = (node: Nodes) =>
    words.slice(node.position?.start.offset, node.position?.end.offset);
  let raised: Readonly<Record<string, string>> | undefined;
  const read = (node: Nodes): string => {
    switch (node.type) {
      case "text":
        return raised
          ? node.value.replace(/[\d+-]/g, (sign) => raised?.[sign] ?? sign)
          : node.value;
      case "inlineCode":
        return node.value;
      case "html":
        raised = /^<su[pb]>$/i.test(node.value) ? smallDigits[node.value.toLowerCase()] : undefined;
        return /^<br\s*\/?>$/i.test(node.value) ? "\n" : "";
      case "strong":
      case "emphasis": {
        const written = source(node);
        // "2*3*4", "__init__" and "_x1_" mean their signs.
        const before = words.charAt((node.position?.start.offset ?? 0) - 1);
        if (/[\w)]/.test(before) || /^(?:__\w+__|_\w*\d\w*_)$/.test(written)) return written;
        break;
      }
      case "link": {
        const inner = node.children.map(read).join("");
        return inner === node.url || node.url === `mailto:${inner}` || !source(node).startsWith("[")
          ? inner
          : `${inner} (${node.url})`;
      }
      case "image":
        return node.alt || node.url;
    }
    return "children" in node ? node.children.map(read).join("") : source(node);
  };
  return before + read(tree);
}

const digits = (signs: string) =>
  Object.fromEntries([...signs].map((sign, at) => ["0123456789+-"[at]!, sign]));
const smallDigits: Readonly<Record<string, Readonly<Record<string, string>>>> = {
  "<sup>": digits("⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻"),
  "<sub>": digits("₀₁₂₃₄₅₆₇₈₉₊₋"),
};
