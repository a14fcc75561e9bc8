// Notes are numbered in the order in which the text refers to them.

import type { Block, DocModel } from "@orvane/core/models/word-document";
import type { Paragraph } from "@orvane/core/models/word-text";
import type { NoteKind, NoteLayoutSettingsInput } from "./note-layout-settings.ts";
import type { NoteNumberingSettings, NoteNumbers } from "./note-numbers.ts";

export function computeNoteNumbers(
  document: DocModel,
  kind: NoteKind,
  { numbering, sections }: NoteLayoutSettingsInput,
): NoteNumbers {
  const values = new Map<string, number>();
  const formats = new Map<string, string>();
  // A section without settings of its own takes those of the document.
  const settingsOf = (section: number): NoteNumberingSettings =>
    sections[section]?.numbering[kind] ?? numbering[kind];
  let section = 0;
  let next = 1;
  for (const block of document.body) {
    for (const { id, hasOwnMark } of noteReferences(block, kind)) {
      // A second mention of a note keeps the number of the first and uses up none.
      if (values.has(id)) continue;
      const { format } = settingsOf(section);
      // Only formats that differ from the document's are kept.
      if (format !== numbering[kind].format) formats.set(id, format);
      // A mark of its own takes no number: a plain note, a marked one and another plain one get 1,
      // -1 and 2.
      values.set(id, hasOwnMark ? -1 : next);
      if (!hasOwnMark) next += 1;
    }
    // A break ends its section, so the notes before it still belonged to the old index. Whether to
    // count anew is asked of the section that begins.
    if (block.type !== "sectionBreak") continue;
    section += 1;
    const { restart } = settingsOf(section);
    if (restart === "eachSect") next = 1;
  }
  return { values, formats, eachPageValues: new Map() };
}

interface NoteMention {
  readonly id: string;
  readonly hasOwnMark: boolean;
}

/** In reading order, tables and text boxes included. */
export function noteReferences(block: Block, kind: NoteKind): readonly NoteMention[] {
  if (block.type === "paragraph") return paragraphReferences(block, kind);
  if (block.type !== "table") return [];
  // Row by row and cell by cell; tables within cells are reached by recursion.
  return block.rows.flatMap(({ cells }) =>
    cells.flatMap(({ content }) => content.flatMap((inner) => noteReferences(inner, kind))),
  );
}

function paragraphReferences({ runs }: Paragraph, kind: NoteKind): readonly NoteMention[] {
  return runs.flatMap((run): readonly NoteMention[] => {
    // Text boxes are read at the place of their run, so their notes count between those of the
    // runs around them.
    if (run.type === "shape")
      return (run.textBoxContent ?? []).flatMap((inner) => noteReferences(inner, kind));
    if (run.type !== "text" || run.noteRef?.kind !== kind) return [];
    const { id, customMarkFollows: hasOwnMark = false } = run.noteRef;
    return [{ id, hasOwnMark }];
  });
}
