// All paragraphs of a document with their addresses, however deep they stand.

import type { Block, DocModel } from "@orvane/core/models/word-document";
import type { Paragraph } from "@orvane/core/models/word-text";
import type { Steps } from "../flow/steps.ts";
import { sourceKey } from "../paragraph/resource-keys.ts";
import type { StoryKind, StorySource } from "../paragraph/story-source.ts";
import { collectStories } from "./document-stories.ts";

/** A step visits no more of them. */
export const STEP_PARAGRAPHS = 500;

/** Few ask for the address: a long table would have thousands of them. */
export type ParagraphVisitor = (paragraph: Paragraph, sourceOf: () => StorySource) => void;

/** All stories share one count: notes are many, and short. */
interface Pace {
  visited: number;
}

/**
 * The body is walked first, then the other stories in the order that collectStories gives them.
 * Nothing is visited until the generator is iterated.
 */
export function* visitParagraphs(document: DocModel, visit: ParagraphVisitor): Steps<void> {
  const pace = { visited: 0 };
  yield* visitStory(document.body, { story: "body", storyInstance: "body" }, visit, pace);
  for (const [key, blocks] of collectStories(document)) {
    // Only the first colon splits the key, so an instance may hold colons of its own.
    const colon = key.indexOf(":");
    const story = key.slice(0, colon) as StoryKind;
    yield* visitStory(blocks, { story, storyInstance: key.slice(colon + 1) }, visit, pace);
  }
}

export function* visitStory(
  blocks: readonly Block[],
  story: Omit<StorySource, "path">,
  visit: ParagraphVisitor,
  pace: Pace = { visited: 0 },
): Steps<void> {
  const path: number[] = [];
  // One array serves the whole story and changes as the walk goes on. The copy lets a visitor keep
  // the address, but it has to be asked for during the visit: later the path points elsewhere.
  const sourceOf = () => ({ ...story, path: [...path] });
  const visitBlocks = function* (list: readonly Block[]): Steps<void> {
    for (const [index, block] of list.entries()) {
      path.push(index);
      if (block.type === "paragraph") {
        visit(block, sourceOf);
        if (block.runs.some(({ type }) => type === "shape")) yield* visitTextBoxes(block);
        pace.visited += 1;
        if (pace.visited % STEP_PARAGRAPHS === 0) yield;
      }
      if (block.type === "table")
        for (const [rowIndex, { cells }] of block.rows.entries())
          for (const [cellIndex, { content }] of cells.entries()) {
            // With a table as block 4, the first paragraph in the second cell of its first row has
            // the path [4, 0, 1, 0].
            path.push(rowIndex, cellIndex);
            yield* visitBlocks(content);
            path.length -= 2;
          }
      path.pop();
    }
  };
  const visitTextBoxes = function* ({ runs }: Paragraph): Steps<void> {
    for (const [runIndex, run] of runs.entries()) {
      if (run.type !== "shape" || !run.textBoxContent) continue;
      // A text box is a story of its own, whose paths start anew. The run index at the end of its
      // host's path keeps two boxes of one paragraph apart. The count is passed on, so long boxes
      // make the walk pause too.
      const { path: own, ...host } = sourceOf();
      const storyInstance = sourceKey({ ...host, path: [...own, runIndex] });
      yield* visitStory(run.textBoxContent, { story: "textbox", storyInstance }, visit, pace);
    }
  };
  yield* visitBlocks(blocks);
}
