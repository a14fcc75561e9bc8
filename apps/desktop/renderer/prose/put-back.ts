// The last step behind the parser: doubles become the characters that they stand for, and
// formulas and the marks of notes elements of their own.

import { tellsLanguage } from "@orvane/protocol/fenced-code";
import type { Element, ElementContent, Root, RootContent } from "hast";
import { addressAsWritten, asWritten, type Piece, piecesOf } from "./doubles.ts";
import { unfinished } from "./marks.ts";
import { keepOrder } from "./turning-signs.ts";
import { sayHost } from "./unsaid-host.ts";

export const formulaTag = "orvane-formula";
export const noteTag = "orvane-note";

/**
 * Each sentence is a text of its own. A text that grows is another one to the browser, and
 * whoever has selected something in it would lose that with the next word.
 */
function sentencesOf(text: string): ElementContent[] {
  const sentences = text.match(/[^.!?。！？]+[.!?。！？]*|[.!?。！？]+/g) ?? [];
  return sentences.flatMap((value) => keepOrder({ type: "text", value }, false));
}

function elementOf({ kind, text }: Piece): Element {
  const children: ElementContent[] = [{ type: "text", value: text }];
  if (kind === "address")
    return sayHost({ type: "element", tagName: "a", properties: { href: text }, children });
  const properties = kind === "note" ? { dataNote: text.slice(2, -1) } : { dataKind: kind };
  return {
    type: "element",
    tagName: kind === "note" ? noteTag : formulaTag,
    properties,
    children,
  };
}

/** Code in the language of formulas is one. */
function formulaOf(node: RootContent | ElementContent): Element | undefined {
  const [code] = node.type === "element" && node.tagName === "pre" ? node.children : [];
  const [text] = code?.type === "element" ? code.children : [];
  if (code?.type !== "element" || text?.type !== "text") return undefined;
  const { className } = code.properties;
  const isFormula = Array.isArray(className) && className.includes("language-math");
  return isFormula
    ? elementOf({ kind: "display", text: `$$\n${text.value.trimEnd()}\n$$` })
    : undefined;
}

/** People begin code right behind its marks, where the parser looks for its language. */
function withFirstLine(code: Element): void {
  const { className, metastring } = code.properties;
  const [text] = code.children;
  const named = Array.isArray(className) ? String(className[0] ?? "") : "";
  const language = named.replace(/^language-/, "");
  const about = typeof metastring === "string" ? metastring.trim() : "";
  const firstLine = `${language} ${about}`.trimEnd();
  if (about === unfinished || tellsLanguage(firstLine) || text?.type !== "text") return;
  text.value = `${firstLine}\n${text.value}`;
  code.properties = {};
}

function putBackIn(parent: Root | Element, isCode: boolean, isBlock = false): void {
  for (const child of parent.children) {
    if (child.type !== "element") continue;
    const { tagName } = child;
    const [code] = tagName === "pre" ? child.children : [];
    if (code?.type === "element") withFirstLine(code);
    const { properties } = child;
    for (const [name, value] of Object.entries(properties)) {
      if (typeof value !== "string") continue;
      const isAddress = name === "href" || name === "src";
      properties[name] = isAddress ? addressAsWritten(value) : asWritten(value);
    }
    const isPre = isBlock || tagName === "pre";
    putBackIn(child, isCode || isPre || tagName === "code", isPre);
    if (tagName === "a") sayHost(child);
  }
  parent.children = parent.children.flatMap((child): ElementContent[] => {
    if (child.type !== "text") return [formulaOf(child) ?? (child as ElementContent)];
    if (isCode) {
      const value = asWritten(child.value);
      if (isBlock) return [{ ...child, value }];
      // What begins below its marks begins there nevertheless.
      return keepOrder({ ...child, value: value.replace(/^\n/, "") }, true);
    }
    const isInLink = parent.type === "element" && parent.tagName === "a";
    return piecesOf(child.value).flatMap((piece) =>
      piece.kind === "text" || (isInLink && piece.kind === "address")
        ? sentencesOf(piece.text)
        : [elementOf(piece)],
    );
  });
}

export const putBack = () => (tree: Root) => putBackIn(tree, false);
