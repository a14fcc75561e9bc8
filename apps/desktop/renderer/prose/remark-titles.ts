/*
 * Puts the title of a remark in bold at the head of its quote. The plugin changes the tree in
 * place, from the innermost elements outwards.
 */
import { remarkTitle } from "@orvane/protocol/remark-titles";
import type { Element, Root } from "hast";

function titleRemarksIn(parent: Root | Element): void {
  const elements = (parent.children as Element[]).filter(({ type }) => type === "element");
  for (const element of elements) titleRemarksIn(element);
  const [words] = elements;
  const isQuote = parent.type === "element" && parent.tagName === "blockquote";
  const [text] = isQuote && words?.tagName === "p" ? words.children : [];
  if (text?.type !== "text") return;
  const value = remarkTitle(text.value);
  if (value === undefined) return;
  // The title has the length of its word in the text: for one of four letters, seven characters
  // go, brackets and "!" included.
  text.value = text.value.slice(value.length + "[!]".length);
  const children = [{ type: "text", value } as const];
  words?.children.unshift({ type: "element", tagName: "strong", properties: {}, children });
}

export const titleRemarks = () => titleRemarksIn;
