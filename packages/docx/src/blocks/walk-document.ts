// All paragraphs of a document with their addresses, however deep they stand.

import type { Block, DocModel } from "@orvane/core/models/word-document";
import type { Paragraph } from "@orvane/core/models/word-text";
import { collectStories } from "./document-stories.ts";
import { sourceKey } from "./resource-keys.ts";
import type { StoryKind, StorySource } from "./story-source.ts";

/** Few ask for the address: a long table would have thousands of them. */
export type ParagraphVisitor = (paragraph: Paragraph, sourceOf: () => StorySource) => void;

export function visitParagraphs(document: DocModel, visit: ParagraphVisitor): void {
  visitStory(document.body, { story: "body", storyInstance: "body" }, visit);
  for (const [key, blocks] of collectStories(document)) {
    // Only the first colon parts the kind from the instance, so an instance may hold colons
    // itself: "kind:a:b" gives "kind" and "a:b".
    const colon = key.indexOf(":");
    const story = key.slice(0, colon) as StoryKind;
    visitStory(blocks, { story, storyInstance: key.slice(colon + 1) }, visit);
  }
}

function visitStory(
  blocks: readonly Block[],
  story: Omit<StorySource, "path">,
  visit: ParagraphVisitor,
): void {
  const path: number[] = [];
  // The path is one array that changes throughout the walk, hence the copy. A visitor has to ask
  // during its call; later the path stands elsewhere or is empty.
  const sourceOf = () => ({ ...story, path: [...path] });
  const visitBlocks = (list: readonly Block[]) => {
    for (const [index, block] of list.entries()) {
      path.push(index);
      if (block.type === "paragraph") visitParagraph(block);
      if (block.type === "table")
        for (const [rowIndex, { cells }] of block.rows.entries())
          for (const [cellIndex, { content }] of cells.entries()) {
            // A cell adds two steps: the paragraph at 3 in row 0, cell 1 of block 2 has the path
            // 2, 0, 1, 3.
            path.push(rowIndex, cellIndex);
            visitBlocks(content);
            path.length -= 2;
          }
      path.pop();
    }
  };
  const visitParagraph = (paragraph: Paragraph) => {
    visit(paragraph, sourceOf);
    for (const [runIndex, run] of paragraph.runs.entries()) {
      if (run.type !== "shape" || !run.textBoxContent) continue;
      // A text box is a story of its own whose paths start afresh. Its instance is the key of the
      // paragraph's address with the run's index added, so boxes in one paragraph differ.
      const { path: own, ...host } = sourceOf();
      const storyInstance = sourceKey({ ...host, path: [...own, runIndex] });
      visitStory(run.textBoxContent, { story: "textbox", storyInstance }, visit);
    }
  };
  visitBlocks(blocks);
}
