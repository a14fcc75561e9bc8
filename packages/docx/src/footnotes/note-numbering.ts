// Notes are numbered in the order in which the text refers to them.

import type { Block, DocModel } from "@orvane/core/models/word-document";
import type { NoteKind, NoteLayoutSettingsInput } from "./note-layout-settings.ts";
import type { NoteNumbers } from "./note-numbers.ts";

/**
 * Footnotes and endnotes are counted apart but stored in the same maps; the kind in each key keeps
 * equal ids from clashing.
 */
export function computeNoteNumbers(
  document: DocModel,
  settings: NoteLayoutSettingsInput,
): NoteNumbers {
  const values = new Map<string, number>();
  const formats = new Map<string, string>();
  const byPage: string[] = [];
  countNotes("footnote");
  countNotes("endnote");
  return { values, formats, byPage };

  function countNotes(kind: NoteKind): void {
    const known = new Set((document[`${kind}s`] ?? []).map(({ id }) => id));
    if (known.size === 0) return;
    let section = 0;
    const mentions = document.body.flatMap((block) => {
      const inside = noteReferences(block, kind).map((mention) => ({ ...mention, section }));
      // A section break still belongs to the section it closes, so the count goes up only after
      // the block's own references are read.
      if (block.type === "sectionBreak") section += 1;
      return inside;
    });
    // Gathered from all mentions before any counting, since a later mention can be the one that
    // carries the mark.
    const withOwnMark = new Set(mentions.flatMap(({ id, hasOwnMark }) => (hasOwnMark ? id : [])));
    let countedSection = 0;
    let last: number | undefined;
    for (const { id, section } of mentions) {
      const key = `${kind}:${id}`;
      // A note keeps the number of its first mention, and a reference to a note that does not
      // exist uses up none.
      if (!known.has(id) || values.has(key)) continue;
      if (withOwnMark.has(id)) {
        values.set(key, -1);
        continue;
      }
      const { format, start, restart } =
        settings.sections[section]?.numbering[kind] ?? settings.numbering[kind];
      // countedSection is the section of the last numbered note, so a restart happens once per
      // section, at its first numbered note. With eachSect and a start of 1, notes in sections 0,
      // 0 and 1 get 1, 2 and 1.
      const isNew = last === undefined || (restart === "eachSect" && section !== countedSection);
      last = isNew ? start : (last ?? 0) + 1;
      countedSection = section;
      // The number stored below still runs on across pages; numbersOnPage replaces it for the ids
      // listed here.
      if (restart === "eachPage") byPage.push(id);
      values.set(key, last);
      formats.set(key, format);
    }
  }
}

interface NoteMention {
  readonly id: string;
  readonly hasOwnMark: boolean;
}

const none: readonly NoteMention[] = [];

/** References come in reading order, those in tables and text boxes included. */
export function noteReferences(block: Block, kind: NoteKind): readonly NoteMention[] {
  if (block.type === "table")
    return block.rows.flatMap(({ cells }) =>
      cells.flatMap(({ content }) => content.flatMap((inner) => noteReferences(inner, kind))),
    );
  if (block.type !== "paragraph") return none;
  let found: NoteMention[] | undefined;
  for (const run of block.runs) {
    if (run.type === "shape" && run.textBoxContent) {
      const inside = run.textBoxContent.flatMap((inner) => noteReferences(inner, kind));
      if (inside.length > 0) found = [...(found ?? []), ...inside];
    }
    if (run.type !== "text" || run.noteRef?.kind !== kind) continue;
    const { id, customMarkFollows: hasOwnMark = false } = run.noteRef;
    // Made only when needed, so that blocks without references share one empty list.
    found ??= [];
    found.push({ id, hasOwnMark });
  }
  return found ?? none;
}
