// The last step behind the parser: doubles become the characters that they stand for, and
// formulas and the marks of notes elements of their own.

import type { Element, ElementContent, Root, RootContent } from "hast";
import { addressAsWritten, asWritten, type Piece, piecesOf } from "./doubles.ts";

export const formulaTag = "orvane-formula";
export const noteTag = "orvane-note";

function elementOf({ kind, text }: Piece): ElementContent {
  if (kind === "text") return { type: "text", value: text };
  const properties = kind === "note" ? { dataNote: text.slice(2, -1) } : { dataKind: kind };
  return {
    type: "element",
    tagName: kind === "note" ? noteTag : formulaTag,
    properties,
    children: [{ type: "text", value: text }],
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
    ? (elementOf({ kind: "display", text: `$$\n${text.value.trimEnd()}\n$$` }) as Element)
    : undefined;
}

/** "js {3}", "ts title=a.ts" and "mermaid unfinished" say how code is to be shown. */
const aboutCode = /[={:.]|^unfinished$/;

/** People begin code right behind its marks, where the parser looks for its language. */
function withFirstLine(code: Element): void {
  const { className, metastring } = code.properties;
  const [text] = code.children;
  const named = Array.isArray(className) ? String(className[0] ?? "") : "";
  const language = named.replace(/^language-/, "");
  const about = typeof metastring === "string" ? metastring.trim() : "";
  const isLanguage = /^[\w+#.-]*$/.test(language) && (about === "" || aboutCode.test(about));
  if (isLanguage || text?.type !== "text") return;
  text.value = `${`${language} ${about}`.trimEnd()}\n${text.value}`;
  code.properties = {};
}

function putBackIn(parent: Root | Element, isCode: boolean): void {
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
    putBackIn(child, isCode || tagName === "code" || tagName === "pre");
  }
  parent.children = parent.children.flatMap((child): ElementContent[] => {
    if (child.type !== "text") return [formulaOf(child) ?? (child as ElementContent)];
    if (isCode) return [{ ...child, value: asWritten(child.value) }];
    const pieces = piecesOf(child.value);
    return pieces.length === 1 && pieces[0]?.kind === "text"
      ? [{ ...child, value: pieces[0].text }]
      : pieces.map(elementOf);
  });
}

export const putBack = () => (tree: Root) => putBackIn(tree, false);
