// The tree of a text, as its writer meant it.

import type {
  Blockquote,
  Code,
  Definition,
  List,
  Literal,
  Nodes,
  Paragraph,
  Parents,
  Root,
  Table,
  TableCell,
  TableRow,
} from "mdast";
import { type Extension, fromMarkdown } from "mdast-util-from-markdown";
import { gfmFromMarkdown } from "mdast-util-gfm";
import type { Token } from "micromark-util-types";
import { isUnseen } from "../names.ts";
import { remarkTitle } from "../remark-titles.ts";
import { tellsLanguage } from "./code-ends.ts";
import { joinRuns } from "./emphasis.ts";
import { grammarOf } from "./grammar.ts";
import { isPart, Meaning, type PartKind, type Stretch, type Writing } from "./meaning.ts";
import { cellsOf } from "./tables.ts";

/** A formula with its marks, a note's name in its brackets, or a mention. */
export interface Part extends Literal {
  readonly type: "part";
  readonly kind: PartKind;
  /** Which mention. */
  readonly index?: number | undefined;
}

declare module "mdast" {
  interface RootContentMap {
    part: Part;
  }
  interface PhrasingContentMap {
    part: Part;
  }
}

declare module "mdast" {
  interface RootData {
    /** What draws formulas is large. */
    hasFormula?: boolean;
  }
}

/** How parts are written in HTML, which is read once more. */
export type PartInHtml = (part: Part) => string;

export const asText = (text: string) => text.replaceAll("&", "&amp;").replaceAll("<", "&lt;");

const MOST_FILLED_CELLS = 10_000;

/** This follows the language of a diagram of which more is to come. */
export const unfinished = "unfinished";

export function parseProse(
  text: string,
  writing: Writing,
  inHtml: PartInHtml = ({ value }) => asText(value),
): Root {
  const meaning = new Meaning(text, writing);
  // The parser leaves out the first mark of a file's encoding.
  return fromMarkdown(text.replace(/^\ufeff/, "$&$&"), {
    extensions: grammarOf(meaning),
    mdastExtensions: [treeWith(meaning, inHtml), gfmFromMarkdown()],
  });
}

/** Words that can have no looks, and begin neither lists nor headings. */
export const parseWords = (text: string): Root => parseProse(text, { areWords: true });

