// Notes that do not stand below the text that refers to them, but come after all the text
// of their section or of the document: endnotes, and footnotes that a document moves there.

import type { Block, DocModel } from "@orvane/core/models/word-document";
import type { NoteAtEnd } from "../prepare/body-layout-input.ts";
import type { NoteKind, NoteLayoutSettingsInput } from "./note-layout-settings.ts";
import { noteReferences } from "./note-numbering.ts";

const kinds = ["footnote", "endnote"] as const;

/** Collects them while the body is walked, in the order in which the text refers to them. */
export class NotesAtEnd {
  readonly #settings: NoteLayoutSettingsInput;
  /** Those that nothing has referred to. */
  readonly #unseen: Readonly<Record<NoteKind, Set<string>>>;
  readonly #atSectionEnd: Record<NoteKind, string[]> = { footnote: [], endnote: [] };
  readonly #atDocumentEnd: Record<NoteKind, string[]> = { footnote: [], endnote: [] };

  constructor({ footnotes = [], endnotes = [] }: DocModel, settings: NoteLayoutSettingsInput) {
    this.#settings = settings;
    this.#unseen = {
      footnote: new Set(footnotes.map(({ id }) => id)),
      endnote: new Set(endnotes.map(({ id }) => id)),
    };
  }

  collect(block: Block, section: number): void {
    for (const kind of kinds) {
      if (this.#unseen[kind].size === 0) continue;
      const position = this.#positionOf(kind, section);
      if (position !== "sectEnd" && position !== "docEnd") continue;
      const waiting = position === "sectEnd" ? this.#atSectionEnd : this.#atDocumentEnd;
      for (const { id } of noteReferences(block, kind))
        if (this.#unseen[kind].delete(id)) waiting[kind].push(id);
    }
  }

  endSection(): NoteAtEnd[] {
    return kinds.flatMap((kind) => entriesOf(kind, this.#atSectionEnd[kind].splice(0)));
  }

  endDocument(): NoteAtEnd[] {
    const atEnd = kinds.flatMap((kind) => entriesOf(kind, this.#atDocumentEnd[kind]));
    return [...this.endSection(), ...atEnd];
  }

  #positionOf(kind: NoteKind, section: number) {
    const { endnotePosition, footnotePosition, sections } = this.#settings;
    if (kind === "endnote") return endnotePosition;
    return sections[section]?.footnotePosition ?? footnotePosition;
  }
}

function entriesOf(kind: NoteKind, ids: readonly string[]): NoteAtEnd[] {
  return ids.map((id, index) => ({
    kind: "note",
    source: { story: kind, storyInstance: id, path: [] },
    isFirst: index === 0,
  }));
}
