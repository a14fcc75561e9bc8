// Which notes a piece of laid out text refers to, in the order of its text.

import type { BlockNode } from "../blocks/paragraph-node.ts";
import type { RetainedLine } from "../text/placement/placement-records.ts";
import { notesOn } from "../text/placement/text-line.ts";
import type { NoteKind } from "./note-layout-settings.ts";

export function noteIdsOfLines(
  lines: readonly RetainedLine[],
  kind: NoteKind = "footnote",
): readonly string[] {
  // A set keeps the order of first mention and drops repeats.
  const ids = new Set<string>();
  for (const line of lines) {
    for (const note of notesOn(line)) if (note.kind === kind) ids.add(note.id);
  }
  return [...ids];
}

export function noteIdsOfNode(node: BlockNode, kind: NoteKind = "footnote"): readonly string[] {
  if (node.kind === "paragraph") return noteIdsOfLines(node.lines, kind);
  // Header rows marked as repeated are passed over, so their notes are not reported again with
  // every repetition.
  const ids = node.rows.flatMap(({ repeatedHeader, cells }) =>
    repeatedHeader
      ? []
      : cells.flatMap(({ blocks }) => blocks.flatMap(({ layout }) => noteIdsOfNode(layout, kind))),
  );
  // Each inner call drops repeats only within its own block; two cells may still name the same
  // note.
  return [...new Set(ids)];
}
