// The tree of a text of which it is known what its writer meant as marks.

import type { Code, List, ListItem, Literal, Nodes, Root, Text } from "mdast";
import { fromMarkdown, type Extension as Writing } from "mdast-util-from-markdown";
import { gfmFromMarkdown } from "mdast-util-gfm";
import { parse } from "micromark";
import { cjkFriendlyExtension } from "micromark-extension-cjk-friendly";
import { gfmStrikethroughCjkFriendly } from "micromark-extension-cjk-friendly-gfm-strikethrough";
import { gfm } from "micromark-extension-gfm";
import type { Construct, Event, Extension, State } from "micromark-util-types";
import { tellsLanguage } from "../fenced-code.ts";
import { firstLetter, isKept, type Kept, lettersOf, type MarkedText } from "./letters.ts";
import { unfinished } from "./marks.ts";

/** A formula with its marks, a note's name in its brackets, a bare address, or a mention. */
export interface KeptNode extends Literal {
  readonly type: "kept";
  readonly kept: Kept;
}

declare module "mdast" {
  interface RootContentMap {
    kept: KeptNode;
  }
  interface PhrasingContentMap {
    kept: KeptNode;
  }
}

declare module "micromark-util-types" {
  interface TokenTypeMap {
    kept: "kept";
  }
}

/** How kept letters are written in HTML, which is read once more. */
export type KeptInHtml = (text: string, kept: Kept) => string;

export const asText: KeptInHtml = (text) => text.replaceAll("&", "&amp;").replaceAll("<", "&lt;");

/** For a line that belongs to no text: it begins neither a list nor a heading. */
export const inLine: Extension = {
  disable: {
    null: [
      ...["list", "blockQuote", "headingAtx", "thematicBreak", "codeIndented", "codeFenced"],
      ...["definition", "htmlFlow", "table", "gfmFootnoteDefinition", "gfmFootnoteCall"],
    ],
  },
};

export function parseMarked(
  marked: MarkedText,
  inHtml: KeptInHtml = asText,
  ...more: readonly Extension[]
): Root {
  const parts = new Map(
    marked.kept
      .filter(({ kind }) => kind !== "text" && kind !== "wide")
      .map((kept) => [kept.start, kept]),
  );
  const events = parse({ extensions: [...grammar, reading(marked.text, parts), ...more] })
    .document()
    .write(lettersOf(marked));
  return fromMarkdown("x", {
    extensions: [alreadyRead(events)],
    mdastExtensions: [gfmFromMarkdown(), writing(marked, parts, inHtml)],
  });
}

/** What makes the tree also reads the text, but only a string. It is given one letter to read. */
function alreadyRead(events: Event[]): Extension {
  const letter: Construct & { readonly exit: () => undefined } = {
    tokenize: (effects, ok) => (code) => {
      effects.enter("data");
      effects.consume(code);
      effects.exit("data");
      return ok;
    },
    exit: () => undefined,
    resolveAll: () => events,
  };
  return { document: { ["x".charCodeAt(0)]: letter } };
}

type Parts = ReadonlyMap<number, Kept>;

function reading(text: string, parts: Parts): Extension {
  const part: Construct = {
    tokenize(effects, ok, nok) {
      const end = parts.get(this.now().offset)?.end;
      const inside: State = (code) => {
        if (isKept(code) && this.now().offset !== end) {
          effects.consume(code);
          return inside;
        }
        effects.exit("kept");
        return ok(code);
      };
      return (code) => {
        if (end === undefined) return nok(code);
        effects.enter("kept");
        effects.consume(code);
        return inside;
      };
    },
  };
  return {
    text: Object.fromEntries(Array.from(parts.values(), (kept) => [firstLetter(text, kept), part])),
  };
}

/** Some systems end a line with two signs. */
function endLinesAlike(node: Nodes): void {
  if ("value" in node) node.value = node.value.replace(/\r\n?/g, "\n");
  if ("children" in node) for (const child of node.children) endLinesAlike(child);
}

/** What the parser's tree says less than the text did. */
function keepAll(node: Nodes, text: string): void {
  if (node.type === "code") beginCode(node);
  else if ("children" in node && node.type !== "paragraph") {
    if (node.type === "list" && node.ordered) keepNumbers(node, text);
    for (const child of node.children) keepAll(child, text);
  }
}

/** People begin code right behind its marks, where the parser looks for its language. */
function beginCode(code: Code): void {
  const firstLine = [code.lang, code.meta].filter(Boolean).join(" ");
  if (code.meta === unfinished || tellsLanguage(firstLine)) return;
  const value = code.value === "" ? firstLine : `${firstLine}\n${code.value}`;
  Object.assign(code, { lang: null, meta: null, value });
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

/** Only where it doesn't follow the one before. */
export function numberOf({ data }: ListItem): number | undefined {
  const { hProperties } = (data ?? {}) as { readonly hProperties?: { readonly value?: unknown } };
  return hProperties?.value === undefined ? undefined : Number(hProperties.value);
}

function writing({ text, kept }: MarkedText, parts: Parts, inHtml: KeptInHtml): Writing {
  let next = 0;
  return {
    transforms: [(tree) => keepAll(tree, text), ...(text.includes("\r") ? [endLinesAlike] : [])],
    enter: {
      kept(token) {
        const found = parts.get(token.start.offset) as Kept;
        const value = this.sliceSerialize(token);
        // A link holds no others.
        const isInLink = this.stack.some(({ type }) => type === "link" || type === "linkReference");
        const isWords = isInLink && (found.kind === "address" || found.kind === "mention");
        this.enter(isWords ? { type: "text", value } : { type: "kept", kept: found, value }, token);
      },
    },
    exit: {
      kept(token) {
        this.exit(token);
      },
      htmlFlowData({ start, end }) {
        const written: string[] = [];
        let done = start.offset;
        for (let one = kept[next]; one && one.start < end.offset; one = kept[next]) {
          next += 1;
          if (one.start < done) continue;
          written.push(text.slice(done, one.start), inHtml(text.slice(one.start, one.end), one));
          done = one.end;
        }
        const tail = this.stack.pop() as Text;
        tail.value += written.join("") + text.slice(done, end.offset);
      },
    },
  };
}

/**
 * The rule for stressed words moves within the piece of text that a mark ends in, and would take
 * the next piece for that one.
 */
function withinPiece(rule: Construct): Construct {
  return {
    ...rule,
    tokenize(effects, ok, nok) {
      return rule.tokenize.call(
        this,
        effects,
        (code) => {
          const mark = this.events.at(-1)?.[1];
          if (mark && mark.end._bufferIndex < 0) {
            const { start, end } = mark;
            const _bufferIndex = start._bufferIndex + end.offset - start.offset;
            mark.end = { ...end, _index: start._index, _bufferIndex };
          }
          return ok(code);
        },
        nok,
      );
    },
  };
}

const { text: stressed, ...ofSpans } = cjkFriendlyExtension();
const grammar: readonly Extension[] = [
  {
    ...ofSpans,
    text: Object.fromEntries(
      Object.entries(stressed ?? {}).map(([mark, rule]) => [mark, withinPiece(rule as Construct)]),
    ),
  },
  gfm(),
  gfmStrikethroughCjkFriendly(),
];
