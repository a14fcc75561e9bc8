// The tree of a text that is read as a whole, as for a document that is made of it. It has only
// what every such tree has.

import type { DefinitionContent, Nodes, PhrasingContent, Root, RootContent } from "mdast";
import { innerFormula } from "./formulas.ts";
import type { Part } from "./parse.ts";
import { type ProsePassage, readProse, treeOf } from "./prose-text.ts";

export function wholeTree(text: string): Root {
  const { passages, notes } = readProse(text, false, false, true);
  const told = notes.map(
    ({ name, passage }): DefinitionContent => ({
      type: "footnoteDefinition",
      identifier: name,
      label: name,
      children: blocksOf(passage) as [],
    }),
  );
  return { type: "root", children: [...passages.flatMap(blocksOf), ...told] };
}

function blocksOf(passage: ProsePassage): RootContent[] {
  const tree = treeOf(passage);
  const parents: Nodes[] = [tree];
  for (let parent = parents.pop(); parent; parent = parents.pop()) {
    if (!("children" in parent)) continue;
    const children = parent.children as Nodes[];
    for (const [at, child] of children.entries()) {
      if (child.type === "part") children[at] = ordinary(child);
      else parents.push(child);
    }
  }
  return tree.children;
}

function ordinary({ kind, value }: Part): PhrasingContent {
  if (kind !== "note") return { type: "text", value: innerFormula(value).trim() };
  const name = value.slice(2, -1);
  return { type: "footnoteReference", identifier: name, label: name };
}
