// All paragraphs of a document with their addresses, however deep they stand.

import type { Block, DocModel } from "@orvane/core/models/word-document";
import type { Paragraph } from "@orvane/core/models/word-text";
import { collectStories } from "./document-stories.ts";
import { sourceKey } from "./resource-keys.ts";
import type { StoryKind, StorySource } from "./story-source.ts";

export function* walkParagraphs(document: DocModel): Generator<[Paragraph, StorySource]> {
  yield* walkBlocks(document.body, { story: "body", storyInstance: "body", path: [] });
  for (const [key, blocks] of collectStories(document)) {
    const colon = key.indexOf(":");
    const story = key.slice(0, colon) as StoryKind;
    yield* walkBlocks(blocks, { story, storyInstance: key.slice(colon + 1), path: [] });
  }
}

export function* walkBlocks(
  blocks: readonly Block[],
  source: StorySource,
): Generator<[Paragraph, StorySource]> {
  for (const [index, block] of blocks.entries()) {
    const own = { ...source, path: [...source.path, index] };
    if (block.type === "table") {
      for (const [rowIndex, { cells }] of block.rows.entries()) {
        for (const [cellIndex, { content }] of cells.entries())
          yield* walkBlocks(content, { ...own, path: [...own.path, rowIndex, cellIndex] });
      }
    }
    if (block.type !== "paragraph") continue;
    yield [block, own];
    for (const [runIndex, run] of block.runs.entries()) {
      if (run.type !== "shape" || !run.textBoxContent) continue;
      const host = { ...own, path: [...own.path, runIndex] };
      const box = { story: "textbox", storyInstance: sourceKey(host), path: [] } as const;
      yield* walkBlocks(run.textBoxContent, box);
    }
  }
}
