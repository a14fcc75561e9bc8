// The renderer parses each block of a text by itself. Here it is handed what our own parser made
// of them: it knows blocks by names, and asks for their trees.

import type { Block } from "@orvane/protocol/prose/blocks";
import type { Root } from "mdast";
import { useMemo } from "react";
import { defaultRemarkPlugins, Streamdown, type StreamdownProps } from "streamdown";
import type { Processor } from "unified";
import { handlers } from "./part-elements.ts";

const names = new WeakMap<Block, string>();
const blocksByName = new Map<string, WeakRef<Block>>();
const forgotten = new FinalizationRegistry<string>((name) => blocksByName.delete(name));
let last = 0;

function nameOf(block: Block): string {
  let name = names.get(block);
  if (name === undefined) {
    last += 1;
    name = String(last);
    names.set(block, name);
    blocksByName.set(name, new WeakRef(block));
    forgotten.register(block, name);
  }
  return name;
}

function giveTrees(this: Processor) {
  this.parser = (name: string): Root =>
    blocksByName.get(name)?.deref()?.tree ?? { type: "root", children: [] };
}

const fromTrees = [...Object.values(defaultRemarkPlugins), giveTrees];
const toPage = { handlers } as NonNullable<StreamdownProps["remarkRehypeOptions"]>;

interface DrawnMarkdownProps extends StreamdownProps {
  readonly blocks: readonly Block[];
}

export function DrawnMarkdown({ blocks, ...props }: DrawnMarkdownProps) {
  const split = useMemo(() => () => blocks.map(nameOf), [blocks]);
  return (
    <Streamdown
      {...props}
      remarkPlugins={fromTrees}
      // What a text leaves open is seen to by now.
      parseIncompleteMarkdown={false}
      remarkRehypeOptions={toPage}
      parseMarkdownIntoBlocksFn={split}
    >
      {blocks.map(({ text }) => text).join("")}
    </Streamdown>
  );
}
