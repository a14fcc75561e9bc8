// Which footnotes a piece of laid out text refers to, in the order of its text.

import type { BlockNode, ParagraphNode } from "../paragraph/paragraph-node.ts";
import { objectsOnLines } from "../paragraph/slice-paragraph.ts";
import type { RetainedLine } from "../text/placement/placement-records.ts";
import { notesOn, TextLine } from "../text/placement/text-line.ts";

/** Text boxes refer to notes, too. They belong to the lines that they hang on. */
export function noteIdsOfLines(
  paragraph: ParagraphNode,
  lines: readonly RetainedLine[],
): readonly string[] {
  const { textBoxes } = paragraph;
  const ids = new Set<string>();
  const add = (line: RetainedLine) => {
    for (const note of notesOn(line)) if (note.kind === "footnote") ids.add(note.id);
  };
  const addBoxes = (boxes: ParagraphNode["textBoxes"]) => {
    for (const { story } of boxes)
      for (const block of story.blocks) for (const id of noteIdsOfNode(block)) ids.add(id);
  };
  // Without text, the paragraph's mark is the line.
  if (lines.length === 0) addBoxes(textBoxes);
  for (const line of lines) {
    if (textBoxes.length === 0 || line instanceof TextLine) {
      add(line);
      continue;
    }
    for (const item of line.placements) {
      const part = { ...line, placements: [item] };
      add(part);
      if (item.kind !== "text") addBoxes(objectsOnLines(paragraph, [part]).textBoxes);
    }
  }
  return [...ids];
}

export function noteIdsOfNode(node: BlockNode): readonly string[] {
  if (node.kind === "paragraph") return noteIdsOfLines(node, node.lines);
  const ids = node.rows.flatMap(({ repeatedHeader, cells }) =>
    repeatedHeader
      ? []
      : cells.flatMap(({ blocks }) => blocks.flatMap(({ layout }) => noteIdsOfNode(layout))),
  );
  return [...new Set(ids)];
}
