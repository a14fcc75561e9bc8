// A passage in blocks, each of which pages draw by itself: while a text arrives only its last block
// changes, and what somebody has selected above stays selected.

import type { Root, RootContent } from "mdast";
import { type ProsePassage, type Reading, treeOf } from "./prose-text.ts";

export interface Block {
  readonly start: number;
  readonly text: string;
  readonly tree: Root;
}

/** Blocks that were known before are the same ones, as long as they say the same. */
export function blocksOf(
  passage: ProsePassage,
  reading: Reading,
  before: readonly Block[] = [],
): readonly Block[] {
  const written = (passage.head ?? "") + passage.text;
  const settled = passage.isOpen ? settledIn(before, written) : [];
  const start = settled.reduce((end, { text }) => end + text.length, 0);
  const rest = start === 0 ? passage : { ...passage, head: "", text: written.slice(start) };
  const { children, data } = treeOf(rest, reading);
  const groups = grouped(children);
  const found = groups.map((group, index): Block => {
    const from = index === 0 ? 0 : (group[0]?.position?.start.offset ?? 0);
    const end = groups[index + 1]?.[0]?.position?.start.offset;
    const text = written.slice(start + from, end === undefined ? undefined : start + end);
    return {
      start: start + from,
      text,
      tree: { type: "root", children: group, ...(data && { data }) },
    };
  });
  return [...settled, ...found];
}

/** The next letters belong to the last block, which may be one with those right above. */
function settledIn(before: readonly Block[], written: string): readonly Block[] {
  let count = Math.max(0, before.length - 1);
  while (count > 0 && !/\n[ \t]*\n$/.test(before[count - 1]?.text ?? "")) count -= 1;
  const settled = before.slice(0, count);
  return settled.every(({ start, text }) => written.startsWith(text, start)) ? settled : [];
}

/** What stands between two tags belongs to one element. */
function grouped(children: readonly RootContent[]): RootContent[][] {
  const groups: RootContent[][] = [];
  let open = 0;
  for (const child of children) {
    if (open > 0) groups.at(-1)?.push(child);
    else groups.push([child]);
    if (child.type !== "html") continue;
    for (const [, slash] of child.value.matchAll(/<(\/?)(?!(?:br|hr|img|source)\b)[a-z][^<>]*>/gi))
      open = Math.max(0, open + (slash ? -1 : 1));
  }
  return groups;
}
