// The renderer cuts a message into blocks and draws each by itself, so mentions,
// whose ranges count from the start of the message, must find their block first.

import { ENTITY_TAG } from "@orvane/protocol/prose-tags";
import { createElement } from "react";
import { Block, type BlockProps, defaultRehypePlugins } from "streamdown";
import { blocksOf, type PlacedBlock } from "./blocks.ts";
import { asWritten } from "./doubles.ts";
import { stripEntityNonce, wrapMentionEntities } from "./mark-entities.ts";
import { isMentionText, type MentionRange } from "./mentions/ranges.ts";

/**
 * Made once when the module loads. The step that wraps mentions and the one that strips the nonce
 * again must be given the same value.
 */
const nonce = crypto.randomUUID();

type TreeSteps = NonNullable<BlockProps["rehypePlugins"]>;

export interface EntityBlocks {
  readonly split: (markdown: string) => string[];
  readonly Block: (props: BlockProps) => React.ReactNode;
}

/**
 * The renderer has to call split before it draws: split fills placed and starts, and Block finds
 * its mentions through them. A block that split has not seen gets the given steps unchanged.
 */
export function entityAwareBlocks(ranges: readonly MentionRange[]): EntityBlocks {
  let placed: readonly MentionRange[] = [];
  const starts = new Map<string, PlacedBlock>();
  // The renderer draws a block again when its list of steps is another one.
  const known = new WeakMap<TreeSteps, Map<string, TreeSteps>>();
  // The index keeps two blocks with the same text apart, since their mentions may differ. Index
  // and content are also all that Block receives to find its place again.
  const keyOf = (index: number, markdown: string) => `${index}\0${markdown}`;

  const split = (markdown: string) => {
    placed = ranges.map((range) => withoutCarriageReturns(range, markdown));
    starts.clear();
    const blocks = blocksOf(markdown.replace(/\r\n?/g, "\n"));
    for (const [index, block] of blocks.entries()) starts.set(keyOf(index, block.markdown), block);
    return blocks.map((block) => block.markdown);
  };

  const makeSteps = (given: TreeSteps, key: string): TreeSteps => {
    const block = starts.get(key);
    const entities = block ? entitiesOfBlock(placed, block) : [];
    // The given list itself goes back, not a copy, so a block without mentions keeps the same list
    // from one drawing to the next.
    if (entities.length === 0) return given;
    // The order matters: mentions are wrapped first, the sanitizer among the given steps is told
    // to let their tag through, and the nonce is stripped last.
    return [
      [wrapMentionEntities, { entities, nonce }],
      ...given.map(allowEntities),
      [stripEntityNonce, { nonce }],
    ];
  };

  const stepsOf = (given: TreeSteps, index: number, markdown: string): TreeSteps => {
    const byKey = known.get(given) ?? new Map<string, TreeSteps>();
    known.set(given, byKey);
    const key = keyOf(index, markdown);
    const steps = byKey.get(key) ?? makeSteps(given, key);
    byKey.set(key, steps);
    return steps;
  };

  return {
    split,
    Block: (props) => {
      const given = props.rehypePlugins ?? noSteps;
      const rehypePlugins = stepsOf(given, props.index, props.content);
      return createElement(Block, { ...props, rehypePlugins });
    },
  };
}

/**
 * One shared list, because a new empty one at each drawing would be a new key in known and would
 * miss the steps already made.
 */
const noSteps: TreeSteps = [];

function withoutCarriageReturns(range: MentionRange, markdown: string): MentionRange {
  // Only a pair shortens the text, as a lone carriage return is exchanged one for one. In "a\r\nb"
  // the b stands at 3; one pair lies before it, so it moves to 2, its place in "a\nb".
  const offset = (at: number) => at - (markdown.slice(0, at).match(/\r\n/g)?.length ?? 0);
  return markdown.includes("\r")
    ? { ...range, start: offset(range.start), end: offset(range.end) }
    : range;
}

function entitiesOfBlock(
  ranges: readonly MentionRange[],
  { markdown, start, offset }: PlacedBlock,
): MentionRange[] {
  // Turns places in the message into places in the block. With start 10 and offset 2, ahead is -8,
  // and a range from 12 to 16 becomes 4 to 8. Ranges that reach beyond the block are dropped, and
  // so are those whose text there no longer reads as the mention.
  const ahead = offset - start;
  return ranges
    .filter((range) => range.start >= start && range.end + ahead <= markdown.length)
    .map((range) => ({ ...range, start: range.start + ahead, end: range.end + ahead }))
    .filter(({ start: from, end: to, data }) =>
      isMentionText(asWritten(markdown.slice(from, to)), data.kind, data.name, true),
    );
}

const sanitizer = (defaultRehypePlugins.sanitize as [unknown, SanitizerOptions])[0];

interface SanitizerOptions {
  readonly tagNames?: readonly string[];
  readonly attributes?: Readonly<Record<string, readonly unknown[]>>;
}

function allowEntities(step: TreeSteps[number]): TreeSteps[number] {
  // The sanitizer is known by its function, so a list of steps may hold it anywhere. A step given
  // without options is no array and passes as it is.
  if (!Array.isArray(step) || step[0] !== sanitizer) return step;
  const options = step[1] as SanitizerOptions;
  // Extends a copy, because blocks without mentions go on using the given options.
  const extended = {
    ...options,
    tagNames: [...(options.tagNames ?? []), ENTITY_TAG],
    attributes: { ...options.attributes, [ENTITY_TAG]: ["dataEntity"] },
  };
  return [step[0], extended];
}
