// Which footnotes a piece of laid out text refers to, in the order of its text.

import type { BlockNode, ParagraphNode } from "../blocks/paragraph-node.ts";
import { objectsOnLines } from "../blocks/slice-paragraph.ts";
import type { RetainedLine } from "../text/placement/placement-records.ts";
import { notesOn } from "../text/placement/text-line.ts";

/** Text boxes refer to notes, too. They belong to the lines that they hang on. */
export function noteIdsOfLines(
  paragraph: ParagraphNode,
  lines: readonly RetainedLine[],
): readonly string[] {
  const ids = new Set<string>();
  for (const line of lines) {
    for (const note of notesOn(line)) if (note.kind === "footnote") ids.add(note.id);
  }
  if (paragraph.textBoxes.length === 0) return [...ids];
  // Without text, the paragraph's mark is the line.
  const { textBoxes } = lines.length > 0 ? objectsOnLines(paragraph, lines) : paragraph;
  for (const { story } of textBoxes)
    for (const block of story.blocks) for (const id of noteIdsOfNode(block)) ids.add(id);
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
