// The renderer parses each block of a text by itself, and only from a string. Here it learns what
// is known of the letters in it.

import type { Kept, MarkedText } from "@orvane/protocol/prose/letters";
import { parseMarked } from "@orvane/protocol/prose/parse";
import type { Root } from "mdast";
import { createElement, type ReactNode, useMemo, useState } from "react";
import { Block, type BlockProps, Streamdown, type StreamdownProps } from "streamdown";
import type { Processor } from "unified";
import { blocksOf } from "./blocks.ts";
import { handlers, keptInHtml } from "./kept-elements.ts";

type Steps = NonNullable<BlockProps["remarkPlugins"]>;

function readMarked(this: Processor, { kept }: { readonly kept: readonly Kept[] }) {
  this.parser = (text: string): Root => parseMarked({ text, kept }, keptInHtml);
}

interface KnownSteps {
  readonly given: Steps | undefined;
  readonly kept: string;
  readonly steps: Steps;
}

class DrawnBlocks {
  #blocks: readonly MarkedText[] = [];
  /** The renderer draws a block again when its list of steps is another one. */
  readonly #known = new Map<number, KnownSteps>();

  split(marked: MarkedText): string[] {
    this.#blocks = blocksOf(marked);
    return this.#blocks.map(({ text }) => text);
  }

  readonly Block = (props: BlockProps): ReactNode =>
    createElement(Block, { ...props, remarkPlugins: this.#stepsOf(props) });

  #stepsOf({ index, remarkPlugins: given }: BlockProps): Steps {
    const kept = this.#blocks[index]?.kept ?? [];
    const key = JSON.stringify(kept);
    let known = this.#known.get(index);
    if (known?.given !== given || known?.kept !== key) {
      known = { given, kept: key, steps: [...(given ?? []), [readMarked, { kept }]] };
      this.#known.set(index, known);
    }
    return known.steps;
  }
}

const toPage = { handlers } as NonNullable<StreamdownProps["remarkRehypeOptions"]>;

interface DrawnMarkdownProps extends StreamdownProps {
  readonly marked: MarkedText;
}

export function DrawnMarkdown({ marked, ...props }: DrawnMarkdownProps) {
  const [blocks] = useState(() => new DrawnBlocks());
  const split = useMemo(() => () => blocks.split(marked), [blocks, marked]);
  return (
    <Streamdown
      {...props}
      // What a text leaves open is seen to by now.
      parseIncompleteMarkdown={false}
      remarkRehypeOptions={toPage}
      parseMarkdownIntoBlocksFn={split}
      BlockComponent={blocks.Block}
    >
      {marked.text}
    </Streamdown>
  );
}