function treeWith(meaning: Meaning, inHtml: PartInHtml): Extension {
  const { text, writing, isUnended } = meaning;
  /** Their lines stay apart. */
  const codeInLines = new Set<Nodes>();
  let htmlDone = 0;
  let hasFormula = false;

  function nodeOf({ kind, index }: Stretch, value: string, isInLink: boolean): Nodes | undefined {
    if (kind === "table") {
      const [head = ""] = value.split("\n", 1);
      const row: TableRow = { type: "tableRow", children: cellsOf(head).map(cellOf) };
      return { type: "table", children: [row] };
    }
    hasFormula ||= /^(?:formula|display|begun)$/.test(kind);
    if (kind === "begun") return { type: "text", value: "…" };
    if (kind === "code") {
      const written = value.replace(/^`+|`+$/g, "").replaceAll("\\|", "|");
      const code: Nodes = { type: "inlineCode", value: written.trimEnd() };
      codeInLines.add(code);
      return code;
    }
    const isWords = kind === "address" || kind === "mention";
    const words = { type: "text", value } as const;
    // A link holds no others.
    if (isWords && isInLink) return words;
    if (kind === "address") return { type: "link", url: value, children: [words] };
    if (!isPart(kind)) return undefined;
    return { type: "part", kind, value, index };
  }

  /** What is no tag in HTML is text there as well. */
  function htmlOf({ start, end }: Token): string {
    const written: string[] = [];
    let done = Math.max(start.offset, htmlDone);
    const sign = /[\\$<&[@＠﹫]|http/g;
    sign.lastIndex = done;
    for (let found = sign.exec(text); found && found.index < end.offset; found = sign.exec(text)) {
      const stretch = meaning.stretchAt(found.index);
      sign.lastIndex = stretch?.end ?? meaning.tagEnd(found.index) ?? sign.lastIndex;
      if (!stretch) continue;
      const value = text.slice(found.index, stretch.end);
      const node = stretch.kind === "mention" ? undefined : nodeOf(stretch, value, true);
      written.push(text.slice(done, found.index));
      if (node?.type === "part") written.push(inHtml(node));
      else if (stretch.kind !== "hidden") written.push(asText(value));
      done = stretch.end;
    }
    htmlDone = done;
    return written.join("") + text.slice(done, end.offset);
  }

  function join(node: Parents, isAtEnd: boolean): void {
    if (node.children.some(({ type }) => type === "run"))
      node.children = joinRuns(node.children as never, meaning, isAtEnd) as never;
  }

  /** Whatever the parser's tree says less than the text did. */
  function finish(node: Nodes, isAtEnd: boolean): void {
    if ("value" in node) node.value = node.value.replace(/\r\n?/g, "\n");
    if (node.type === "inlineCode" && !codeInLines.has(node))
      node.value = node.value.replaceAll("\n", " ");
    if (node.type === "code") finishCode(node, isAtEnd);
    // Links that are called by a name lead where the text says elsewhere.
    if (node.type === "linkReference" || node.type === "imageReference") {
      const { url = "", title } = writing.links?.get(node.identifier) ?? {};
      Object.assign(node, { type: node.type.replace("Reference", ""), url, title });
    }
    if (!("children" in node)) return;
    if (node.type === "list" && node.ordered) keepNumbers(node, text);
    if (node.type === "table") joinCells(node, isAtEnd);
    const last = node.children.at(-1);
    for (const [at, child] of node.children.entries()) {
      finish(child, isAtEnd && child === last && child.type !== "link");
      if (child.type === "code" && child.lang === "math") node.children[at] = formulaOf(child);
    }
    if (node.type === "table") keepCells(node);
    join(node, isAtEnd);
    if (node.type === "blockquote" && !writing.isByPerson) titleRemark(node);
    if (node.type === "link" && node.children.length > 0 && !isSeen(node))
      node.children = [{ type: "text", value: node.url }];
    // Marks alone show nothing yet.
    const isEmpty = last && "children" in last && last.children.length === 0;
    if (isAtEnd && isEmpty && !/^(?:table|link)/.test(last.type)) node.children.pop();
  }

  function cellOf(written: string): TableCell {
    const [words] = parseProse(
      written.trim(),
      { ...writing, mentions: [], areWords: true },
      inHtml,
    ).children;
    return { type: "tableCell", children: words?.type === "paragraph" ? words.children : [] };
  }

  /** Code in the language of formulas is one. */
  function formulaOf({ value }: Code): Paragraph {
    hasFormula = true;
    const formula: Part = { type: "part", kind: "display", value: `$$\n${value.trimEnd()}\n$$` };
    return { type: "paragraph", children: [formula] };
  }

  /** Bars in code part no cells where a row would have too many, or more of it is to come. */
  function joinCells({ children: rows }: Table, isAtEnd: boolean): void {
    const columns = rows[0]?.children.length ?? 0;
    for (const row of rows) {
      const goesOn = isAtEnd && writing.isOpen && row === rows.at(-1);
      if (!goesOn && row.children.length <= columns) continue;
      const { start, end } = row.position ?? {};
      const written = start ? text.slice(start.offset, end?.offset) : "";
      if (written.includes("`")) row.children = cellsOf(written).map(cellOf);
    }
  }

  function finishCode(code: Code, isAtEnd: boolean): void {
    const { start, end } = code.position ?? {};
    const lastLine = text.slice(text.lastIndexOf("\n") + 1).replace(/^[ \t>]+/, "");
    const marks = /^[ \t>]*(`{3,}|~{3,})/.exec(text.slice(start?.offset))?.[1] ?? "";
    const isClosed = marks !== "" && lastLine.startsWith(marks);
    if (isAtEnd && !isClosed && (end?.offset ?? 0) >= text.length) {
      // The next letters may make it the end of the code.
      if (lastLine !== "" && marks.startsWith(lastLine))
        code.value = code.value.slice(0, -lastLine.length).trimEnd();
      if (writing.isOpen && code.lang === "mermaid") code.meta = unfinished;
    }
    // People begin code right behind its marks, where the parser looks for its language.
    const firstLine = [code.lang, code.meta].filter(Boolean).join(" ");
    if (code.meta === unfinished || tellsLanguage(firstLine)) return;
    const value = code.value === "" ? firstLine : `${firstLine}\n${code.value}`;
    Object.assign(code, { lang: null, meta: null, value });
  }

  return {
    transforms: [
      (tree) => {
        finish(tree, isUnended);
        if (hasFormula) tree.data = { hasFormula };
      },
    ],
    enter: {
      run(token) {
        this.enter({ type: "run", value: this.sliceSerialize(token) }, token);
      },
      words(token) {
        this.config.enter.data?.call(this, token);
      },
      stretch() {
        this.buffer();
      },
    },
    exit: {
      run(token) {
        this.exit(token);
      },
      words(token) {
        this.config.exit.data?.call(this, token);
      },
      stretch(token) {
        this.resume();
        const isInLink = this.stack.some(({ type }) => type === "link");
        const node = nodeOf(token._stretch as Stretch, this.sliceSerialize(token), isInLink);
        if (!node) return;
        this.enter(node as never, token);
        this.exit(token);
      },
      labelMarker() {
        const label = this.stack.at(-1);
        if (label && "children" in label) join(label as Parents, false);
      },
      htmlFlowData(token) {
        const data = this.stack.pop();
        if (data?.type === "text") data.value += htmlOf(token);
      },
    },
  };
}

/** A picture has no words, but shows. */
const isSeen = (node: Nodes): boolean =>
  "children" in node ? node.children.some(isSeen) : !("value" in node) || !isUnseen(node.value);

function titleRemark({ children: [words] }: Blockquote): void {
  const [text] = words?.type === "paragraph" ? words.children : [];
  const value = text?.type === "text" ? remarkTitle(text.value) : undefined;
  if (words?.type !== "paragraph" || text?.type !== "text" || value === undefined) return;
  text.value = text.value.slice(value.length + "[!]".length);
  words.children.unshift({ type: "strong", children: [{ type: "text", value }] });
}

/**
 * Pages cut each row of a table to the width of its header, or fill it up to it. A text of a few
 * pages could so ask for a million empty cells, and hold up everybody who opens it.
 */
function keepCells(table: Table): void {
  const rows = table.children.map(({ children }) => children.length);
  const columns = rows.reduce((most, cells) => Math.max(most, cells), 0);
  const empty = rows.reduce((sum, cells) => sum + columns - cells, 0);
  const align = Array.from({ length: columns }, (_, at) => table.align?.[at] ?? null);
  table.align = empty > MOST_FILLED_CELLS ? null : align;
}

/** Whoever writes "1." before each item wants them counted; all others have counted already. */
function keepNumbers({ children: items }: List, text: string): void {
  const numbers = items.map(({ position }) =>
    Number.parseInt(text.slice(position?.start.offset).slice(0, 9), 10),
  );
  if (numbers.every((number) => number === numbers[0])) return;
  for (const [index, item] of items.entries()) {
    const value = numbers[index];
    if (index > 0 && value !== (numbers[index - 1] ?? 0) + 1)
      item.data = { hProperties: { value: String(value) } };
  }
}

/** The number of each item of a counted list, as it was written. */
export function numbersOf({ children: items, start }: List): number[] {
  let next = start ?? 1;
  return items.map(({ data }) => {
    const { hProperties } = (data ?? {}) as { readonly hProperties?: { readonly value?: unknown } };
    // It is told only where it doesn't follow the one before.
    const number = hProperties?.value === undefined ? next : Number(hProperties.value);
    next = number + 1;
    return number;
  });
}

/** Where links lead that a text calls by a name. */
export function definitionsIn(lines: string): ReadonlyMap<string, Definition> {
  const found = lines === "" ? [] : fromMarkdown(lines).children;
  return new Map(
    found.flatMap((node) => (node.type === "definition" ? [[node.identifier, node]] : [])),
  );
}
