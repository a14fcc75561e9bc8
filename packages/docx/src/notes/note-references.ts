// Which notes a piece of laid out text refers to, in the order of its text.

import type { BlockNode } from "../blocks/paragraph-node.ts";
import type { NoteReference, RetainedLine } from "../text/placement/placement-records.ts";
import { notesOn } from "../text/placement/text-line.ts";
import type { NoteKind } from "./note-layout-settings.ts";

export function noteIdsOfLines(
  lines: readonly RetainedLine[],
  kind: NoteKind = "footnote",
): readonly string[] {
  const ids = new Set<string>();
  for (const line of lines) {
    for (const note of referencesOf(line)) if (note.kind === kind) ids.add(note.id);
  }
  return [...ids];
}

const references = new WeakMap<RetainedLine, readonly NoteReference[]>();

/** Most lines have none, and pages ask about each line again and again. */
function referencesOf(line: RetainedLine): readonly NoteReference[] {
  const known = references.get(line);
  if (known) return known;
  const found = notesOn(line);
  references.set(line, found);
  return found;
}

export function noteIdsOfNode(node: BlockNode, kind: NoteKind = "footnote"): readonly string[] {
  if (node.kind === "paragraph") return noteIdsOfLines(node.lines, kind);
  const ids = node.rows.flatMap(({ repeatedHeader, cells }) =>
    repeatedHeader
      ? []
      : cells.flatMap(({ blocks }) => blocks.flatMap(({ layout }) => noteIdsOfNode(layout, kind))),
  );
  return [...new Set(ids)];
}
