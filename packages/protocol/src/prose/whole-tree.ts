// The tree of a text that is read as a whole, as for a document that is made of it. It has only
// what every such tree has.

import type { DefinitionContent, Nodes, PhrasingContent, Root, RootContent } from "mdast";
import { innerFormula } from "./formulas.ts";
import { parseMarked } from "./parse.ts";
import { markedText, type ProsePassage, readProse } from "./prose-text.ts";

export function wholeTree(text: string): Root {
  const { passages, notes } = readProse(text, false, false, false, true);
  const blocks = passages.flatMap(blocksOf);
  const definitions = notes.map(
    ({ name, passage }): DefinitionContent => ({
      type: "footnoteDefinition",
      identifier: name,
      label: name,
      children: blocksOf(passage) as [],
    }),
  );
  // Where links lead is told ahead of each passage.
  const isAhead = ({ type }: RootContent) => type === "definition";
  return {
    type: "root",
    children: [
      ...blocks.filter((block) => !isAhead(block)),
      ...definitions,
      ...blocks.filter(isAhead),
    ],
  };
}

function blocksOf(passage: ProsePassage): RootContent[] {
  if (passage.kind !== "markdown")
    return [{ type: "paragraph", children: [{ type: "text", value: passage.text }] }];
  const tree = parseMarked(markedText(passage, false));
  const parents: Nodes[] = [tree];
  for (let parent = parents.pop(); parent; parent = parents.pop()) {
    if (!("children" in parent)) continue;
    const children = parent.children as Nodes[];
    for (const [at, child] of children.entries()) {
      if (child.type === "kept") children[at] = ordinary(child.value, child.kept.kind);
      else parents.push(child);
    }
  }
  return tree.children;
}

function ordinary(value: string, kind: string): PhrasingContent {
  if (kind === "address") return { type: "link", url: value, children: [{ type: "text", value }] };
  if (kind !== "note") return { type: "text", value: innerFormula(value).trim() };
  const name = value.slice(2, -1);
  return { type: "footnoteReference", identifier: name, label: name };
}
