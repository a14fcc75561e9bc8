/*
 * Joins a node's text depth first; comments and undefined add nothing.
 */
import type { ElementContent } from "hast";

export function nodeText(node: ElementContent | undefined): string {
  if (node?.type === "text") return node.value;
  return node?.type === "element" ? node.children.map(nodeText).join("") : "";
}
