// The renderer parses each block of a text by itself. Here it is handed what our own parser made
// of them.

import type { Block as ProseBlock } from "@orvane/protocol/prose/blocks";
import type { Root } from "mdast";
import { createElement, type ReactNode, useMemo, useState } from "react";
import { Block, type BlockProps, Streamdown, type StreamdownProps } from "streamdown";
import type { Processor } from "unified";
import { handlers } from "./part-elements.ts";

type Steps = NonNullable<BlockProps["remarkPlugins"]>;

function giveTree(this: Processor, { tree }: { readonly tree: () => Root }) {
  this.parser = tree;
}

class DrawnBlocks {
  blocks: readonly ProseBlock[] = [];
  /** The renderer draws a block again when its list of steps is another one. */
  readonly #known = new WeakMap<ProseBlock, { readonly given: Steps; readonly steps: Steps }>();

  readonly Block = (props: BlockProps): ReactNode =>
    createElement(Block, { ...props, remarkPlugins: this.#stepsOf(props) });

  #stepsOf({ index, remarkPlugins: given = [] }: BlockProps): Steps {
    const block = this.blocks[index];
    if (!block) return given;
    let known = this.#known.get(block);
    if (known?.given !== given) {
      known = { given, steps: [...given, [giveTree, { tree: () => block.tree }]] };
      this.#known.set(block, known);
    }
    return known.steps;
  }
}

const toPage = { handlers } as NonNullable<StreamdownProps["remarkRehypeOptions"]>;

interface DrawnMarkdownProps extends StreamdownProps {
  readonly blocks: readonly ProseBlock[];
}

export function DrawnMarkdown({ blocks, ...props }: DrawnMarkdownProps) {
  const [drawn] = useState(() => new DrawnBlocks());
  drawn.blocks = blocks;
  const split = useMemo(() => () => blocks.map(({ text }) => text), [blocks]);
  return (
    <Streamdown
      {...props}
      // What a text leaves open is seen to by now.
      parseIncompleteMarkdown={false}
      remarkRehypeOptions={toPage}
      parseMarkdownIntoBlocksFn={split}
      BlockComponent={drawn.Block}
    >
      {blocks.map(({ text }) => text).join("")}
    </Streamdown>
  );
}
